#include <fcntl.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <fstream>
#include <set>

#include "TrUtils/text/Format.h"
#include "app/Program.h"
#include "core/CoreUtils.h"

namespace {

std::string Narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

// What an item says, without its choices' names.
std::u16string Value(const SettingsNode& item) {
  switch (item.kind) {
    case SettingsKind::kBoolean:
      return item.IsChecked() ? u"on" : u"off";
    case SettingsKind::kRadioGroup:
      return FormatWide(u"choice %d", item.GetSelectedIndex());
    case SettingsKind::kCheckList:
      return FormatWide(u"bits %X", item.GetCheckedMask());
    case SettingsKind::kInteger:
      return FormatWide(u"%d", item.Int());
    case SettingsKind::kDouble:
      return FormatWide(u"%lf", item.Double());
    default:
      return item.Text();
  }
}

void Change(SettingsNode& item) {
  switch (item.kind) {
    case SettingsKind::kBoolean:
      item.value = !item.IsChecked();
      break;
    case SettingsKind::kRadioGroup:
      item.SetSelection((item.GetSelectedIndex() + 1) % static_cast<int32_t>(item.children.Count()));
      break;
    case SettingsKind::kCheckList:
      item.SetCheckedMask(item.GetCheckedMask() ^ 1);
      break;
    case SettingsKind::kInteger:
      item.value = item.Int() + 7;
      break;
    case SettingsKind::kDouble:
      item.value = item.Double() + 1.5;
      break;
    default:
      item.value = u"Жук = 1" + item.Text();
  }
}

// What nobody can change here: the version, and groups whose choices come with the skin or a service.
bool CanChange(const SettingsNode& item) {
  const bool isGroup = item.kind == SettingsKind::kRadioGroup || item.kind == SettingsKind::kCheckList;
  return item.save && item.key != u"subset_program_ver" && !(isGroup && item.children.Count() < 2);
}

struct Settings : testing::Test {
  SettingsDevice device;
};

}  // namespace

TEST_F(Settings, EveryOneChangesAndComesBack) {
  SettingsList all;
  Program().app.BuildSettingsTree(all, false);
  EXPECT_GE(all.Count(), 110u);
  EXPECT_EQ(all.At(0).key, u"programver");
  EXPECT_EQ(all.At(109).key, u"memory_indicator");  // The order stays, so new settings come behind it.
  std::set<std::u16string> keys;
  for (const SettingsNode& item : all) EXPECT_TRUE(keys.insert(item.key).second) << Narrow(item.key);

  device.Write(u"settings.ini", u"programver=7.3.0\r\n");
  int changed = 0;
  for (const SettingsNode& item : all) {
    if (!CanChange(item)) continue;
    ++changed;
    std::u16string wanted;
    {
      Program program;
      program.app.LoadSettingsAtStart();
      SettingsNode other = program.Look(item.key);
      Change(other);
      wanted = Value(other);
      if (item.key == u"programver") other.value = wanted = u"7.3.9";
      program.Apply(other);
      EXPECT_EQ(Value(program.Look(item.key)), wanted) << Narrow(item.key);
      EXPECT_TRUE(program.app.SaveSettings(false));
    }
    Program next;
    next.app.LoadSettingsAtStart();
    EXPECT_EQ(Value(next.Look(item.key)), wanted) << Narrow(item.key);
  }
  EXPECT_GT(changed, 90);
}

