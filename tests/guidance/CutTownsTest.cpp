// Small towns of random streets, each once in one chart and once cut in two, where drivers must hear the same.
#include <gtest/gtest.h>

#include <cmath>

#include "guidance/Guidance.h"
#include "platform/Clock.h"
#include "support/Navigator.h"
#include "support/RouteLand.h"

namespace {

enum class Border { kAnywhere, kOnAStreet, kFollowed };

struct Town {
  Town(uint32_t seed, Border border);

  std::vector<LandChart> charts;  // that of the western part, and that of the whole
  std::vector<Spot> trip;

private:
  double Between(double low, double high) { return low + (high - low) * (random_() % 1001) / 1000; }
  void AddStreet(Spot from, Spot to, bool isOneWay) {
    for (LandChart& chart : charts)
      chart.Road({from, to}, isOneWay ? LandChart::Look{.speedBackKmh = 0} : LandChart::Look());
    middles_.push_back({(from.x + to.x) / 2, (from.y + to.y) / 2});
  }

  std::mt19937 random_;
  std::vector<Spot> middles_;
};

Town::Town(uint32_t seed, Border border) : random_(seed) {
  constexpr int kWide = 9, kHigh = 5, kMiddle = 4;
  const bool isOnAStreet = border != Border::kAnywhere;
  const double gapM = Between(70, 220);
  Spot at[kWide][kHigh];
  for (int x = 0; x < kWide; ++x) {
    for (int y = 0; y < kHigh; ++y) {
      const double bendM = isOnAStreet && x == kMiddle ? 2 : gapM / 4;
      at[x][y] = {std::round(x * gapM + Between(-bendM, bendM)), std::round(y * gapM + Between(-gapM, gapM) / 4)};
    }
  }
  const double offM = isOnAStreet ? 5 : gapM, borderX = at[kMiddle][0].x + Between(-offM, offM);
  charts = {LandChart({-1000, -2000}, {borderX, 3000}), LandChart({-8000, -8000}, {10000, 8000}, true)};
  for (int x = 0; x < kWide; ++x) {
    for (int y = 0; y < kHigh; ++y) {
      const bool isBorder = isOnAStreet && x == kMiddle;
      if (x + 1 < kWide && Between(0, 1) < 0.8) AddStreet(at[x][y], at[x + 1][y], Between(0, 1) < 0.1);
      if (y + 1 == kHigh || (!isBorder && Between(0, 1) > 0.7)) continue;
      AddStreet(at[x][y], at[x][y + 1], !isBorder && Between(0, 1) < 0.1);
    }
  }
  trip = {middles_[random_() % middles_.size()], middles_[random_() % middles_.size()]};
  if (border == Border::kFollowed) trip = {{at[4][0].x, at[4][0].y + 20}, {at[4][4].x, at[4][4].y - 20}};
}

// The last words before each maneuver, as separate turns and without distances. The driver also hears when the map changes.
std::string LastWords(std::vector<std::string> said) {
  constexpr std::pair<std::string_view, std::string_view> kPlain[] = {{"leftthenright", "turnleft then turnright"},
                                                                      {"rightthenleft", "turnright then turnleft"},
                                                                      {"leftagainleft", "turnleft then turnleft"},
                                                                      {"rightagainright", "turnright then turnright"},
                                                                      {"then in0100 ", "then "},
                                                                      {"then in0150 ", "then "},
                                                                      {"then in0200 ", "then "},
                                                                      {" then mapchange", ""}};
  std::string all;
  for (std::string& words : said) {
    if (words.starts_with("in") || words == "mapchange") continue;
    for (const auto& [from, to] : kPlain) {
      if (const size_t at = words.find(from); at != words.npos) words.replace(at, from.size(), to);
    }
    all += "[" + words + "] ";
  }
  return all;
}

struct Drive {
  std::vector<int32_t> ways;
  std::string heard;
};

// The receiver errs by some metres, more or less in the same direction for a while. Without a line it is that of the route.
Drive DriveThrough(const std::vector<LandChart>& charts, const std::vector<Spot>& trip, std::optional<RouteLine>& line,
                   double errorM) {
  platform::TestClock clock{1000, 0};
  Guidance guidance;
  Phrases phrases;
  RouteLand land(charts);
  land.manager->SetGuidance(&guidance);
  land.manager->SetWavePlayer(&phrases);
  if (!land.Route(trip)) return {};
  Drive drive = {land.Ways(), {}};
  drive.ways.erase(std::ranges::unique(drive.ways).begin(), drive.ways.end());
  if (!line) line.emplace(land.Records());
  std::mt19937 random(1);
  const auto wander = [&](double error) { return 0.9 * error + errorM * (random() % 1001 / 500.0 - 1); };
  demo::Vec error;
  for (const demo::CarState& car : line->Drive()) {
    error = {wander(error.x), wander(error.y)};
    RouteEndpoint fix;
    fix.position = line->ToGeo(car.at + error);
    fix.courseDeg = car.courseDeg;
    fix.speedKmh = car.speedKmh;
    fix.hdop = 1;
    clock.Advance(1000);
    land.manager->CalcStateOnRoute(fix, platform::TickCount());
  }
  drive.heard = LastWords(phrases.said);
  return drive;
}

}  // namespace

// Now and then another way is as good from the border on.
TEST(CutTowns, SoundLikeWholeOnes) {
  constexpr struct {
    Border border;
    double errorM;
    int mostOthers;
  } kCases[] = {{Border::kAnywhere, 0, 4}, {Border::kOnAStreet, 0, 10}, {Border::kFollowed, 3, 2}};
  for (const auto& [border, errorM, mostOthers] : kCases) {
    int drives = 0, others = 0;
    std::string differences;
    for (uint32_t seed = 1; seed <= 200; ++seed) {
      const Town town(seed, border);
      std::optional<RouteLine> line;
      const Drive whole = DriveThrough({town.charts[1]}, town.trip, line, errorM);
      if (whole.ways.empty()) continue;
      const Drive cut = DriveThrough(town.charts, town.trip, line, errorM);
      ++drives;
      if (whole.ways == cut.ways && whole.heard == cut.heard) continue;
      ++others;
      differences += "\n" + std::to_string(seed) + ": " + whole.heard + "\n  cut: " + cut.heard;
    }
    EXPECT_GT(drives, 150);
    EXPECT_LE(others, mostOthers) << differences;
  }
}
