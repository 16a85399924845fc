#include <gtest/gtest.h>

#include <random>

#include "SceneStage.h"
#include "TrUtils/Geo.h"
#include "support/Allocations.h"

namespace {

constexpr int kWidth = 320, kHeight = 200;
constexpr uint16_t kGround = ColorToPixel(SceneStage::kGround);
constexpr SceneMode kModes[] = {SceneMode::kSolid, SceneMode::kTransparent, SceneMode::kTextured,
                                SceneMode::kTexturedTransparent};

// Rows of long and short, high and low houses that don't touch, all turned alike.
std::vector<House> MakeTown(double angle) {
  std::minstd_rand random(5);
  std::vector<House> houses;
  for (double y = -100; y < 100; y += 24) {
    for (double x = -130; x < 100;) {
      House house = {.halfLength = random() % 3 ? 7.0 : 55.0, .halfWidth = 8, .angle = angle};
      const PointD at = RotateVector({x + house.halfLength, y}, std::cos(angle), std::sin(angle));
      house.middle = {at.x + kWidth / 2, at.y + 40};
      house.heightM = 6 + static_cast<int32_t>(random() % 3) * 18;
      house.color = house.wallColor = random() & 0xFFFFFF;
      houses.push_back(house);
      x += 2 * house.halfLength + 4;
    }
  }
  std::ranges::shuffle(houses, random);
  return houses;
}

// The house that the ray through a pixel meets first, or -1.
int HouseAt(const TrCamera& camera, const std::vector<House>& houses, int x, int y) {
  const double pitch = camera.GetState().pitchDeg * kRadPerDeg, distance = camera.Perspective().EyeDistance();
  const double sin = std::sin(pitch), cos = std::cos(pitch), down = y - kHeight / 2;
  const PointD eye = {kWidth / 2, kHeight / 2 + distance * sin}, way = {x - kWidth / 2.0, down * cos - distance * sin};
  int first = -1;
  double nearest = 1e9;
  for (size_t i = 0; i < houses.size(); ++i) {
    const House& house = houses[i];
    const auto turned = [&](PointD p) { return RotateVector(p, std::cos(house.angle), -std::sin(house.angle)); };
    const PointD from = turned({eye.x - house.middle.x, eye.y - house.middle.y}), step = turned(way);
    double in = 0, out = 1e9;
    const auto between = [&](double start, double pace, double half) {
      const double a = (-half - start) / pace, b = (half - start) / pace;
      in = std::max(in, std::min(a, b));
      out = std::min(out, std::max(a, b));
    };
    between(from.x, step.x + 1e-9, house.halfLength);
    between(from.y, step.y + 1e-9, house.halfWidth);
    between(distance * cos - house.heightM / 2.0, -down * sin - distance * cos, house.heightM / 2.0);
    if (in < out && in < nearest) nearest = in, first = static_cast<int>(i);
  }
  return first;
}

// Each pixel is what the nearest house alone would make of it: so it is hidden by no other, and blended only once.
TEST(Buildings, HideWhatLiesBehindThemAndNothingNearer) {
  SceneStage stage(kWidth, kHeight);
  for (const auto& [pitchDeg, angle] : {std::pair(60.0, 0.0), {60, 0.9}, {30, 2.0}}) {
    Tilt(stage.camera, pitchDeg);
    const std::vector<House> houses = MakeTown(angle);
    stage.Begin();
    std::vector<int> fronts;
    for (int i = 0; i < kWidth * kHeight; ++i) fronts.push_back(HouseAt(stage.camera, houses, i % kWidth, i / kWidth));
    // Edges may be rounded either way.
    std::vector<int> inner;
    for (int i = 2 * kWidth + 2; i < kWidth * (kHeight - 2) - 2; ++i) {
      bool isInner = i % kWidth >= 2 && i % kWidth < kWidth - 2;
      for (int k = 0; k < 25; ++k) isInner &= fronts[i + (k / 5 - 2) * kWidth + k % 5 - 2] == fronts[i];
      if (isInner) inner.push_back(i);
    }
    for (const SceneMode mode : kModes) {
      stage.scene.SetMode(mode);
      std::vector<std::vector<uint16_t>> alone;
      for (const House& house : houses) alone.push_back(stage.Picture({&house, 1}));
      const std::vector<uint16_t> all = stage.Picture(houses);
      int covered = 0, wrong = 0;
      for (const int i : inner) {
        covered += all[i] != kGround;
        wrong += fronts[i] < 0 ? all[i] != kGround : all[i] != alone[fronts[i]][i] || all[i] == kGround;
      }
      EXPECT_GT(covered, 5000);
      EXPECT_LE(wrong, covered / 1000) << pitchDeg << " " << angle << " mode " << static_cast<int>(mode);
    }
  }
}

TEST(Buildings, WindowsLieInPerspectiveAndAreLitByNight) {
  constexpr double kMetre = 4, kTileM = 3.2;
  SceneStage stage(640, 400, kMetre);
  stage.scene.SetMode(SceneMode::kTextured);
  House house = {.middle = {320, 130}, .halfLength = 170, .angle = -0.7, .heightM = 18, .wallColor = 0x0000F8};
  const std::vector<uint16_t> day = stage.Picture({&house, 1});
  // The front runs from corner 2 to corner 3, and its tiles hang from a metre below the roof.
  const auto pixelAt = [&](double column, double row) {
    const PointD flat = Lerp(house.Corner(2), house.Corner(3), column * kTileM * kMetre / (2 * house.halfLength));
    PointD screen;
    stage.camera.Perspective().ProjectPointHeight(flat, (house.heightM - 1 - row * kTileM) * kMetre, screen);
    return std::lround(screen.y) * 640 + std::lround(screen.x);
  };
  stage.params.night = true;
  stage.scene.InvalidateTextures();
  const std::vector<uint16_t> night = stage.Picture({&house, 1});
  int lit = 0, dark = 0;
  for (int column = 1; column < 26; ++column) {
    for (int row = 0; row < 5; ++row) {
      EXPECT_EQ(day[pixelAt(column + 0.5, row + 0.5)], SceneStage::kDayWindow) << column << " " << row;
      EXPECT_EQ(day[pixelAt(column, row + 0.5)], ColorToPixel(house.wallColor)) << column << " " << row;
      lit += night[pixelAt(column + 0.5, row + 0.5)] == SceneStage::kLitWindow;
      dark += night[pixelAt(column + 0.5, row + 0.5)] == SceneStage::kDarkWindow;
    }
  }
  EXPECT_EQ(lit + dark, 125);
  EXPECT_NEAR(lit, 25, 13);

  house.heightM = 5;
  EXPECT_EQ(std::ranges::count(stage.Picture({&house, 1}), SceneStage::kDarkWindow), 0) << "too low for windows";
}

TEST(Buildings, ACourtyardShowsItsGroundAndItsFarWall) {
  SceneStage stage(kWidth, kHeight);
  stage.scene.SetMode(SceneMode::kSolid);
  const auto outer = House{{160, 100}, 60, 60}.Ring(), inner = House{{160, 100}, 40, 40}.Ring();
  for (const bool isReversed : {false, true}) {
    std::vector<ClipPoint> points(outer.begin(), outer.end());
    points.insert(points.end(), inner.begin(), inner.end());
    if (isReversed) std::reverse(points.begin() + 5, points.end());
    stage.Begin();
    stage.scene.AddArea({points, std::array{5u, 5u}, 12, 0x808080});
    const std::vector<uint16_t> picture = stage.Finish();
    const auto at = [&](double y, double height) {
      PointD screen;
      stage.camera.Perspective().ProjectPointHeight({160, y}, height, screen);
      return picture[std::lround(screen.y) * kWidth + 160];
    };
    EXPECT_EQ(at(85, 0), kGround);
    EXPECT_EQ(at(150, 12), ColorToPixel(0x808080));
    EXPECT_NE(at(60, 6), kGround);
    EXPECT_NE(at(60, 6), ColorToPixel(0x808080)) << "walls are shaded";
  }
}

TEST(Buildings, TransparentOnesShowHalfOfTheGround) {
  SceneStage stage(kWidth, kHeight);
  stage.scene.SetMode(SceneMode::kTransparent);
  const House house = {.middle = {160, 100}, .halfLength = 60, .halfWidth = 60, .color = 0};
  EXPECT_NEAR(stage.Picture({&house, 1})[100 * kWidth + 160] >> 5, 31, 1) << "of 63 steps of green";
}

TEST(Buildings, AbsurdOnesStayInTheClip) {
  constexpr MapRect kClip = {33, 21, 290, 170};
  constexpr int32_t kReaches[] = {3, 80, 900, 40000, 1 << 29};
  constexpr int32_t kHeights[] = {INT32_MIN, 0, 1, 6, 40, 114, 115, 228, 5000, INT32_MAX};
  SceneStage stage(kWidth, kHeight);
  std::minstd_rand random(11);
  int drawn = 0;
  for (int round = 0; round < 120; ++round) {
    stage.camera.SetState({.pitchDeg = std::array{0.5, 30.0, 60.0, 85.0}[round / 4 % 4]});
    stage.scene.SetMode(kModes[round % 4]);
    stage.device.ResetClip();
    stage.Begin();
    stage.device.SetClip(kClip);
    for (int i = 0; i < 6; ++i) {
      const int32_t reach = kReaches[random() % std::size(kReaches)], height = kHeights[random() % std::size(kHeights)];
      const auto near = [&](int32_t v) { return v * 8 + static_cast<int32_t>(random() % (2 * reach)) - reach; };
      std::vector<ClipPoint> points;
      std::vector<uint32_t> sizes;
      const int32_t row = 400 - static_cast<int32_t>(random() % 900);
      for (uint32_t rings = 1 + random() % 3; sizes.size() < rings;
           points.push_back(points[points.size() + 1 - sizes.back()])) {
        sizes.push_back(round % 30 == 0 && i == 0 ? 3000 : 3 + random() % 5);
        for (uint32_t k = 1; k < sizes.back(); ++k) points.push_back({near(160), near(row), height});
      }
      stage.scene.AddArea({points, sizes, height, 0x808080});
      stage.scene.AddWideLine(std::span(points).first(3), reach, {});
    }
    const std::vector<uint16_t> picture = stage.Finish();
    for (int i = 0; i < kWidth * kHeight; ++i) {
      if (picture[i] == kGround) continue;
      ++drawn;
      const int x = i % kWidth, y = i / kWidth;
      ASSERT_TRUE(x >= kClip.left && x < kClip.right && y >= kClip.top && y < kClip.bottom) << round;
    }
  }
  EXPECT_GT(drawn, 100000);
}

TEST(Buildings, AFrameAllocatesNothing) {
  SceneStage stage(kWidth, kHeight);
  const std::vector<House> houses = MakeTown(0.4);
  const ClipPoint bridge[] = {{0, 900, 0}, {900, 800, 70}, {2000, 900, 0}};
  for (const SceneMode mode : kModes) {
    stage.scene.SetMode(mode);
    size_t before = 0;
    for (int frame = 0; frame < 2; ++frame) {
      before = AllocationCount();
      stage.Begin();
      for (const House& house : houses) stage.Add(house);
      stage.scene.AddWideLine(bridge, 5, {});
      stage.scene.Draw();
    }
    EXPECT_EQ(AllocationCount(), before);
  }
}

}  // namespace
