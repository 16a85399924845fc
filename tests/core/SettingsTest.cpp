#include "core/Settings.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"

namespace {

using Texts = std::vector<std::pair<std::u16string, std::u16string>>;

void AddChoices(SettingsList& choices, int count) {
  for (int i = 0; i < count; ++i) choices.AddOption(std::u16string(1, static_cast<char16_t>(u'A' + i)), false);
}

// One item of each kind that is stored, and some that aren't.
SettingsList MakeSettings() {
  SettingsList list;
  list.AddBool(u"track", false, true);
  list.AddBool(u"gps", false, false);
  list.AddString(u"name", u"", true);
  list.AddText(u"note", u"", true);
  list.AddInt(u"page", 0, true);
  list.AddDouble(u"time", 0, true);
  AddChoices(list.AddGroup(u"events", true), 34);
  AddChoices(list.AddList(u"volume", true), 6);
  list.AddString(kPasswordKey, u"", true);
  list.AddAction(u"help", u"help", true);
  list.AddAdvCheckList(u"layers", 2, true);
  list.AddInt(u"last", 0, true);
  return list;
}

SettingsList MakeChanged() {
  SettingsList list = MakeSettings();
  for (const char16_t* key : {u"track", u"gps"}) list.FindByKey(key)->value = true;
  list.FindByKey(u"name")->value = u"Анна = 1";
  list.FindByKey(u"note")->value = u"two\nlines";
  list.FindByKey(u"page")->value = -7;
  list.FindByKey(u"time")->value = 5012.25;
  list.FindByKey(u"events")->SetCheckedMask(0x80000005);
  list.FindByKey(u"volume")->SetSelection(3);
  list.FindByKey(kPasswordKey)->value = u"secret";
  list.FindByKey(u"last")->value = 9;
  return list;
}

// The keys of the changed items, in order.
std::u16string Changed(const SettingsList& list) {
  std::u16string keys;
  for (const SettingsNode& item : list) {
    if (item.changed) keys += item.key + u" ";
  }
  return keys;
}

Texts ReadPairs(MemoryByteStream& stream) {
  Texts pairs;
  stream.Seek(0);
  while (stream.Left() > 0 && stream.Good()) {
    auto& [key, text] = pairs.emplace_back();
    stream.ReadText(key);
    stream.ReadText(text);
  }
  EXPECT_TRUE(stream.Good());
  return pairs;
}

std::u16string OnDisk() {
  std::vector<uint8_t> bytes;
  ReadWholeFile(ProgramPath(u"settings.ini"), bytes);
  return {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2};
}

// The store is the program's only one: each test empties it first.
class SettingsFiles : public testing::Test {
protected:
  SettingsFiles() {
    const std::u16string_view nothing = u"!\n";
    EXPECT_TRUE(WriteWholeFile(ProgramPath(u"empty.ini"), nothing.data(), nothing.size() * 2));
    IniOpen(u"empty.ini");
    IniStore::Instance().Load();
  }

  TempDevice device_;
};

}  // namespace

TEST(Settings, PositionsPastTheEndTakeTheLastItem) {
  TempDevice device;  // for the log
  SettingsList list;
  EXPECT_EQ(list.At(0).kind, SettingsKind::kNone);
  list.At(5).value = true;  // written to nothing
  EXPECT_EQ(list.At(0).value.index(), 0u);
  EXPECT_TRUE(list.IsEmpty());

  for (const char16_t* key : {u"b", u"c"}) list.AddInt(key, 1, true);
  EXPECT_EQ(list.At(2).key, u"c");
  EXPECT_EQ(list.At(static_cast<size_t>(-1)).key, u"c");
  list.Insert(0, {}).key = u"a";
  list.Insert(9, {}).key = u"d";
  std::u16string keys;
  for (const SettingsNode& item : list) keys += item.key;
  EXPECT_EQ(keys, u"abcd");
}

TEST(Settings, GroupsHoldTheirValueInTheirChoices) {
  SettingsNode group;
  EXPECT_EQ(group.GetSelectedIndex(), -1);
  EXPECT_EQ(group.GetSelectedText(), nullptr);
  AddChoices(group.children, 34);
  group.SetCheckedMask(0xFFFFFFFF);
  EXPECT_EQ(group.GetCheckedMask(), 0xFFFFFFFF);
  EXPECT_TRUE(group.children.At(31).IsChecked());
  EXPECT_FALSE(group.children.At(32).IsChecked());
  group.SetCheckedMask(6);
  EXPECT_EQ(group.GetSelectedIndex(), 1);
  EXPECT_EQ(*group.GetSelectedText(), u"B");
  for (const int32_t index : {33, 2, 34, -1, INT32_MIN}) {
    group.SetSelection(index);
    EXPECT_EQ(group.GetSelectedIndex(), index == 34 || index < 0 ? -1 : index);
  }

  group.SetSelection(2);
  SettingsNode copy = group;
  copy.SetSelection(0);
  EXPECT_EQ(group.GetSelectedIndex(), 2);
  SettingsList list;
  list.Append(group);
  EXPECT_EQ(list.FindByKey(u"A"), nullptr);  // a choice isn't an item of the list
}

