#include "TrUtils/files/IniStore.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"

namespace {

constexpr const char16_t* kFile = u"settings.ini";

void Put(std::u16string_view name, std::u16string_view text) {
  ASSERT_TRUE(WriteWholeFile(ProgramPath(name), text.data(), text.size() * 2));
}

std::u16string OnDisk(std::u16string_view name = kFile) {
  std::vector<uint8_t> bytes;
  ReadWholeFile(ProgramPath(name), bytes);
  return {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2};
}

std::u16string Zeros() { return std::u16string(2, u'\0'); }

}  // namespace

TEST(IniStoreTest, ReadsLines) {
  TempDevice device;
  const struct {
    std::u16string text;
    bool good;
    std::u16string a;
  } cases[] = {
      {u"\uFEFFa = b \r\n", true, u"b"},
      {u"[section]\r\n! note\r\n\r\n \t \r\n  a=b=c\r\n  ", true, u"b=c"},
      {u"a=1\r\nA=2\r\na=3\r\n", true, u"3"},
      {u"a=\r\n", true, u""},
      {u"x=1\na=2\n", true, u"2"},
      {u"a=two\nlines\r\n", true, u"two\nlines"},
      {u"a=b" + Zeros() + u"no line", true, u"b"},
      {u"a=b\r\nfoo\r\nk=v\r\n", false, u"-"},
      {u"a=b\r\n=x\r\n", false, u"-"},
      {u"", false, u"-"},
  };
  for (const auto& test : cases) {
    Put(kFile, test.text);
    IniStore store;
    EXPECT_EQ(store.Open(kFile), test.good);
    EXPECT_EQ(store.GetString(u"a", u"-"), test.a);
  }
}

TEST(IniStoreTest, SavesSortedLinesForItsOwnerOnly) {
  TempDevice device;
  IniStore store;
  EXPECT_FALSE(store.Open(kFile));
  EXPECT_TRUE(store.Save());  // nothing to do
  EXPECT_EQ(OnDisk(), u"");
  store.SetInt(u"b", 2);
  store.SetBool(u"a", true);
  store.SetString(u"text", std::u16string_view(u"x\r\ny\0z", 6));
  EXPECT_TRUE(store.Save());
  EXPECT_EQ(OnDisk(), u"a=1\r\nb=2\r\ntext=x \ny z\r\n" + Zeros());
  EXPECT_EQ(std::filesystem::status(device.Root() + "/Navi/settings.ini").permissions(), std::filesystem::perms(0600));

  IniStore again;
  EXPECT_TRUE(again.Open(kFile));
  EXPECT_EQ(again.GetString(u"text", {}), u"x \ny z");
  EXPECT_TRUE(again.GetBool(u"a", false));
  EXPECT_TRUE(again.GetBool(u"none", true));
}

TEST(IniStoreTest, NumbersKeepTheirValue) {
  IniStore store;
  const double date = 46000.123456;  // days: more than 32 bits of millionths
  store.SetMicroDeg(u"date", date);
  EXPECT_EQ(store.GetString(u"date", {}), u"46000123456");
  EXPECT_EQ(store.GetMicroDeg(u"date", 0), date);
  store.SetMicroDeg(u"small", -0.0000015);
  EXPECT_EQ(store.GetInt(u"small", 0), -1);
  store.SetPoint(u"P", {-33.5, 151.25});
  EXPECT_EQ(store.GetString(u"P_lat", {}) + store.GetString(u"P_lon", {}), u"-33500000151250000");

  for (int64_t value = -3000; value < 3000; ++value) {  // no creeping toward zero
    store.SetInt(u"x", value * 60013);
    const double read = store.GetMicroDeg(u"x", 0);
    store.SetMicroDeg(u"x", read);
    ASSERT_EQ(store.GetInt(u"x", 0), value * 60013);
  }

  store.SetPoint(u"P", {});  // unset
  EXPECT_EQ(store.GetString(u"P_lat", u"none"), u"none");
  EXPECT_FALSE(store.GetPoint(u"P", {}).IsSet());
  EXPECT_EQ(store.GetPoint(u"P", {55.75580099, 37.6173}), (GeoPoint{55.7558, 37.6173}));

  const std::pair<const char16_t*, int64_t> texts[] = {
      {u"0x10", 16}, {u"010", 8}, {u" -5 km", -5}, {u"word", 0}, {u"4294967295", 4294967295}, {u"", 0}};
  for (const auto& [text, value] : texts) {
    store.SetString(u"n", text);
    EXPECT_EQ(store.GetInt(u"n", 7), value);
  }
}