TEST_F(Settings, AResetGivesTheDefaults) {
  Program program;
  program.app.LoadSettingsAtStart();
  SettingsList defaults;
  program.app.BuildSettingsTree(defaults, true);
  SettingsList list = defaults;
  for (SettingsNode& item : list) {
    if (CanChange(item)) Change(item);
  }
  program.app.ApplySettingsItem(list, true);
  EXPECT_TRUE(program.app.RestoreDefaults(false));
  for (const SettingsNode& item : defaults) {
    const Setting* setting = FindSetting(item.key);
    if (!setting || !CanChange(item) || setting->byDefault == Setting::kKept) continue;
    EXPECT_EQ(Value(program.Look(item.key)), Value(item)) << Narrow(item.key);
  }
  // What is the user's own stays.
  EXPECT_EQ(program.app.GetLogin(), u"Жук = 1");
  EXPECT_EQ(program.app.GetMapsFolder(), u"Жук = 1" + MapsDirNoCreate());
  EXPECT_FALSE(program.app.RestoreDefaults(true));  // nobody said yes

  // A device's own defaults go before.
  device.Write(u"default.ini", u"subset_volume=1\r\nsubset_warn_approach=2\r\n");
  program.Choose(u"subset_COM_port", 7);
  EXPECT_TRUE(program.app.RestoreDefaults(false));
  EXPECT_EQ(program.app.GetVolume(), 20);
  EXPECT_EQ(program.app.GetComPort(), 0);
  EXPECT_EQ(program.Look(u"subset_warn_approach").GetSelectedIndex(), 2);
}

TEST_F(Settings, TheMakersPaletteHoldsBeyondTheFirstStart) {
  device.Write(u"default.ini", u"palette=2\r\n");
  for (int start = 1; start <= 2; ++start) {
    Program program;
    program.app.LoadSettingsAtStart();
    EXPECT_TRUE(program.app.IsNightPalette() && !program.app.IsAutoDayNight()) << start;
    EXPECT_TRUE(program.app.SaveSettings(true));
  }
}

TEST_F(Settings, AFirstStartNeedsNoFile) {
  Program program;
  EXPECT_TRUE(program.app.SaveSettings(true));  // not loaded yet
  EXPECT_EQ(device.Read(u"settings.ini"), u"");
  program.app.LoadSettingsAtStart();
  EXPECT_EQ(program.app.GetVolume(), 80);
  EXPECT_TRUE(program.app.IsAutoDayNight());
  EXPECT_TRUE(program.app.SaveSettings(false));
  EXPECT_EQ(device.Saved(u"programver"), kProgramVersion);
  EXPECT_EQ(device.Saved(u"subset_volume"), u"4");
  EXPECT_EQ(device.Saved(u"subset_warn_approach"), u"6");
  EXPECT_EQ(device.Saved(u"COO_point_lat"), u"-");
  EXPECT_EQ(device.Saved(u"persp_mode_3D_objects"), u"4");  // the scene's own default
  EXPECT_EQ(device.Saved(u"subset_screensize"), u"-");      // measured, so the next start measures again
  EXPECT_EQ(std::filesystem::status(device.Root() + "/Navi/settings.ini").permissions(), std::filesystem::perms(0600));
}

TEST_F(Settings, ThoseOfOlderVersionsAreReset) {
  const struct {
    std::u16string_view version;
    bool isOld;
  } cases[] = {{u"7.3.0", false}, {u"7.3.", false}, {u"7.4", false}, {u"8", false},
               {u"7.3", true},    {u"7.2.9", true}, {u"7.10", true}, {u"", true}};
  for (const auto& test : cases) {
    device.Write(u"settings.ini", u"subset_volume=2\r\nprogramver=" + std::u16string(test.version) + u"\r\n");
    Program program;
    program.app.LoadSettingsAtStart();
    EXPECT_EQ(program.app.GetVolume(), test.isOld ? 80 : 40) << Narrow(test.version);
  }
}

TEST_F(Settings, WhatHasNoKeeperYetStaysInTheFile) {
  device.Write(u"settings.ini",
               u"programver=7.3.0\r\nsubset_warn_approach=3\r\nsubset_voicepack=2\r\nsubset_quality=4\r\nfuture=5\r\n");
  Program program(false);
  program.app.LoadSettingsAtStart();
  EXPECT_TRUE(program.app.SaveSettings(true));
  EXPECT_EQ(device.Saved(u"subset_warn_approach"), u"3");
  EXPECT_EQ(device.Saved(u"subset_voicepack"), u"2");
  EXPECT_EQ(device.Saved(u"subset_quality"), u"4");
  EXPECT_EQ(device.Saved(u"future"), u"5");

  // A keeper that comes late gets what is waiting for it; one that goes early takes nothing along.
  program.ShowMap();
  EXPECT_EQ(program.Look(u"subset_quality").GetSelectedIndex(), 4);
  EXPECT_EQ(program.View().Params().textSizeMode, SizeMode::kLargest);
  GetCoreContext().view = nullptr;
  EXPECT_TRUE(program.app.SaveSettings(true));
  EXPECT_EQ(device.Saved(u"subset_quality"), u"4");
}

