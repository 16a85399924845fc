#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <random>

#include "TrUtils/TimeUtils.h"
#include "gpsrx/GpsReceiver.h"
#include "gpsrx/GpsState.h"
#include "platform/Clock.h"
#include "support/TempDevice.h"

namespace {

template <class... Values>
std::string Sentence(const char* format, Values... values) {
  char text[160], line[180];
  std::snprintf(text, sizeof text, format, values..., 0);
  unsigned sum = 0;
  for (const char* c = text; *c; ++c) sum ^= static_cast<uint8_t>(*c);
  std::snprintf(line, sizeof line, "$%s*%02X\r\n", text, sum);
  return line;
}

const std::string kRmc = Sentence("GPRMC,123519,A,4807.038,N,01131.000,W,022.4,084.4,230309,003.1,W");
const std::string kEmptyRmc = Sentence("GPRMC,123520,V,,,,,,,230309,,");
const std::string kEmptyGga = Sentence("GPGGA,123520,,,,,0,00,99.99,,,,,,");
std::string Gga(const char* hdop, const char* altitude) {
  return Sentence("GPGGA,123519,4807.038,N,01131.000,W,1,08,%s,%s,M,46.9,M,,", hdop, altitude);
}

std::vector<GpsFix> FixesOf(const std::string& bytes, ClockSyncSettings clockSync = {}) {
  std::vector<GpsFix> fixes;
  NmeaStream([&](const GpsFix& fix) { fixes.push_back(fix); }).Feed(bytes, clockSync);
  return fixes;
}

// A receiver that has no fix at first, and then drives north at 36 km/h through midnight.
struct Receiver {
  const char* talker;
  std::string order;  // R for RMC, G for GGA
  int perSecond;
  bool bareLineFeed;

  static constexpr int kFixes = 60;
  double Minutes(int fix) const { return 7 + fix * 0.0054 / perSecond; }

  std::string Bytes() const {
    std::minstd_rand random(perSecond);
    std::string bytes = kEmptyRmc + (order == "R" ? "" : kEmptyGga) + kEmptyRmc;
    for (int fix = 0; fix < kFixes; ++fix) {
      const int ms = 86'398'000 + fix * 1000 / perSecond, day = ms / 86'400'000, s = ms / 1000 % 86400;
      const double time = s / 3600 * 10000 + s / 60 % 60 * 100 + s % 60 + ms % 1000 / 1000.0;
      for (const char type : order) {
        bytes += type == 'R'
                     ? Sentence("%sRMC,%010.3f,A,48%08.5f,N,01131.000,E,19.44,0.0,%s,,", talker, time, Minutes(fix),
                                day ? "010125" : "311224")
                     : Sentence("%sGGA,%010.3f,48%08.5f,N,01131.000,E,1,08,1.2,500,M,,,,", talker, time, Minutes(fix));
        if (bareLineFeed) bytes.erase(bytes.size() - 2, 1);
        for (int noise = random() % 40; noise > 0; --noise) bytes += noise % 13 ? static_cast<char>(random()) : '$';
      }
      bytes += Sentence("PGRMC,A,218.8,100,,,,,,A,3,1,2,4,30");
    }
    return bytes;
  }

  void Check(std::vector<GpsFix> fixes) const {
    std::erase_if(fixes, [](const GpsFix& fix) { return fix.status < 0; });
    ASSERT_EQ(fixes.size(), kFixes) << talker << ' ' << order;
    for (int i = 0; i < kFixes; ++i) {
      EXPECT_NEAR(fixes[i].latitude, 48 + Minutes(i) / 60, 1e-6);
      EXPECT_EQ(fixes[i].counterMs - fixes[0].counterMs, i * 1000 / perSecond);
    }
  }
};

const Receiver kReceivers[] = {
    {"GP", "GR", 1, false}, {"GN", "RG", 10, false}, {"GL", "R", 5, true}, {"BD", "RG", 2, true}};

// Collects what a reader thread hands over.
class Fixes {
public:
  FixSink Sink() {
    return [this](const GpsFix& fix) {
      std::lock_guard lock(mutex_);
      fixes_.push_back(fix);
      valid_ += fix.status >= 0;
      changed_.notify_all();
    };
  }
  std::vector<GpsFix> WaitFor(int valid, std::chrono::milliseconds patience = std::chrono::seconds(30)) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, patience, [&] { return valid_ >= valid; });
    valid_ = 0;
    return std::exchange(fixes_, {});
  }

private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<GpsFix> fixes_;
  int valid_ = 0;
};

}  // namespace

