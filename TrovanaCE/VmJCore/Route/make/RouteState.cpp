#include "VmJCore/Route/make/RouteState.h"

#include <algorithm>
#include <array>
#include <cfloat>

#include "TrUtils/ValueChecks.h"
#include "TrUtils/files/ByteStream.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"

namespace {

using Header = std::array<char, 8>;
constexpr Header kHeader = {'T', 'r', 'R', 'O', 'M', 'A', 6, 0};
using FreeWords = std::array<uint32_t, 4>;

// Writer and reader have the same operations, so that one function lists the fields for both.
struct Writer {
  template <class... Values>
  void Raw(const Values&... values) {
    (stream.WriteValue(values), ...);
  }
  void Flag(bool value) { Raw(static_cast<uint8_t>(value)); }
  void Course(double value) { WriteCoordinate(stream, value); }
  void Length(double value) { WriteNonNegative(stream, value); }
  void Time(double value) { WriteCost(stream, value); }
  void Text(const std::u16string& text) { stream.WriteText(text); }
  template <class T, class Fields>
  void List(const std::vector<T>& list, size_t, Fields fields) {
    Raw(static_cast<uint32_t>(list.size()));
    for (const T& entry : list) fields(entry);
  }

  MemoryByteStream stream;
};

struct Reader {
  template <class... Values>
  void Raw(Values&... values) {
    (stream.ReadValue(values), ...);
  }
  void Flag(bool& value) { value = stream.Get<uint8_t>() != 0; }
  void Course(double& value) { ReadOptionalDouble(stream, value); }
  void Length(double& value) { ReadOptionalDouble(stream, value); }
  void Time(double& value) { ReadOptionalDouble(stream, value); }
  void Text(std::u16string& text) { stream.ReadText(text); }
  template <class T, class Fields>
  void List(std::vector<T>& list, size_t leastSize, Fields fields) {
    uint32_t count = 0;
    if (!stream.ReadCount(count, leastSize)) return;
    list.resize(count);
    for (T& entry : list) fields(entry);
  }

  MemoryReader stream;
};

void RawList(auto& io, auto& list) {
  io.List(list, sizeof list[0], [&io](auto& entry) { io.Raw(entry); });
}

void EndFields(auto& io, auto& end) {
  io.Raw(end.point);
  io.Course(end.courseDeg);
  io.Raw(end.matched, end.element, end.place.segment, end.place.t, end.along);
}

void RecordFields(auto& io, auto& record) {
  uint32_t itemCount = static_cast<uint32_t>(record.items.size());
  io.Raw(itemCount);
  RawList(io, record.points);
  RawList(io, record.heights);
  RawList(io, record.ways);
  RawList(io, record.items);
  RawList(io, record.firstPoints);
  io.List(record.names, sizeof(uint32_t), [&io](auto& name) { io.Text(name); });
  RawList(io, record.itemNames);
  if (itemCount != record.items.size()) io.stream.Fail();
  io.Length(record.lengthM);
  io.Time(record.timeSec);
  io.Raw(record.bounds, record.geoBounds, record.chart, record.layer);
  io.Flag(record.leftTraffic);
  io.Raw(record.sheet);
  EndFields(io, record.start);
  EndFields(io, record.finish);
  io.Raw(record.startKind, record.finishKind, record.leg, record.ordinal);
}

void LegFields(auto& io, auto& leg) {
  for (auto* end : {&leg.start, &leg.finish}) {
    FreeWords free = {};
    io.Raw(end->point);
    io.Course(end->courseDeg);
    io.Raw(end->chart, end->chartOfPoint, free);
  }
  io.Raw(leg.index, leg.chart, leg.jamState);
}

void StateFields(auto& io, auto& state) {
  constexpr size_t kEmptyRecordSize = 361, kLegSize = 120;
  RawList(io, state.maps);
  io.List(state.records, kEmptyRecordSize, [&io](auto& record) { RecordFields(io, record); });
  io.List(state.legs, kLegSize, [&io](auto& leg) { LegFields(io, leg); });
}

bool IsPlace(GeoPoint point) { return IsValidCoordinate(point.lat) && IsValidCoordinate(point.lon); }

bool IsSound(const RouteEndMatch& end) {
  return IsPlace(end.point) && IsPlace(end.matched) && end.place.t >= 0 && end.place.t <= 1;
}

bool IsSound(const jRouteRecord& record) {
  const size_t count = record.items.size();
  const auto isNamed = [&](uint16_t name) { return name < record.names.size() || name == jRouteRecord::kNoName; };
  const auto isTimed = [](const jPathItem& item) { return IsValidCost(item.speed) && IsValidCost(item.time); };
  const GeoRect& box = record.geoBounds;
  return count != 0 && std::ranges::equal(record.ways, record.items, {}, {}, &jPathItem::way) &&
         std::ranges::all_of(record.items, isTimed) &&  //
         record.points.size() >= 2 && record.heights.size() == record.points.size() &&
         record.firstPoints.size() == count && record.firstPoints.front() == 0 &&
         std::ranges::is_sorted(record.firstPoints) && record.firstPoints.back() <= record.points.size() &&  //
         record.itemNames.size() == count && std::ranges::all_of(record.itemNames, isNamed) &&
         IsValidCost(record.lengthM) && IsValidCost(record.timeSec) &&  //
         IsPlace({box.north, box.west}) && IsPlace({box.south, box.east}) && IsSound(record.start) &&
         IsSound(record.finish) && (record.layer == RouterKind::kRoads || record.layer == RouterKind::kYards) &&
         std::max(record.startKind, record.finishKind) <= RouteEndKind::kYardExit && record.leg >= 0;
}

}  // namespace

std::vector<uint8_t> WriteRouteState(const RouteState& state) {
  Writer writer;
  writer.Raw(kHeader);
  StateFields(writer, state);
  return std::move(writer.stream.Bytes());
}

std::optional<RouteState> ReadRouteState(std::span<const uint8_t> file) {
  Reader reader = {MemoryReader(file.data(), file.size())};
  if (reader.stream.Get<Header>() != kHeader) return std::nullopt;
  RouteState state;
  StateFields(reader, state);
  const auto isSound = [](const jRouteRecord& record) { return IsSound(record); };
  const bool isWhole = reader.stream.Good() && std::ranges::all_of(state.records, isSound) &&
                       std::ranges::is_sorted(state.records, {}, &jRouteRecord::leg);
  return isWhole ? std::optional(std::move(state)) : std::nullopt;
}

bool BindToCharts(RouteState& state, const RouteMapSet& maps) {
  for (jRouteRecord& record : state.records) {
    const std::shared_ptr<MapRouter> router = maps.GetRouter(record.chart, record.layer);
    if (!router) return false;
    const auto isHere = [count = static_cast<int32_t>(router->Graph()->ElementCount())](int32_t way) {
      return way != 0 && -count < way && way < count;
    };
    if (!std::ranges::all_of(record.ways, isHere)) return false;
    record.SetCameraParameters(router->Source().Sheet()->Info());
  }
  return true;
}