TEST_F(Settings, ChoicesMeanTheirValues) {
  Program program;
  TrApplication& app = program.app;
  const struct {
    std::u16string_view key;
    int32_t choice;
    std::u16string_view text;
    std::function<double()> get;
    double value;
  } cases[] = {
      {u"subset_volume", 3, u"volume_medium", [&] { return app.GetVolume(); }, 60},
      {u"subset_COM_port", 3, u"COM3", [&] { return app.GetComPort(); }, 3},
      {u"subset_COM_speed", 2, u"4800", [&] { return app.GetComSpeed(); }, 3},
      {u"subset_COM_speed", 5, u"19200", [&] { return app.GetComSpeed(); }, 9},
      {u"subset_COM_speed", 6, u"38400", [&] { return app.GetComSpeed(); }, 6},
      {u"subset_sync_gps_gmt", 0, u"sync_gps_system", [&] { return app.GetSyncGpsGmt(); }, 1000},
      {u"subset_sync_gps_gmt", 11, u"(GMT-03:30)", [&] { return app.GetSyncGpsGmt(); }, -210},
      {u"subset_sync_gps_gmt", 15, u"GMT", [&] { return app.GetSyncGpsGmt(); }, 0},
      {u"subset_sync_gps_gmt", 24, u"(GMT+05:45)", [&] { return app.GetSyncGpsGmt(); }, 345},
      {u"subset_warn_speed", 0, u"nowarn_speed", [&] { return app.GetWarnSpeed(); }, 0},
      {u"subset_warn_speed", 7, u"on_60_kmh", [&] { return app.GetWarnSpeed(); }, 60},
      {u"largetexts", 0, u"textsize_verylow", [&] { return int(program.View().Params().sizeMode); }, 3},
      {u"largetexts", 3, u"textsize_high", [&] { return int(program.View().Params().sizeMode); }, 2},
      {u"palette", 2, u"PaletteNight", [&] { return program.View().Params().night && !app.IsAutoDayNight(); }, 1},
      {u"palette", 0, u"PaletteAuto", [&] { return program.View().Params().night && app.IsAutoDayNight(); }, 1},
  };
  for (const auto& test : cases) {
    program.Choose(test.key, test.choice);
    const SettingsNode item = program.Look(test.key);
    EXPECT_EQ(item.GetSelectedIndex(), test.choice) << Narrow(test.key);
    EXPECT_EQ(item.children.At(test.choice).key, test.text);
    EXPECT_EQ(test.get(), test.value) << Narrow(test.text);
  }
  // Bits of a word that have no choice stay.
  app.SetStatusBarItems(kBarStatus | kBarQuickMenu);
  SettingsNode bar = program.Look(u"s_view");
  bar.SetCheckedMask(0b00100);
  program.Apply(bar);
  EXPECT_EQ(app.GetStatusBarItems(), kBarStatus | kBarZoom);
  // A size that was measured isn't rounded to the choice that stands for it.
  const double measured = app.GetScreenSize();
  program.Apply(program.Look(u"subset_screensize"));
  EXPECT_EQ(app.GetScreenSize(), measured);
  for (const auto& [choice, inches] : {std::pair{7, 3.5}, {0, 1.2}, {25, 52.0}}) {
    program.Choose(u"subset_screensize", choice);
    EXPECT_DOUBLE_EQ(app.GetScreenSize(), inches);
  }
}

