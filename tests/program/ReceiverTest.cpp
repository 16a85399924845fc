#include <gtest/gtest.h>

#include <fstream>

#include "LibMain/host/GpsPort.h"
#include "TrUtils/TimeUtils.h"
#include "app/DayNightTask.h"
#include "core/TrApp.h"
#include "gpsrx/TrackLog.h"
#include "support/FakeApp.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestPackage.h"

namespace {

std::string LastGpsCommand(Story& story) {
  const auto& commands = story.HostCommands();
  const auto last =
      std::find_if(commands.rbegin(), commands.rend(), [](auto& text) { return text.starts_with("GPS"); });
  return last != commands.rend() ? last->substr(0, last->find(" timeSync")) : "";
}

}  // namespace

TEST(ReceiverStory, TheSearchTriesPortAfterPortAndKeepsTheOneThatAnswers) {
  Story story;
  story.Command(u"gps_cmd");
  EXPECT_EQ(LastGpsCommand(story), "GPSOn COM1 baud4800");
  OpenMenu(story);
  story.Wait(10200);
  EXPECT_EQ(LastGpsCommand(story), "GPSOn COM2 baud4800");
  story.Restart();  // an unfinished search leaves no port behind
  EXPECT_EQ(GetApp().GetComPort(), 0);

  story.Command(u"gps_cmd");
  ASSERT_TRUE(story.WaitUntil([&] { return LastGpsCommand(story) == "GPSOn COM2 baud9600"; }, 120'000));
  story.Do([] { PostGpsFix({.status = kGpsNoFix}); });
  story.Wait(11000);
  EXPECT_TRUE(GetApp().IsGpsReceiving() && !GetApp().IsGpsScanning());
  story.Restart();
  story.Command(u"gps_cmd");
  EXPECT_EQ(LastGpsCommand(story), "GPSOn COM2 baud9600");
  story.Command(u"gps_cmd");
  EXPECT_EQ(LastGpsCommand(story), "GPSOff");
  story.Command(u"gps_cmd");
  EXPECT_EQ(LastGpsCommand(story), "GPSOn COM2 baud9600");
}

TEST(ReceiverStory, WhatTheUserSetsCountsForTheReceiverThatIsOn) {
  Story story;
  story.Command(u"gps_cmd");
  story.HostCommands().clear();
  const auto choose = [&story](std::initializer_list<std::u16string_view> rows) {
    OpenMenu(story, u"settings_gps");
    for (const std::u16string_view row : rows) Choose(story, row);
    CloseScreens(story);
    story.Wait(1000);
    std::string commands;
    for (const std::string& command : std::exchange(story.HostCommands(), {})) {
      if (command.starts_with("GPS")) commands += command.substr(0, command.find(" timeSyncMin")) + "\n";
    }
    return commands;
  };
  EXPECT_EQ(choose({u"@subset_COM_port", u"COM3", u"StdButtonBack", u"@subset_COM_speed", u"9600"}),
            "GPSOff\nGPSOn COM3 baud9600 timeSync0\n");
  EXPECT_EQ(choose({u"@subset_COM_speed", u"38400"}), "GPSOff\nGPSOn COM3 baud38400 timeSync0\n");
  EXPECT_EQ(choose({u"@subset_sync_gps"}), "GPSOn COM3 baud38400 timeSync1\n") << "the clock needs no new port";
  EXPECT_EQ(choose({u"@subset_COM_port", u"@com_none"}), "GPSOff\nGPSOn COM1 baud4800 timeSync1\n");
  EXPECT_TRUE(GetApp().IsGpsScanning());
}

TEST(ReceiverStory, FixesAreRecordedWhileTheUserWantsATrack) {
  Story story;
  Fix(story, {46.5, -14});
  story.Do([] { GetApp().SetTrackOn(true); });
  for (const double lat : {46.5001, 46.5002}) {
    story.Wait(1000);
    Fix(story, {lat, -14}, 40);
  }
  story.Restart();
  TrackLog& track = *GetApp().GetTrackLog();
  ASSERT_TRUE(GetApp().IsTrackOn() && track.LoadCurrentTrack());
  EXPECT_EQ(track.GetCurrentTrack().points, (std::vector<TrackPoint>{{46.5001, -14, 41}, {46.5002, -14, 41}}));
}

TEST(ReceiverStory, AVoicePackageIsInstalledAtTheStartAndSpeaksOnceChosenUntilMuted) {
  Story story({.started = false});
  WriteVoicePackage(story.Device().Path("anna.pkg"), u"anna\\", 1, {"tick.en.wav"});
  ASSERT_TRUE(story.Start());
  EXPECT_EQ(GetApp().GetVoicePack(), u"default");
  story.Do([] {
    GetApp().SetVoicePack(u"Anna Maria");
    GetApp().PlaySound(u"tick");
  });
  EXPECT_EQ(story.HostCommands().back(), "\\Navi\\Voice\\anna\\tick.en.wav");
  story.Do([] {
    GetApp().SetLanguage('r' << 8 | 'u');
    GetApp().PlaySound(u"tick");
  });
  EXPECT_EQ(story.HostCommands().back(), "\\Navi\\Voice\\ru\\default\\tick.ru.wav");
  story.Post(SystemMessageId::kMute, 1);
  story.Do([] { GetApp().PlaySound(u"tick"); });
  EXPECT_EQ(Spoken(story).size(), 2);
}

TEST(DayNightTest, ThePaletteFollowsTheSunAtTheCar) {
  struct App : FakeApp {
    CarPosition GetCarPosition() const override { return {car}; }
    bool IsNightPalette() const override { return switches % 2; }
    void SetNightPalette(bool) override { ++switches; }
    GeoPoint car;
    int switches = 0;
  } app;
  platform::TestClock clock(1, UtcToUnix({2024, 3, 20, 0}) * 1'000'000);
  TaskScheduler scheduler;
  const DayNightTask task(app, scheduler);
  const auto switchesAfter = [&](int hours) {
    for (int minute = 0; minute < hours * 60; ++minute, clock.Advance(60'000)) scheduler.Tick(platform::TickCount());
    return app.switches;
  };
  EXPECT_EQ(switchesAfter(1), 0);
  app.car = {50, 0};
  EXPECT_EQ(switchesAfter(5), 1);
  EXPECT_EQ(switchesAfter(1), 2);
  app.SetAutoDayNight(false);
  EXPECT_EQ(switchesAfter(14), 2);
}

// The story begins by day, and its clock is moved while the program doesn't run.
TEST(DayNightTest, AStartWithoutAFixHasTheColoursOfTheHour) {
  Story story;
  const ScreenPicture day = story.Picture();
  for (const bool isNight : {true, false}) {
    story.Stop();
    platform::SetUtcMicros(platform::UtcMicros() + int64_t{12} * 3600 * 1'000'000);
    ASSERT_TRUE(story.Start());
    EXPECT_EQ(GetApp().IsNightPalette(), isNight);
    EXPECT_EQ(story.Picture().SharedWith(day) < 0.3, isNight);
  }
}

TEST(GpsPortTest, AMissingPortGetsASecondTryWithoutHoldingUpTheWindow) {
  TempDevice device;
  CoreScope core;
  platform::TestClock clock(1, 0);
  std::ofstream(device.Root() + "/device.ini") << "COM1=\\drive\n";
  std::atomic<int> failures = 0;
  SetFixSink([&](const GpsFix& fix) { failures += fix.status == kGpsOpenFailed; });
  GpsPort port;
  const auto pass = [&](uint32_t ms) {
    clock.Advance(ms);
    port.RetryWhenDue();
    return failures.load();
  };

  port.SwitchOn("GPSOn COM1 baud4800");
  EXPECT_EQ(platform::TickCount(), 1u);
  EXPECT_EQ(pass(999), 0);
  EXPECT_EQ(pass(1), 1);
  EXPECT_EQ(pass(5000), 1);

  port.SwitchOn("GPSOn COM1 baud4800");
  port.SwitchOff();
  EXPECT_EQ(pass(1000), 1) << "a port that was switched off isn't tried again";

  port.SwitchOn("GPSOn COM1 baud4800");
  std::ofstream(device.Root() + "/drive");
  EXPECT_EQ(pass(1000), 1);
  EXPECT_TRUE(port.IsActive());
  port.SwitchOff();
  SetFixSink({});
}

TEST(GpsPortTest, RestsWhileTheWindowIsAwayOnlyIfAskedTo) {
  TempDevice device;
  CoreScope core;
  std::ofstream(device.Root() + "/drive");
  std::ofstream(device.Root() + "/device.ini") << "COM1=\\drive\n";
  GpsPort port;
  for (const bool pauses : {false, true}) {
    port.SwitchOn("GPSOn COM1 baud4800 timeSync0 timeSyncMin1000 pause" + std::to_string(pauses));
    port.Pause();
    EXPECT_EQ(port.IsActive(), !pauses);
    port.Resume();
    EXPECT_TRUE(port.IsActive());
    port.SwitchOff();
    port.Resume();
    EXPECT_FALSE(port.IsActive());
  }
}

TEST(ReceiverStory, TheMainButtonSwitchesTheReceiverOn) {
  Story story;
  story.HostCommands().clear();
  story.Command(u"navPanel_mf_invoke");
  EXPECT_TRUE(GetApp().IsGpsOn());
  EXPECT_TRUE(
      std::ranges::any_of(story.HostCommands(), [](const std::string& text) { return text.starts_with("GPSOn"); }));
}
