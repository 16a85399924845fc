#include "VmJCore/Route/saved/jBookmarks.h"

#include <charconv>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/files/FieldLines.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"

namespace {

constexpr std::string_view kHeader = "1|router|";
constexpr std::u16string_view kStart = u"Start", kFinish = u"Finish";

void SetEnd(std::optional<BookmarkPoint>& end, std::u16string_view name, GeoPoint position) {
  if (!position.IsSet()) return end.reset();
  end = BookmarkPoint{end ? end->name : std::u16string(name), position};
}

void WritePoint(const BookmarkPoint& point, std::string& text) {
  text += FirstField(point.name.empty() ? u"..." : point.name, u"|") + PositionFields(point.position);
}

// A group while it is read. A damaged line keeps its place, so that no via point takes the role of a lost start or finish.
struct ListedGroup {
  std::u16string name;
  // These are empty when the line is damaged. The names of the points then tell which ends there are.
  std::optional<bool> hasStart, hasFinish;
  std::vector<std::optional<BookmarkPoint>> points = {};

  BookmarkGroup Finish() {
    const auto isNamed = [](const auto& point, std::u16string_view end) { return point && point->name == end; };
    if (!hasStart) hasStart = !points.empty() && isNamed(points.front(), kStart);
    if (!hasFinish) hasFinish = !points.empty() && isNamed(points.back(), kFinish);
    BookmarkGroup group = {.name = std::move(name)};
    std::span<std::optional<BookmarkPoint>> rest = points;
    if (*hasStart && !rest.empty()) {
      group.start = rest.front();
      rest = rest.subspan(1);
    }
    if (*hasFinish && !rest.empty()) {
      group.finish = rest.back();
      rest = rest.first(rest.size() - 1);
    }
    for (std::optional<BookmarkPoint>& via : rest) {
      if (via) group.vias.push_back(std::move(*via));
    }
    return group;
  }
};

// A line of the name alone has neither end.
ListedGroup ReadGroup(std::string_view line, uint32_t codePage) {
  const std::vector<std::string_view> fields = SplitFields(line);
  const auto isSet = [&fields](size_t i) -> std::optional<bool> {
    if (fields.size() == 1) return false;
    const std::optional<double> flag = i < fields.size() ? NumberOf(fields[i]) : std::nullopt;
    return flag ? std::optional(*flag != 0) : std::nullopt;
  };
  return {MbToWcs(fields[0], codePage), isSet(1), isSet(2)};
}

std::optional<BookmarkPoint> ReadPoint(std::string_view line, uint32_t codePage) {
  constexpr double kLimitDeg = 10 * kDegPerRad;
  const std::vector<std::string_view> fields = SplitFields(line);
  if (fields.size() < 3) return std::nullopt;
  const std::optional<double> lat = NumberOf(fields[1]), lon = NumberOf(fields[2]);
  if (!lat || !lon) return std::nullopt;
  if (std::abs(*lat) > kLimitDeg || std::abs(*lon) > kLimitDeg) {
    LogText("IBe");
    return std::nullopt;
  }
  return BookmarkPoint{ReadFirstField(fields[0], codePage), {*lat, *lon}};
}

}  // namespace

void BookmarkGroup::SetStart(GeoPoint position) { SetEnd(start, kStart, position); }

void BookmarkGroup::SetFinish(GeoPoint position) { SetEnd(finish, kFinish, position); }

void BookmarkGroup::AddVia(GeoPoint position) { vias.push_back({u"Point", position}); }

std::string WriteBookmarks(std::span<const BookmarkGroup> groups) {
  std::string text = std::string(kHeader) + std::to_string(kCpUtf8) + "\n";
  for (const BookmarkGroup& group : groups) {
    text += "#" + TextField(group.name.empty() ? u"..." : group.name, u"|");
    text += std::string(group.start ? "|1" : "|0") + (group.finish ? "|1\n" : "|0\n");
    if (group.start) WritePoint(*group.start, text);
    for (const BookmarkPoint& via : group.vias) WritePoint(via, text);
    if (group.finish) WritePoint(*group.finish, text);
  }
  return text;
}

std::optional<uint32_t> ReadBookmarks(std::string_view text, std::vector<BookmarkGroup>& groups) {
  const std::string_view header = TakeLine(text);
  uint32_t codePage = 0;
  if (!header.starts_with(kHeader) ||
      std::from_chars(header.data() + kHeader.size(), header.data() + header.size(), codePage).ec != std::errc()) {
    return std::nullopt;
  }
  uint32_t lostLines = 0;
  std::vector<ListedGroup> listed;
  while (!text.empty()) {
    const std::string_view line = TakeLine(text);
    if (line.empty()) continue;
    if (line.starts_with('#')) {
      listed.push_back(ReadGroup(line.substr(1), codePage));
      lostLines += !listed.back().hasStart || !listed.back().hasFinish;
    } else if (listed.empty()) {
      ++lostLines;
    } else {
      listed.back().points.push_back(ReadPoint(line, codePage));
      lostLines += !listed.back().points.back();
    }
  }
  groups.clear();
  for (auto group = listed.rbegin(); group != listed.rend(); ++group) groups.push_back(group->Finish());
  return lostLines;
}