TEST(IniStoreTest, DefaultsBecomeTheFirstSettings) {
  TempDevice device;
  Put(u"default.ini", u"a=1\r\n");
  IniStore store;
  EXPECT_FALSE(store.Open(kFile));
  EXPECT_TRUE(store.Open(u"default.ini"));
  EXPECT_FALSE(store.Open(kFile));
  store.SetInt(u"b", 2);
  EXPECT_TRUE(store.Save());
  EXPECT_TRUE(store.Open(kFile));
  EXPECT_EQ(OnDisk(), u"a=1\r\nb=2\r\n" + Zeros());
  EXPECT_EQ(OnDisk(u"default.ini"), u"a=1\r\n");
}

TEST(IniStoreTest, ADamagedFileIsKeptBeforeTheFirstSave) {
  TempDevice device;
  const std::u16string damaged = u"password=secret\r\nhalf a line";
  Put(kFile, damaged);
  IniStore store;
  EXPECT_FALSE(store.Open(kFile));
  EXPECT_EQ(OnDisk(), damaged);
  for (int value : {1, 2}) {
    store.SetInt(u"a", value);
    EXPECT_TRUE(store.Save());
  }
  EXPECT_EQ(OnDisk(), u"a=2\r\n" + Zeros());
  EXPECT_EQ(OnDisk(u"settings.ini.bad1"), damaged);
  EXPECT_EQ(OnDisk(u"settings.ini.bad2"), u"");
  EXPECT_EQ(std::filesystem::status(device.Root() + "/Navi/settings.ini.bad1").permissions(),
            std::filesystem::perms(0600));
  std::vector<uint8_t> log;
  ASSERT_TRUE(ReadWholeFile(LogPath(u"errors.txt"), log));
  const std::string text(log.begin(), log.end());
  EXPECT_NE(text.find("settings.ini"), text.npos);
  EXPECT_EQ(text.find("secret"), text.npos);
}

TEST(IniStoreTest, AFullDiskLosesNothing) {
  TempDevice device;
  const std::u16string damaged = u"half a line";
  for (const std::u16string& before : {std::u16string(u"a=1\r\n"), damaged}) {
    Put(kFile, before);
    const pid_t child = fork();
    if (child == 0) {
      std::signal(SIGXFSZ, SIG_IGN);
      const rlimit full = {100, RLIM_INFINITY};
      setrlimit(RLIMIT_FSIZE, &full);
      IniStore store;
      store.Open(kFile);
      store.SetString(u"long", std::u16string(500, u'x'));
      if (store.Save() || OnDisk() != before) _exit(1);
      const rlimit room = {RLIM_INFINITY, RLIM_INFINITY};
      setrlimit(RLIMIT_FSIZE, &room);
      _exit(store.Save() && OnDisk().find(u"long=") != before.npos ? 0 : 2);  // still marked as changed
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(OnDisk(u"settings.ini.bad1"), damaged);
}

TEST(IniStoreTest, AKillLeavesAWholeFile) {
  TempDevice device;
  Put(kFile, u"a=0\r\nz=0\r\n");
  for (int round = 0; round < 20; ++round) {
    const pid_t child = fork();
    if (child == 0) {
      IniStore store;
      store.Open(kFile);
      for (int64_t i = store.GetInt(u"a", 0);; ++i) {
        store.SetInt(u"a", i);
        store.SetString(u"m", std::u16string(5000, u'x'));
        store.SetInt(u"z", i);
        if (!store.Save()) _exit(1);
      }
    }
    ASSERT_GT(child, 0);
    usleep(1000 + round * 700);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    IniStore store;
    ASSERT_TRUE(store.Open(kFile));
    ASSERT_EQ(store.GetInt(u"a", -1), store.GetInt(u"z", -2));
  }
}
