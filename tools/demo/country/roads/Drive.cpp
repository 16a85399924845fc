#include "country/roads/Drive.h"

#include <cstdio>
#include <queue>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

constexpr double kAcceleration = 1.5;  // It is in m/s², and also holds for braking and in bends.
constexpr double kSlowest = 3.5;       // This is the least speed in a bend, in m/s.

template <class... Values>
std::string Printed(const char* format, Values... values) {
  char text[160];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

std::string DegreesAndMinutes(double degrees, int digits, const char* signs) {
  const long long units = std::llround(std::abs(degrees) * 60 * 10000);
  return Printed("%0*lld%07.4f,%c", digits, units / 600000, static_cast<double>(units % 600000) / 10000,
                 signs[degrees < 0]);
}

// Returns, for each point of the line, the highest speed from which the car can still brake for all that follows.
std::vector<double> SafeSpeeds(std::span<const Vec> line, std::span<const double> limitsKmh) {
  constexpr double kCornerM = 12;  // A bend is driven over this length.
  std::vector<double> speeds(line.size());
  for (size_t i = line.size() - 1; i-- > 1;) {
    const Vec in = line[i] - line[i - 1], out = line[i + 1] - line[i];
    const double bend = std::abs(std::atan2(Cross(in, out), Dot(in, out)));
    const double inBend = std::max(std::sqrt(2 * kAcceleration * kCornerM / std::max(bend, 1e-6)), kSlowest);
    const double braking = std::sqrt(speeds[i + 1] * speeds[i + 1] + 2 * kAcceleration * Length(out));
    speeds[i] = std::min({limitsKmh[i] / 3.6, inBend, braking});
  }
  return speeds;
}

uint32_t JunctionNear(const Region& region, Vec place) {
  const Road& road = *std::ranges::min_element(region.roads, {}, [&](const Road& r) {
    return r.grade == LineKind::kStreet && !r.isOneWay ? Distance(region.junctions[r.from], place) : 1e18;
  });
  return road.from;
}

uint32_t JunctionAt(const Region& region, uint32_t end) {
  return end & 1 ? region.roads[end / 2].to : region.roads[end / 2].from;
}

bool MayTurn(const Region& region, uint32_t from, uint32_t to) {
  const auto forbids = [&](const Ban& ban) { return ban.from == from / 2 && ban.to == to / 2; };
  return to / 2 != from / 2 && !(to & 1 && region.roads[to / 2].isOneWay) && std::ranges::none_of(region.bans, forbids);
}

// Extends a path by the quickest way to a junction (Dijkstra). The path lists the ends at which roads are entered.
void DriveTo(const Region& region, uint32_t goal, std::vector<uint32_t>& path) {
  const std::vector<std::vector<uint32_t>> ends = EndsAtJunctions(region);
  std::vector<uint32_t> before(2 * region.roads.size(), kNone);
  using Step = std::tuple<double, uint32_t, uint32_t>;
  std::priority_queue<Step, std::vector<Step>, std::greater<>> open;
  for (open.emplace(0, path.back(), path.back()); !open.empty();) {
    const auto [time, end, from] = open.top();
    open.pop();
    if (before[end] != kNone) continue;
    before[end] = from;
    if (JunctionAt(region, end ^ 1) == goal) {
      const size_t known = path.size();
      for (uint32_t step = end; before[step] != step; step = before[step]) path.insert(path.begin() + known, step);
      return;
    }
    for (const uint32_t next : ends[JunctionAt(region, end ^ 1)]) {
      const Road& road = region.roads[next / 2];
      if (MayTurn(region, end, next)) open.emplace(time + Length(road.points) / road.speedKmh, next, end);
    }
  }
}

}  // namespace

std::vector<CarState> DriveRound(const Region& region) {
  constexpr Vec kSights[] = {{0, 0}, {700, 500}, {-300, 1100}, {-900, -200}, {300, -900}, {0, 0}};
  std::vector<uint32_t> path;
  const std::vector<std::vector<uint32_t>> ends = EndsAtJunctions(region);
  for (const uint32_t end : ends[JunctionNear(region, kSights[0])]) {
    if (!(end & 1)) path = {end};
  }
  for (const Vec sight : std::span(kSights).subspan(1)) DriveTo(region, JunctionNear(region, sight), path);

  Line line;
  std::vector<double> limitsKmh;
  for (const uint32_t end : path) {
    Line points = region.roads[end / 2].points;
    if (end & 1) std::ranges::reverse(points);
    line.insert(line.end(), points.begin(), points.end());
    limitsKmh.resize(line.size(), region.roads[end / 2].speedKmh);
  }
  return DriveAlong(line, limitsKmh);
}

