#include "gpsrx/GpsState.h"

#include <gtest/gtest.h>

#include <fstream>

#include "TrUtils/files/Paths.h"
#include "platform/Clock.h"
#include "style/TrResCatalog.h"
#include "support/TempDevice.h"

namespace {

class GpsStateTest : public testing::Test {
protected:
  // A second later, at so many ten-thousandths of a degree north; one of them a second is 40 km/h.
  void Fix(double north, double speedKmh = 40, double courseDeg = 0) {
    clock.Advance(1000);
    state->OnFix(
        {50 + north / 10000, 10, courseDeg, speedKmh / 3.6, counter += 1000, 1, 0, 0, 0, GpsFix::kFromReceiver});
  }
  std::optional<double> NorthAfter(uint32_t ms) {
    clock.Advance(ms);
    if (!state->GetPosition(position)) return {};
    return std::round((position.latitude - 50) * 1e6) / 100;
  }

  platform::TestClock clock{0xFFFFF800, 0};
  int32_t counter = 1;
  std::optional<GpsState> state{std::in_place};
  GpsFixRecord position;
};

}  // namespace

TEST_F(GpsStateTest, ExtrapolatesThenHoldsThenGivesUpAndComesBack) {
  EXPECT_FALSE(NorthAfter(0));
  Fix(0);
  EXPECT_EQ(NorthAfter(0), 0);
  Fix(1);
  EXPECT_EQ(NorthAfter(500), 1.5);
  EXPECT_EQ(position.ageMs, 500);
  EXPECT_EQ(NorthAfter(4500), 6);
  EXPECT_EQ(NorthAfter(100'000), 6);
  EXPECT_FALSE(NorthAfter(20'000));
  EXPECT_EQ(state->GetStatus(), kGpsStopped);
  Fix(500);
  EXPECT_EQ(NorthAfter(0), 500);
  Fix(501);
  state->OnFix({.status = kGpsStopped});
  EXPECT_FALSE(NorthAfter(0));
  Fix(502);
  EXPECT_EQ(NorthAfter(0), 502);
}

TEST_F(GpsStateTest, ImplausibleFixesDontThrowTheCarAround) {
  Fix(0);
  Fix(1, 40, 45);
  Fix(5, 90);  // no car speeds up like that
  EXPECT_EQ(NorthAfter(0), 2);
  Fix(100);  // a jump is a new start, and no speed to extrapolate with
  EXPECT_EQ(NorthAfter(900), 100);
  Fix(101, 40, 45);
  Fix(101, 50, 361);  // faster on the same spot
  EXPECT_EQ(NorthAfter(500), 101);
  EXPECT_EQ(position.courseDeg, 45);
}

TEST_F(GpsStateTest, AStandingCarDoesNotDrift) {
  Fix(0, 2);
  Fix(0.1, 2);
  NorthAfter(0);
  EXPECT_EQ(NorthAfter(900), 0.1);
  EXPECT_EQ(position.speedKmh, 0);
}

// As under a bridge, or at a light under one. The panels go by the status.
TEST_F(GpsStateTest, OnlyALongerLossOfTheSignalTakesThePositionAway) {
  for (const double step : {0.0, 1.0}) {
    for (int second = 0; second < 4; ++second) {
      Fix(second * step, step * 40);
      NorthAfter(0);
    }
    for (int second = 1; second <= 7; ++second) {
      const std::optional<double> north = NorthAfter(1000);
      state->OnFix({.status = kGpsNoFix});
      const bool isKept = second <= 5;
      EXPECT_EQ(position.status >= 0, isKept) << second;
      if (isKept) { EXPECT_EQ(north, (3 + second) * step); }
      if (second != 5) { EXPECT_EQ(state->GetStatus(), isKept ? 1 : kGpsNoFix) << second; }
    }
    state->OnFix({.status = kGpsStopped});
    counter += 10'000;
  }
}

TEST_F(GpsStateTest, ASimulationShutsTheReceiverOut) {
  Fix(0);
  state->SetSimulation(true);
  for (const int north : {7, 8, 9}) {
    Fix(1);
    state->AddSimulatedFix(50 + north / 10000.0, 10, 60, 0, 1);
    EXPECT_EQ(NorthAfter(100), north);
  }
  state->SetSimulation(false);
  EXPECT_FALSE(NorthAfter(0));
}

TEST_F(GpsStateTest, LogsOnlyWhenAskedTo) {
  TempDevice device;
  TrResCatalog catalog;
  catalog.Load(u"\\none", u"\\Navi\\", u"\\Navi\\");
  for (const bool isAsked : {false, true}) {
    const std::u16string_view trace = u"\uFEFF<t><location AllowLog=\"2\"/></t>";
    if (isAsked) { EXPECT_TRUE(WriteWholeFile(ProgramPath(u"trace.xml"), trace.data(), trace.size() * 2)); }
    state.emplace(&catalog);
    Fix(0);
    Fix(1);
    NorthAfter(500);
    const std::vector<FileRecord> logs = ListFiles(ProgramPath(u"GpsLog"));
    ASSERT_EQ(logs.size(), isAsked ? 2 : 0);
    if (!isAsked) continue;
    EXPECT_EQ(logs[0].size, 2 * 56);
    std::string line;
    std::getline(std::ifstream(platform::HostPath(ProgramPath(u"GpsLog\\" + logs[1].name))), line);
    EXPECT_EQ(line,
              "N=2, iP=0, iC=1 lat=50.000150 lon=10.000000 speed=40.000000 course=0.000000 hdop=1 time=1000 "
              "timeGps=1000 dTimeExtrapol=500.000000 dTimeBase=1000.000000 dLatPrev=0.000100 dLonPrev=0.000000\r");
  }
}
