#include "support/Navigator.h"

#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"

void Phrases::Say(std::u16string_view word, bool moreFollows) {
  if (!word.empty()) open_ += (open_.empty() ? "" : " ") + WcsToMb(word);
  if (!moreFollows && !open_.empty()) said.push_back(std::exchange(open_, {}));
}

RouteLine::RouteLine(std::span<const jRouteRecord> records) : origin(records.front().start.matched) {
  double along = 0;
  for (const jRouteRecord& record : records) {
    std::vector<double>& ends = nodeEnds.emplace_back();
    for (size_t way = 0; way < record.ways.size(); ++way) {
      const size_t end = way + 1 < record.ways.size() ? record.firstPoints[way + 1] : record.points.size();
      for (size_t i = record.firstPoints[way]; i < end; ++i) {
        const demo::Vec place = ToMetres(record.ToGeo(record.points[i]));
        if (!points.empty()) along += Distance(points.back(), place);
        points.push_back(place);
        limitsKmh.push_back(record.items[way].speed * 3.6);
      }
      ends.push_back(along);
    }
  }
}

RouteLine::RouteLine(const std::vector<GeoPoint>& line, double limitKmh)
    : origin(line.front()), limitsKmh(line.size(), limitKmh) {
  for (const GeoPoint point : line) points.push_back(ToMetres(point));
}

GeoPoint RouteLine::ToGeo(demo::Vec place) const {
  return {origin.lat + place.y / kMetersPerDeg,
          origin.lon + place.x / kMetersPerDeg / std::cos(origin.lat * kRadPerDeg)};
}

demo::Vec RouteLine::ToMetres(GeoPoint point) const {
  return demo::Vec{(point.lon - origin.lon) * std::cos(origin.lat * kRadPerDeg), point.lat - origin.lat} *
         kMetersPerDeg;
}

Navigator::Navigator(MapsDocument& maps, JamStore* jams) : manager(maps, jams) {
  manager.SetGuidance(&guidance);
  manager.SetWavePlayer(&phrases);
  manager.SetRouteHooks(this);
  manager.SetRouteSet(&points);
}

bool Navigator::Route(const std::vector<GeoPoint>& through) {
  points.ClearCurrent();
  for (size_t i = 0; i < through.size(); ++i) {
    if (i + 1 == through.size()) {
      points.SetFinish(through[i]);
    } else if (i == 0) {
      points.SetStart(through[i]);
    } else {
      points.AddVia(through[i]);
    }
  }
  return manager.MakeRoute();
}

void Navigator::Receive(GeoPoint position, double speedKmh, double courseDeg) {
  Receive(demo::NmeaFix(position, speedKmh, courseDeg, platform::UtcMicros() / 1000));
}

void Navigator::Step(uint32_t ms) {
  GpsFixRecord now, newest;
  RouteEndpoint fix;
  if (gps_.GetPosition(now, &newest) && now.status >= 0) {
    fix = {.position = {now.latitude, now.longitude},
           .secondPosition = {newest.latitude, newest.longitude},
           .hdop = now.status,
           .courseDeg = now.courseDeg,
           .speedKmh = now.speedKmh,
           .ageMs = now.ageMs};
  }
  manager.CalcStateOnRoute(fix, platform::TickCount());
  clock.Advance(ms);
}