std::vector<CarState> DriveAlong(std::span<const Vec> given, std::span<const double> givenLimits, double stepSec) {
  Line line;
  std::vector<double> limitsKmh;
  for (size_t i = 0; i < given.size(); ++i) {
    if (i + 1 < given.size() && given[i] == given[i + 1]) continue;
    line.push_back(given[i]);
    limitsKmh.push_back(givenLimits[i]);
  }
  const std::vector<double> safe = SafeSpeeds(line, limitsKmh);

  constexpr int kSubSteps = 10;
  const double dt = stepSec / kSubSteps;
  std::vector<CarState> states;
  CarState car;
  double speed = 0, onSegment = 0;
  for (size_t i = 0, step = 0; i + 1 < line.size(); ++step) {
    const Vec direction = Unit(line[i + 1] - line[i]);
    car.at = line[i] + direction * onSegment;
    car.speedKmh = speed * 3.6;
    car.courseDeg = std::fmod(std::atan2(direction.x, direction.y) * kDegPerRad + 360, 360);
    if (step % kSubSteps == 0) states.push_back(car);
    const double braking = std::sqrt(safe[i + 1] * safe[i + 1] + 2 * kAcceleration * Distance(car.at, line[i + 1]));
    speed = std::min({speed + kAcceleration * dt, limitsKmh[i] / 3.6, std::max(braking, 0.5)});
    car.along += speed * dt;
    for (onSegment += speed * dt; i + 1 < line.size() && onSegment >= Distance(line[i], line[i + 1]); ++i) {
      onSegment -= Distance(line[i], line[i + 1]);
    }
  }
  if (!line.empty()) states.push_back({line.back(), Length(line), 0, car.courseDeg});
  return states;
}

std::string NmeaSentence(const std::string& text) {
  unsigned sum = 0;
  for (const char c : text) sum ^= static_cast<uint8_t>(c);
  return '$' + text + Printed("*%02X\r\n", sum);
}

std::string NmeaFix(GeoPoint position, double speedKmh, double courseDeg, int64_t unixMs) {
  const TimeParts utc = UnixToUtc(unixMs / 1000);
  const std::string time =
      Printed("%02d%02d%02d.%03d", utc.hour, utc.minute, utc.second, static_cast<int>(unixMs % 1000));
  const std::string place = DegreesAndMinutes(position.lat, 2, "NS") + ',' + DegreesAndMinutes(position.lon, 3, "EW");
  const std::string motion =
      Printed(",%.2f,%.1f,%02d%02d%02d,,,A", speedKmh / 1.852, courseDeg, utc.day, utc.month, utc.year % 100);
  return NmeaSentence("GPGGA," + time + ',' + place + ",1,08,1.1,42.0,M,50.0,M,,") +
         NmeaSentence("GPGSA,A,3,02,05,09,12,17,24,25,29,,,,,1.9,1.1,1.5") +
         NmeaSentence("GPRMC," + time + ",A," + place + motion);
}

static std::string Record(const Country& country, const std::vector<CarState>& seconds) {
  constexpr size_t kBytesPerSecond = 480;
  int64_t unixMs = UtcToUnix({.year = 2024, .month = 6, .day = 15, .hour = 11}) * 1000;
  std::string recording;
  for (const CarState& car : seconds) {
    std::string second = NmeaFix(country.ToGeo(car.at), car.speedKmh, car.courseDeg, unixMs += 1000);
    second.resize(kBytesPerSecond - 2, ' ');
    recording += second + "\r\n";
  }
  return recording;
}

std::string RecordDrive(const Country& country) { return Record(country, DriveRound(country.regions[0])); }

std::string RecordStanding(const Country& country) {
  constexpr size_t kSecondsFromCentre = 8;
  CarState car = DriveRound(country.regions[0]).at(kSecondsFromCentre);
  car.speedKmh = 0;
  return Record(country, std::vector(60, car));
}

}  // namespace demo
