// What can happen to the files of a device that has been used for a while.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <map>
#include <random>

#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/dialogs/QuickMenu.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "online/OnlineClient.h"
#include "overlays/MarkersLayer.h"
#include "screens/HotKeys.h"
#include "soak/Environment.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"
#include "support/UsersFiles.h"

namespace fs = std::filesystem;

namespace {

using Files = std::map<std::string, std::string>;

constexpr GeoPoint kTown = {46.5, -14};

std::u16string NewMark(int number) { return FormatWide(u"mark_%06d", number); }
// The friends' dictionary is left out: it is only read when a friend is drawn, and there is no server by then.
bool IsCache(const std::string& name) {
  if (name == "MonObj_dictionary.bxml") return false;
  return name.ends_with(".bxml") || name.ends_with(".atlas") || name == "trfmem.bin";
}

struct UsedDevice : testing::Test {
  UsedDevice() {
    const TestServer server;
    server.Put("1.jams", "17 0 60 5\n");
    server.Put("friends.txt", "mira|Mira|1|Hello!|||30|46.51|-14.01|46.52|-14.01\n");
    device.SetSetting("track", "1");
    story.Start();
    PutMark(kOldMark);
    Use();
    story.Stop();
    fs::remove(device.Path("servers.ini"));  // Its ports may soon be somebody else's.
  }

  // A little of everything. Whatever the program has to say meanwhile is dismissed.
  void Use() {
    const auto then = [this](const std::function<void()>& step) {
      if (story.IsRunning()) CloseScreens(story);
      if (story.IsRunning()) step();
    };
    then([&] { story.Do([] { GetApp().SetGpsOn(true); }); });
    then([&] { Drive(story, {kTown, {kTown.lat + 0.0002, kTown.lon}}); });
    then([&] { story.Do([] { GetApp().SetRouteFinish({kTown.lat + 0.005, kTown.lon + 0.004}); }); });
    then([&] { story.Do([] { GetApp().AddHistoryPoint(kTown, u"Town", u"centre"); }); });
    for (const auto* word : {u"address", u"POI", u"bookmarks", u"last10", u"routelist", u"tracks", u"trinhis",
                             u"s_buttons", u"f_roadcomp", u"open", u"rs_refresh"}) {
      then([&] { story.Command(word); });
    }
    then([&] { OpenMenu(story, u"QuickMenu"); });
    then([&] { story.Wait(3000); });
  }

  void PutMark(const std::u16string& mark) {
    story.Do([&] { PutEverywhere(mark); });
  }

  // Starts the program, which must know the old mark, and in each file one of these.
  void ExpectNothingLost(const std::vector<std::u16string>& marks) {
    ASSERT_TRUE(story.Start());
    story.Do([&] {
      for (const auto& file : UsersFiles()) {
        EXPECT_TRUE(file.has(kOldMark)) << file.name;
        EXPECT_TRUE(std::ranges::any_of(marks, file.has)) << file.name << " lacks " << WcsToMb(marks[0]);
      }
    });
    story.Stop();
  }

  Files Snapshot() const {
    Files files;
    for (const auto& entry : fs::recursive_directory_iterator(device.Path(""))) {
      const std::string name = entry.path().lexically_relative(device.Path("")).string();
      // One word stands for all of the voices, and the splash screen that is shown for all of its sizes.
      const bool isOtherWord = name.starts_with("Voice") && name.find("finish.en") == name.npos;
      const bool isOtherSplash = name.starts_with("splash") && name.find("480x272") == name.npos;
      if (entry.is_regular_file() && !isOtherWord && !isOtherSplash && !name.starts_with("Log")) {
        files[name] = device.Read(name);
      }
    }
    return files;
  }

  Story story{{.screen = {480, 272}, .started = false, .slowMs = 200}};
  DemoDevice& device = story.Device();
};

}  // namespace

// DAMAGE_SEED chooses where the files are cut and which bits change.
TEST_F(UsedDevice, NoFileThatIsMissingCutOrChangedCrashesTheProgram) {
  const Files sound = Snapshot();
  for (const auto& file : UsersFiles()) ASSERT_TRUE(sound.contains(file.name)) << file.name;
  std::mt19937 random(FromEnvironment("DAMAGE_SEED", 1));
  for (const auto& [name, bytes] : sound) {
    std::string changed = bytes;
    for (size_t i = 0; !bytes.empty() && i < 4 + bytes.size() / 2000; ++i)
      changed[random() % bytes.size()] ^= 1 << random() % 8;
    const std::string cut = bytes.substr(0, random() % std::max<size_t>(bytes.size(), 1));
    std::fprintf(stderr, "%s ", name.c_str());
    for (const std::optional<std::string>& damaged : {std::optional<std::string>(), {cut}, {changed}}) {
      damaged ? device.Write(name, *damaged) : (void)fs::remove(device.Path(name));
      fs::remove(device.Path("Log/TrTrace.txt"));
      const bool started = story.Start();
      Use();
      story.Stop();
      EXPECT_TRUE(started || !device.Read("Log/TrTrace.txt").empty()) << name << " ends the start without a word";
      if (IsCache(name)) {
        EXPECT_TRUE(started && device.Read(name) != damaged.value_or("")) << name << " isn't rebuilt";
      }
      for (const auto& [other, content] : sound) {
        if (device.Read(other) != content) device.Write(other, content);
      }
    }
  }
  std::printf("\n%zu files\n", sound.size());
}

TEST_F(UsedDevice, AFullDiskLosesNothing) {
  const Files before = Snapshot();
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit full = {10, usual.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  const bool started = story.Start();
  PutMark(NewMark(1));
  Use();
  story.Stop();
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, handler);
  EXPECT_TRUE(started);
  for (const auto& file : UsersFiles()) EXPECT_EQ(device.Read(file.name), before.at(file.name)) << file.name;
  ExpectNothingLost({kOldMark});
}

// The child tells the number of each mark that it has put into all files. That one or the next must be there.
TEST_F(UsedDevice, AKillInTheMiddleOfSavingLosesNothing) {
  constexpr int kRounds = 60, kMarksPerRound = 1000, kLatestKillMicros = 100'000;
  std::mt19937 random(1);
  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    int told[2];
    ASSERT_EQ(pipe(told), 0);
    const pid_t child = fork();
    if (child == 0) {
      story.Start();
      for (int number = round * kMarksPerRound;; ++number) {
        PutMark(NewMark(number));
        if (write(told[1], &number, sizeof number) != sizeof number) _exit(1);
      }
    }
    close(told[1]);
    int last = -1;
    EXPECT_GT(read(told[0], &last, sizeof last), 0);
    usleep(random() % kLatestKillMicros);
    kill(child, SIGKILL);
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);
    while (read(told[0], &last, sizeof last) > 0) continue;
    close(told[0]);
    ExpectNothingLost({NewMark(last), NewMark(last + 1)});
  }
}