TEST_F(SettingsFiles, SavedItemsComeBackFromTheFile) {
  ASSERT_TRUE(MakeChanged().WriteIni());  // there is no file yet
  EXPECT_EQ(OnDisk(),
            u"events=-2147483643\r\nlast=9\r\nname=Анна = 1\r\nnote=two\nlines\r\npage=-7\r\n"
            u"subset_password=secret\r\ntime=5012250000\r\ntrack=1\r\nvolume=3\r\n" +
                std::u16string(2, u'\0'));
  EXPECT_EQ(std::filesystem::status(device_.Root() + "/Navi/settings.ini").permissions(), std::filesystem::perms(0600));

  IniOpen(u"empty.ini");  // so that the file is read
  SettingsList list = MakeSettings();
  ASSERT_TRUE(list.ReadIni(u"settings.ini"));
  EXPECT_EQ(Changed(list), u"track name note page time events volume subset_password last ");
  EXPECT_FALSE(list.FindByKey(u"gps")->IsChecked());
  EXPECT_EQ(list.FindByKey(u"name")->Text(), u"Анна = 1");
  EXPECT_EQ(list.FindByKey(u"time")->Double(), 5012.25);
  EXPECT_EQ(list.FindByKey(u"events")->GetCheckedMask(), 0x80000005);
  EXPECT_EQ(list.FindByKey(u"volume")->GetSelectedIndex(), 3);
  ASSERT_TRUE(list.ReadIni(u"settings.ini"));
  EXPECT_EQ(Changed(list), u"");
}

TEST_F(SettingsFiles, WhatTheFileDoesNotSayStays) {
  const std::u16string_view text = u"page=5\r\nvolume=99\r\n";
  ASSERT_TRUE(WriteWholeFile(ProgramPath(u"default.ini"), text.data(), text.size() * 2));
  SettingsList list = MakeChanged();
  for (SettingsNode& item : list) item.changed = true;
  ASSERT_TRUE(list.ReadIni(u"default.ini"));
  EXPECT_EQ(Changed(list), u"gps page volume help layers ");  // those that are never stored keep their flag
  EXPECT_EQ(list.FindByKey(u"page")->Int(), 5);
  EXPECT_EQ(list.FindByKey(u"volume")->GetSelectedIndex(), -1);
  EXPECT_EQ(list.FindByKey(u"time")->Double(), 5012.25);

  // A second reset must not take the settings themselves, which the store has loaded by then, for the defaults.
  ASSERT_TRUE(list.WriteIni());
  std::filesystem::remove(device_.Root() + "/Navi/default.ini");
  list = MakeSettings();
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(list.ReadIni(u"default.ini"));
  EXPECT_EQ(list.FindByKey(u"page")->Int(), 0);

  // Nor may reading the settings drop what others have set and not saved yet.
  ASSERT_TRUE(list.WriteIni());
  IniSetInt(u"other", 1);
  ASSERT_TRUE(list.ReadIni(u"settings.ini"));
  EXPECT_EQ(IniGetInt(u"other", 0), 1);
}

TEST_F(SettingsFiles, AFailedSaveSaysSo) {
  std::filesystem::create_directory(device_.Root() + "/Navi/settings.ini");
  EXPECT_FALSE(MakeChanged().WriteIni());
}

TEST(Settings, TextsSetSavedItems) {
  const struct {
    const char16_t* key;
    const char16_t* text;
    bool changes;
  } cases[] = {
      {u"TRACK", u"1", true},    {u"track", u"2", true},    {u"track", u"abc", false},
      {u"gps", u"1", false},     {u"page", u"0x10", true},  {u"page", u"16", false},
      {u"time", u"2.5", true},   {u"time", u"2.50", false}, {u"events", u"4294967295", true},
      {u"events", u"-1", false}, {u"volume", u"3", true},   {u"volume", u"9", true},
      {u"name", u"x", true},     {u"name", u"x", true},     {u"help", u"x", false},
      {u"none", u"1", false},
  };
  SettingsList list = MakeSettings();
  for (const auto& test : cases) {
    for (SettingsNode& item : list) item.changed = false;
    list.SetValueByKey(test.key, test.text);
    EXPECT_EQ(!Changed(list).empty(), test.changes) << std::string(test.key, test.key + 4) << test.changes;
  }
  EXPECT_EQ(list.FindByKey(u"volume")->GetSelectedIndex(), -1);
  EXPECT_EQ(list.FindByKey(u"time")->Double(), 2.5);
}

TEST(Settings, TheBackupHoldsPairsButNoPassword) {
  MemoryByteStream stream;
  ASSERT_TRUE(MakeChanged().WriteToStream(stream));
  const Texts expected = {{u"track", u"1"}, {u"name", u"Анна = 1"},    {u"note", u"two\nlines"},
                          {u"page", u"-7"}, {u"time", u"5012.250000"}, {u"events", u"2147483653"},
                          {u"volume", u"3"}};
  EXPECT_EQ(ReadPairs(stream), expected);

  // Nor is one taken from a backup that was made with it.
  stream.WriteText(u"SUBSET_password");
  stream.WriteText(u"stolen");
  stream.Seek(0);
  SettingsList list = MakeSettings();
  ASSERT_TRUE(list.ReadFromStream(stream));
  EXPECT_EQ(Changed(list), u"track name note page time events volume ");
  EXPECT_EQ(list.FindByKey(kPasswordKey)->Text(), u"");
}

TEST(Settings, ACutBackupIsRefused) {
  MemoryByteStream whole;
  ASSERT_TRUE(MakeChanged().WriteToStream(whole));
  const std::vector<uint8_t>& bytes = whole.Bytes();
  int good = 0;
  for (size_t size = 0; size < bytes.size(); ++size) {
    SettingsList list = MakeSettings();
    MemoryReader cut(bytes.data(), size);
    good += list.ReadFromStream(cut);
  }
  EXPECT_EQ(good, 7);  // between two pairs nothing tells
}
