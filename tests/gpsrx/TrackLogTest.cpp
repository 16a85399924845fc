#include "gpsrx/TrackLog.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <sstream>

#include "TrUtils/TimeUtils.h"
#include "platform/Clock.h"
#include "support/PowerCut.h"
#include "support/TempDevice.h"

namespace {

std::string TextOf(const std::string& hostPath) {
  return (std::stringstream() << std::ifstream(hostPath).rdbuf()).str();
}

class TrackLogTest : public testing::Test {
protected:
  TrackLogTest() { platform::SetFixedZone(120); }
  ~TrackLogTest() override { platform::SetZone(""); }

  // False when any of the points couldn't be written.
  bool Drive(TrackLog& into, int points) {
    bool written = true;
    for (int i = 0; i < points; ++i) {
      clock.Advance(1000);
      written &= into.WriteTrackPoint(-33.5 + ++driven * 1e-4, 151.25, 1, 100);
    }
    return written;
  }
  std::string Today() const { return device.Root() + "/Navi/Tracks/2010_06_30_gps.plt"; }

  TempDevice device;
  platform::TestClock clock{0, UtcToUnix({2010, 6, 30, 21, 50, 0}) * 1'000'000};
  TrackLog log;
  int driven = 0;
};

}  // namespace

TEST_F(TrackLogTest, WritesADayFileWithBreaks) {
  EXPECT_FALSE(Drive(log, 1));
  ASSERT_TRUE(log.UserStarted() && Drive(log, 1));
  EXPECT_FALSE(log.WriteTrackPoint(-33.4998, 151.25, kGpsStopped, 0) || log.WriteTrackPoint(0, 0, 1, 0));
  ASSERT_TRUE(log.GpsStopped() && log.UserStopped() && log.UserStarted());
  ASSERT_TRUE(log.WriteTrackPoint(1, 2, kGpsNoFix, kNoAltitude));
  EXPECT_FALSE(log.WriteTrackPoint(1, 2, 1, 0));

  ASSERT_TRUE(log.LoadCurrentTrack());
  EXPECT_EQ(TextOf(Today()),
            "OziExplorer Track Point File Version 2.1\nWGS 84\nAltitude is in Feet\nReserved 3\n"
            "0,2,255,2010_06_30_gps.plt,0,0,0,255\n0\n"
            "-33.499800,151.250000,0,328,40359.9097454,2010-06-30,23-50-02\n"
            "-33.499800,151.250000,1,328,40359.9097454,2010-06-30,23-50-02\n"
            "1.000000,2.000000,0,-777,40359.9097454,2010-06-30,23-50-02\n");
  ASSERT_EQ(log.GetTracks().size(), 2);
  EXPECT_EQ(log.GetTracks()[0].points, std::vector<TrackPoint>(2, {-33.4998, 151.25, 99}));
  EXPECT_EQ(log.GetTracks()[0].endText, u"End - 2010-06-30,23-50-02");

  clock.Advance(600'000);
  ASSERT_TRUE(Drive(log, 2));
  EXPECT_EQ(log.FilePath(), u"\\Navi\\Tracks\\2010_07_01_gps.plt");
  EXPECT_EQ(log.GetCurrentTrack().points.size(), 3);
}

TEST_F(TrackLogTest, AKillLosesOnlyThePointsSinceTheLastFlush) {
  ASSERT_TRUE(log.UserStarted() && Drive(log, 120));
  EXPECT_EQ(ParseTrack(TextOf(Today()), u"plt").at(0).points.size(), 100);
}

TEST_F(TrackLogTest, APowerCutLosesNothingThatWasDrivenBeforeAStop) {
  PowerCut power;
  using Stop = void (*)(TrackLog&);
  const Stop theCar = [](TrackLog& track) { track.OnStop(); };
  const Stop theReceiver = [](TrackLog& track) { track.GpsStopped(); };
  const Stop theUser = [](TrackLog& track) { track.UserStopped(); };
  for (const Stop stop : {theCar, theReceiver, theUser}) {
    ASSERT_TRUE(log.UserStarted() && Drive(log, 20));
    stop(log);
    power.Cut();
    log.UserStopped();
    power.Restore();
    const std::vector<TrackRecord> tracks = ParseTrack(TextOf(Today()), u"plt");
    ASSERT_FALSE(tracks.empty());
    EXPECT_NEAR(tracks.back().points.back().latitude, -33.5 + driven * 1e-4, 1e-9);
  }

  ASSERT_TRUE(log.UserStarted() && Drive(log, 20));
  log.OnStop();
  const int waits = power.CountWaits();
  ASSERT_TRUE(Drive(log, 1));
  log.OnStop();
  EXPECT_EQ(power.CountWaits(), waits) << "the position of a standing car wanders";
}

// The next drive begins on a line of its own, and what is left of the cut one is no point: half a position lies in another
// country.
TEST_F(TrackLogTest, ALineThatAPowerCutLeftHalfIsPassedOver) {
  ASSERT_TRUE(log.UserStarted() && Drive(log, 1) && log.UserStopped());
  const std::string whole = TextOf(Today());
  for (const char* rest : {"4", "46.5", "46.500100", "46.500100,", "46.500100,-1", "46.500100,-14.0"}) {
    std::ofstream(Today()) << whole << rest;
    EXPECT_EQ(ParseTrack(TextOf(Today()), u"plt").at(0).points.size(), 1) << rest;
    ASSERT_TRUE(log.UserStarted() && Drive(log, 1) && log.UserStopped());
    const std::vector<TrackPoint> points = ParseTrack(TextOf(Today()), u"plt").at(0).points;
    ASSERT_EQ(points.size(), 2) << rest;
    EXPECT_NEAR(points[1].latitude, -33.5 + driven * 1e-4, 1e-9) << rest;
  }
}

TEST_F(TrackLogTest, AFullDiskIsReportedAndRecordingGoesOnAfterIt) {
  ASSERT_TRUE(log.UserStarted());
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full = {1000, before.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  const bool written = Drive(log, 60);
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_FALSE(written);
  EXPECT_NE(TextOf(device.Root() + "/Navi/Log/errors.txt").find("Writing the track"), std::string::npos);

  ASSERT_TRUE(Drive(log, 1) && log.LoadCurrentTrack());
  EXPECT_NEAR(log.GetCurrentTrack().points.back().latitude, -33.4939, 1e-9);
}

TEST_F(TrackLogTest, GpsbabelAndWeReadEachOthersTracks) {
  ASSERT_TRUE(log.UserStarted() && Drive(log, 30) && log.UserStopped());
  const std::string gpx = device.Root() + "/track.gpx";
  const std::string there = "gpsbabel -i ozi -f " + Today() + " -o gpx -F " + gpx;
  const std::string back = "gpsbabel -t -i gpx -f " + gpx + " -o ozi -F " + device.Root() + "/theirs.plt";
  ASSERT_EQ(std::system((there + " && " + back).c_str()), 0);
  EXPECT_NE(TextOf(gpx).find("<time>2010-06-30T21:50:"), std::string::npos);

  const std::vector<TrackPoint> ours = ParseTrack(TextOf(Today()), u"plt").at(0).points;
  ASSERT_TRUE(log.ReadTrackFile(u"\\theirs.plt"));
  std::vector<TrackPoint> theirs;
  for (const TrackRecord& track : log.GetTracks())
    theirs.insert(theirs.end(), track.points.begin(), track.points.end());
  EXPECT_EQ(ours.size(), 30);
  EXPECT_EQ(theirs, ours);
}

TEST(TrackReaderTest, ReadsPlainLogs) {
  const char* text = "#user started\r\n55,75 37,62 1\r\n0 0\r\n#gps stopped\r\n 1.5  2.5\r\nnonsense\r\n#user stopped";
  const std::vector<TrackRecord> tracks = ParseTrack(text, u"log");
  ASSERT_EQ(tracks.size(), 2);
  EXPECT_EQ(tracks[0].points, std::vector<TrackPoint>(1, {55.75, 37.62}));
  EXPECT_EQ(tracks[1].points, std::vector<TrackPoint>(1, {1.5, 2.5}));
  EXPECT_EQ(tracks[0].startText + tracks[0].endText + tracks[1].startText + tracks[1].endText,
            u"user startedgps stoppeduser stopped");
  EXPECT_TRUE(ParseTrack(text, u"txt").empty());
}
