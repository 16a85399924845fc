#include "device/MakeCommunityFiles.h"

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "core/AppTypes.h"
#include "country/roads/Drive.h"
#include "images/SvgPicture.h"

namespace {

using Round = std::vector<demo::CarState>;  // It holds the car's state for each second.

constexpr std::string_view kCoffeeSign = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32">
  <rect x="1" y="1" width="30" height="30" rx="8" fill="#7a4a2b" stroke="#fff" stroke-width="2"/>
  <path d="M8 13h13v6a5 5 0 0 1-5 5h-3a5 5 0 0 1-5-5z" fill="#ffe9c7"/>
  <path d="M21 14.5h1.5a2.7 2.7 0 0 1 0 5.4H20M12 6.5q-1.5 2 0 4M17 6.5q-1.5 2 0 4" fill="none" stroke="#ffe9c7"
        stroke-width="1.8" stroke-linecap="round"/>
</svg>)";
constexpr int kSignPixels[] = {24, 30, 36, 44};  // The index is the screen's scale class.

// The reports lie along the recorded drive, but not in its first part.
constexpr struct {
  double share;  // This share of the drive lies before the report.
  int kind;
  int ageMinutes;
  std::u16string_view text;
} kReports[] = {
    {0.30, static_cast<int>(RoadEvent::kBadRoad), 40, u""},
    {0.45, static_cast<int>(RoadEvent::kPolice), 12, u""},
    {0.60, 0, 25, u"Market today, drive slowly"},
    {0.75, static_cast<int>(RoadEvent::kAccident), 6, u""},
};

std::u16string Fields(GeoPoint point) { return FormatWide(u"%.6f|%.6f", point.lat, point.lon); }

demo::Vec At(const Round& round, double share) { return round[static_cast<size_t>(share * (round.size() - 1))].at; }

// Returns the friend's line of friends.txt. She drives the recorded round, starting half way along it.
std::u16string Friend(const demo::Country& country, const Round& round) {
  constexpr size_t kSecondsPerPoint = 2;
  std::u16string line =
      u"mira|Mira|1|Hello! I'm driving around town. Write again, and I'll tell you where we can meet."
      u"|Shall we meet here?|Mira's corner|30";
  for (size_t i = 0; i < round.size(); i += kSecondsPerPoint) {
    line += u'|' + Fields(country.ToGeo(round[(i + round.size() / 2) % round.size()].at));
  }
  return line + u'\n';
}

std::u16string Reports(const demo::Country& country, const Round& round) {
  std::u16string lines;
  for (const auto& report : kReports) {
    lines += FormatWide(u"%d|%s|%d|%s\n", report.kind, Fields(country.ToGeo(At(round, report.share))),
                        report.ageMinutes, report.text);
  }
  return lines;
}

// Returns two tariffs: one for an ordinary ride, and one for a sober driver for the customer's own car.
std::u16string Tariffs(const demo::Country& country) {
  const std::u16string& title = country.regions[0].title;
  return FormatWide(u"1|150|2|30|%s\n2|400|3|50|%s\n", title, title);
}

}  // namespace

bool WriteCommunityFiles(const demo::Country& country, const std::u16string& folder) {
  const auto write = [&](const std::u16string& name, const std::string& bytes) {
    return WriteWholeFile(folder + name, bytes.data(), bytes.size());
  };
  for (size_t scaleClass = 0; scaleClass < std::size(kSignPixels); ++scaleClass) {
    SvgPicture sign(kSignPixels[scaleClass], kSignPixels[scaleClass]);
    sign.Paint(kCoffeeSign);
    if (!write(FormatWide(u"coffee%d.bmp", scaleClass), sign.ColorBmp()) ||
        !write(FormatWide(u"coffee%d_mask.bmp", scaleClass), sign.MaskBmp())) {
      return false;
    }
  }
  const Round round = demo::DriveRound(country.regions[0]);
  const std::u16string cafe = Fields(country.ToGeo(At(round, 0.08)));
  return write(u"friends.txt", WcsToMb(Friend(country, round))) &&
         write(u"reports.txt", WcsToMb(Reports(country, round))) &&
         write(u"adverts.txt",
               WcsToMb(u"1|1|" + cafe + u"|The Early Bird|Fresh coffee from six in the morning|coffee\n")) &&
         write(u"news.txt",
               "1|45458.4|Market day|On Saturdays the old town belongs to the market. Leave your car outside and "
               "walk.|\n") &&
         write(u"tariffs.txt", WcsToMb(Tariffs(country)));
}