TEST(NmeaTest, AFixCarriesWhatTheOtherSentencesSaid) {
  const std::string satellites =
      Sentence("GPGSA,A,3,04,05,,09,12,,,24,96,,,,2.5,1.3,2.1") + Sentence("GLGSA,A,3,65,70,88,,,,,,,,,,2.5,1.3,2.1");
  const std::vector<GpsFix> fixes = FixesOf(satellites + Gga("3.9", "545.4") + satellites + kRmc);
  ASSERT_EQ(fixes.size(), 1);
  const GpsFix& fix = fixes[0];
  EXPECT_NEAR(fix.latitude, 48.1173, 1e-9);
  EXPECT_NEAR(fix.longitude, -11.516666667, 1e-9);
  EXPECT_NEAR(fix.speedMs, 11.5235556, 1e-6);
  EXPECT_EQ(fix.courseDeg, 84.4);
  EXPECT_EQ(std::tuple(fix.status, fix.altitudeM, fix.gpsSatellites, fix.glonassSatellites, fix.flags),
            std::tuple(3, 545, 5, 3, 0x11E));
}

TEST(NmeaTest, OnlyWhatTheReceiverVouchesForIsAFix) {
  const std::string voidRmc = Sentence("GPRMC,123519,V,4807.038,N,01131.000,E,022.4,084.4,230309,,");
  std::string damaged = kRmc;
  damaged[20] ^= 1;
  const std::string lost = kEmptyGga + kEmptyRmc + Sentence("GPGSA,A,1,,,,,,,,,,,,,99.9,99.9,99.9");
  const std::pair<std::string, std::vector<int>> cases[] = {
      {damaged, {}},
      {kRmc.substr(0, kRmc.find('*')) + "\n", {}},
      {Sentence("GPRMC,123519,A,9807.038,N,01131.000,E,1,1,230309,,"), {kGpsNoFix}},
      {Sentence("GPRMC,123519,A,,N,,E,1,1,230309,,"), {kGpsNoFix}},
      {voidRmc, {kGpsNoFix}},
      {kEmptyRmc + kEmptyRmc + kRmc + kEmptyRmc, {kGpsNoFix, 2, kGpsNoFix}},  // no other sentences say more
      {lost + lost, {kGpsNoFix, kGpsNoFix}},
      {kEmptyRmc + kEmptyGga + voidRmc, {kGpsNoFix, kGpsNoFix}},
      {Gga("1", "") + Gga("", "") + kRmc, {2}},
      {Gga("1", "") + Gga("0.0", "") + kRmc, {kGpsNoFix}},
      {Gga("1", "") + Gga("50.5", "") + kRmc, {kGpsNoFix}},
      {Gga("50", "") + kRmc + kEmptyGga, {50}},
      {Gga("1", "") + kRmc + kRmc + kEmptyRmc + kEmptyRmc, {1, 1}},  // once more, standing
  };
  for (const auto& [bytes, expected] : cases) {
    std::vector<int> statuses;
    for (const GpsFix& fix : FixesOf(bytes)) statuses.push_back(fix.status);
    EXPECT_EQ(statuses, expected) << bytes;
  }
}

// Receivers name no course below 3 knots. Taken for north, that had a walker's route made again every few seconds.
TEST(NmeaTest, AMissingCourseIsThatOfTheWay) {
  std::string walk = Sentence("GPRMC,100000,A,0000.000,N,01100.100,W,30,180,230309,,");
  for (int second = 1; second <= 8; ++second)
    walk += Sentence("GPRMC,%d,A,0000.000,N,01100.%03d,W,2.5,,230309,,", 100000 + second, 100 - second);
  const std::vector<GpsFix> fixes = FixesOf(walk + Sentence("GPRMC,100009,A,0000.000,N,01100.092,W,0,,230309,,"));
  ASSERT_EQ(fixes.size(), 10);
  for (const GpsFix& fix : std::span(fixes).subspan(3)) EXPECT_NEAR(fix.courseDeg, 90, 0.1);
}

TEST(NmeaTest, NoFixIsLostWhereverTheBytesAreCut) {
  for (const Receiver& receiver : kReceivers) {
    for (const size_t piece : {1, 7, 61, 2048}) {
      std::vector<GpsFix> fixes;
      NmeaStream stream([&](const GpsFix& fix) { fixes.push_back(fix); });
      const std::string bytes = receiver.Bytes();
      for (size_t at = 0; at < bytes.size(); at += piece) stream.Feed(std::string_view(bytes).substr(at, piece));
      receiver.Check(fixes);
    }
  }
}

