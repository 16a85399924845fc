// What can happen to the files of a device that has been used for a while.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <map>
#include <random>

#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace fs = std::filesystem;

namespace {

using Files = std::map<std::string, std::string>;

struct UsedDevice : testing::Test {
  UsedDevice() {
    const TestServer server;
    server.Put("1.jams", "17 0 60 5\n");
    device.SetSetting("track", "1");
    story.Start();
    town = GetApp().GetCameraState();
    Use();
    story.Do([] { GetApp().GetRoutePoints()->SaveRouteAs(u"Work"); });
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
    then([&] { Drive(story, {town, {town.lat + 0.0002, town.lon}}); });
    then([&] { story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.005, town.lon + 0.004}); }); });
    then([&] { story.Do([&] { GetApp().AddHistoryPoint(town, u"Town", u"centre"); }); });
    for (const auto* word : {u"address", u"POI", u"bookmarks", u"last10", u"routelist", u"tracks", u"rs_refresh"}) {
      then([&] { story.Command(word); });
    }
    then([&] { story.Wait(3000); });
  }

  Files Snapshot() const {
    Files files;
    for (const auto& entry : fs::recursive_directory_iterator(device.Path(""))) {
      const std::string name = entry.path().lexically_relative(device.Path("")).string();
      // One word stands for all of the voices.
      const bool isOtherWord = name.starts_with("Voice") && name.find("finish.en") == name.npos;
      if (entry.is_regular_file() && !isOtherWord && !name.starts_with("Log")) files[name] = device.Read(name);
    }
    return files;
  }

  // These hold what the user has made. Each must be as it was, or a whole newer version of it.
  void ExpectUsersFilesWhole(const Files& before) {
    for (const char* name : {"QM.dat", "HotKeys.dat", "TrMaps/Poi.bkm"})
      EXPECT_EQ(device.Read(name), before.at(name)) << name;
    EXPECT_NE(device.Read("routes.dat").find("Work"), std::string::npos);
    for (const char* name : {"settings.ini", "history.dat", "roadcomp.dat"}) {
      EXPECT_GE(device.Read(name).size(), before.at(name).size() * 9 / 10) << name;
    }
    EXPECT_TRUE(device.Read("settings.ini").ends_with(std::string(4, '\0')));
  }

  Story story{{.screen = {480, 272}, .started = false}};
  DemoDevice& device = story.Device();
  GeoPoint town;
};

}  // namespace

TEST_F(UsedDevice, NoFileThatIsMissingCutOrChangedCrashesTheProgram) {
  const Files sound = Snapshot();
  std::mt19937 random(1);
  for (const auto& [name, bytes] : sound) {
    std::string changed = bytes;
    for (size_t i = 0; !bytes.empty() && i < 4 + bytes.size() / 2000; ++i)
      changed[random() % bytes.size()] ^= 1 << random() % 8;
    for (const std::optional<std::string>& damaged :
         {std::optional<std::string>(), {bytes.substr(0, bytes.size() / 2)}, {changed}}) {
      std::fprintf(stderr, "%s ", name.c_str());
      damaged ? device.Write(name, *damaged) : (void)fs::remove(device.Path(name));
      story.Start();
      Use();
      story.Stop();
      for (const auto& [other, content] : sound) {
        if (device.Read(other) != content) device.Write(other, content);
      }
    }
  }
}

TEST_F(UsedDevice, AFullDiskLosesNothing) {
  const Files before = Snapshot();
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit full = {10, usual.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  story.Start();
  Use();
  story.Stop();
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, handler);
  ExpectUsersFilesWhole(before);
}

TEST_F(UsedDevice, AKillInTheMiddleOfSavingLosesNothing) {
  const Files before = Snapshot();
  for (int round = 0; round < 40; ++round) {
    int started[2];
    ASSERT_EQ(pipe(started), 0);
    const pid_t child = fork();
    if (child == 0) {
      story.Start();
      close(started[1]);
      for (;;) story.Post(SystemMessageId::kSaveSettings);
    }
    close(started[1]);
    char nothing;
    EXPECT_EQ(read(started[0], &nothing, 1), 0);
    close(started[0]);
    usleep(1000 + 700 * round);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    ExpectUsersFilesWhole(before);
  }
}