TEST_F(Settings, LeaveSingleClassesAsTheyAre) {
  Program program;
  TrDictionary& signs = *program.app.GetResCatalog()->GetDictionary(u"TrafficSign");
  program.app.SetShowTraffic(true);
  signs.SetGroupFlag(signs.FindCategoryByAcron(u"LIMITS"), TrDictionary::kOnMap, false);
  signs.SetGroupFlag(signs.FindCategoryByAcron(u"LIMITS"), TrDictionary::kWarned, false);
  const uint32_t before = signs.GetChangeCount();
  SettingsList list;
  program.app.BuildSettingsTree(list, false);
  program.app.ApplySettingsItem(list, true);
  EXPECT_EQ(signs.GetChangeCount(), before);
  EXPECT_TRUE(program.app.IsShowTraffic());
  program.app.SetWarnTrafficSigns(WarnBy::kVoice, false);
  EXPECT_FALSE(program.app.IsTrafficSignWarned(WarnBy::kVoice));
}

TEST_F(Settings, ASaveWritesOnceAndAFailedOneIsTriedAgain) {
  Program program;
  program.app.LoadSettingsAtStart();
  program.app.SetCoordSearchState({50.5, 20.25});
  const int watch = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(watch, (device.Root() + "/Navi").c_str(), IN_MOVED_TO), 0);
  const auto countWrites = [&] {
    alignas(inotify_event) char events[8192];
    const ssize_t size = read(watch, events, sizeof events);
    int count = 0;
    for (ssize_t at = 0; at < size;) {
      const auto* event = reinterpret_cast<const inotify_event*>(events + at);
      count += std::string(event->name) == "settings.ini";
      at += static_cast<ssize_t>(sizeof *event + event->len);
    }
    return count;
  };
  EXPECT_TRUE(program.app.SaveSettings(true));
  EXPECT_EQ(countWrites(), 1);
  EXPECT_EQ(device.Saved(u"COO_point_lat"), u"50500000");
  EXPECT_TRUE(program.app.SaveSettings(false));
  EXPECT_EQ(countWrites(), 0);

  const std::string file = device.Root() + "/Navi/settings.ini";
  std::filesystem::remove(file);
  std::filesystem::create_directories(file + "/in the way");
  program.app.SetPassword(u"geheim");
  program.Choose(u"subset_volume", 1);
  EXPECT_FALSE(program.app.SaveSettings(false));
  EXPECT_FALSE(program.app.SaveSettings(false));
  std::filesystem::remove_all(file);
  EXPECT_TRUE(program.app.SaveSettings(false));
  EXPECT_EQ(device.Saved(u"subset_volume"), u"1");
  close(watch);

  // The log tells of it, and nothing but the one file knows the password.
  EXPECT_NE(device.Read(u"Log\\errors.txt"), u"");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(device.Root())) {
    if (!entry.is_regular_file()) continue;
    std::ifstream stream(entry.path(), std::ios::binary);
    const std::string bytes((std::istreambuf_iterator<char>(stream)), {});
    const bool knows = bytes.find("geheim") != bytes.npos || bytes.find(SettingsDevice::Bytes(u"geheim")) != bytes.npos;
    EXPECT_EQ(knows, entry.path() == file) << entry.path();
  }
}

TEST(StartLanguage, IsTheFirstThatTheSkinHas) {
  struct : TrApplication {
    std::vector<SkinLanguage> GetLanguages() const override {
      return {{25966, u"en", u"English"}, {29301, u"ru", u"Русский"}};
    }
  } app;
  const struct {
    const char* codes;
    int language;
    int expected;
  } cases[] = {{"", 29301, 29301}, {"", 0, 29301},       {"de,ru", 25966, 29301}, {"ru,en", 0, 29301},
               {"RU", 0, 0x656E},  {"de", 29301, 29301}, {"de,", 0, 0x656E}};
  for (const auto& test : cases) {
    GetCoreContext().languageCode = test.codes;
    app.SetLanguage(test.language);
    EXPECT_EQ(app.GetSystemLanguageId(), test.expected) << test.codes;
  }
  GetCoreContext().languageCode.clear();
}