TEST(ClockSyncTest, SetsTheDevicesClockButNeverTheMachines) {
  const int64_t real = platform::UtcMicros(), machine = time(nullptr);
  const int64_t gps = UtcToUnix({2009, 3, 23, 12, 35, 19});
  FixesOf(kRmc);
  FixesOf(Sentence("GPRMC,123519,A,4807.038,N,01131.000,E,0,0,230308,,"), {1});
  FixesOf(Sentence("GPRMC,000005,V,4807.038,N,01131.000,E,0,0,220815,,"), {1});  // has no fix
  EXPECT_GE(TimeNow(), machine);
  FixesOf(kRmc, {1});
  EXPECT_NEAR(TimeNow(), gps, 5);
  EXPECT_GE(time(nullptr), machine);
  platform::SetUtcMicros(real);

  const platform::TestClock clock(0, (gps + 20) * 1'000'000);
  FixesOf(kRmc, {1});
  EXPECT_EQ(TimeNow(), gps + 20);  // the minute is right
  FixesOf(kRmc, {1, -210});
  EXPECT_EQ(TimeNow(), gps);
  EXPECT_EQ(TimeZoneBiasMin(), -210);

  platform::SetZone("Europe/Dublin");
  const std::string july = Sentence("GPRMC,123519,A,4807.038,N,01131.000,E,0,0,010709,,");
  FixesOf(july + july, {1, 0});
  EXPECT_EQ(TimeZoneBiasMin(), 60);
  platform::SetZone("");
}

TEST(ReceiverTest, ReadsARecordingAndReportsAMissingPort) {
  TempDevice device;
  platform::TestClock clock(1, 0);
  std::ofstream(device.Root() + "/drive") << kReceivers[0].Bytes();
  std::ofstream(device.Root() + "/device.ini") << "COM2=\\drive\n";
  Fixes fixes;
  GpsReceiver receiver(fixes.Sink());
  EXPECT_FALSE(receiver.Start(1, 4800, {}));
  for (int run = 0; run < 2; ++run) {
    ASSERT_TRUE(receiver.Start(2, 3, {}) && receiver.Start(2, 3, {}));
    kReceivers[0].Check(fixes.WaitFor(Receiver::kFixes));
    receiver.Stop();
    EXPECT_EQ(fixes.WaitFor(0).back().status, kGpsStopped);
  }
}

TEST(ReceiverTest, FindsAReceiverAgainThatWasUnplugged) {
  TempDevice device;
  const std::string port = device.Root() + "/port";
  std::ofstream(device.Root() + "/device.ini") << "COM1=" << port << "\n";
  Fixes fixes;
  GpsReceiver receiver(fixes.Sink());
  for (const Receiver& model : {kReceivers[1], kReceivers[2]}) {
    const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
    if (terminal < 0) GTEST_SKIP() << "This machine has no pseudo-terminals.";
    ASSERT_TRUE(grantpt(terminal) == 0 && unlockpt(terminal) == 0);
    std::filesystem::create_symlink(ptsname(terminal), port);
    ASSERT_TRUE(receiver.Start(1, 115200, {}));
    // What is sent before the port is open again may be lost, so the drive waits for a first fix to arrive.
    const auto isFix = [](const GpsFix& fix) { return fix.status >= 0; };
    for (int tries = 0; tries < 300; ++tries) {
      const std::string probe = Sentence("GPRMC,235900,A,4807.%03d,N,01131.000,E,0,0,311224,,", tries);
      ASSERT_GT(write(terminal, probe.data(), probe.size()), 0);
      if (std::ranges::any_of(fixes.WaitFor(1, std::chrono::milliseconds(100)), isFix)) break;
    }
    fixes.WaitFor(100, std::chrono::milliseconds(100));
    const std::string bytes = model.Bytes();
    for (size_t at = 0; at < bytes.size();) at += write(terminal, &bytes[at], std::min<size_t>(97, bytes.size() - at));
    model.Check(fixes.WaitFor(Receiver::kFixes));
    std::filesystem::remove(port);
    close(terminal);
    const auto isLoss = [](const GpsFix& fix) { return fix.status == kGpsStopped; };
    bool isLossKnown = false;
    for (int tries = 0; tries < 300 && !isLossKnown; ++tries) {
      isLossKnown = std::ranges::any_of(fixes.WaitFor(1, std::chrono::milliseconds(100)), isLoss);
    }
    EXPECT_TRUE(isLossKnown);
  }
}
