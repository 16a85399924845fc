// Favourites, settings and the quick menu on their way to the server and back.
#include "TrUtils/files/ByteStream.h"
#include "controls/dialogs/QuickMenu.h"
#include "core/CoreContext.h"
#include "mapdata/objects/UserLayer.h"
#include "program/OnlineStory.h"
#include "skin/TrResources.h"

namespace {

UserLayer& Favourites() { return GetCoreContext().ownObjects->Of(ObjectLayer::kOwnPlaces); }
bool HasFavourite(std::string_view name) { return Favourites().GetText().find(name) != std::string::npos; }

struct Backup : OnlineStory {
  void Start(uint32_t channels = 0) {
    OnlineStory::Start(channels);
    story.Do([] { GetApp().SetLogin(u"ann"); });
  }
  void SetOnlyFavourite(const std::string& name) {
    story.Do([&] { Favourites().TakeText("2|GeneralPOI|65001\n18502|" + name + "|46.5|-14.|\n", true); });
  }
  void Ask(std::u16string_view action) {
    CloseScreens(story);
    OpenMenu(story, u"menu_backup");
    TapOn(story, action);
  }
  void Upload(std::u16string_view action) {
    Ask(action);
    Answer(u"@say_data_send_succes");
  }
  std::vector<std::string> StoredFiles() {
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(server.Folder()))
      names.push_back(file.path().filename());
    return names;
  }
};

TEST_F(Backup, FavouritesComeBackBesideTheNewOnesOrInTheirPlace) {
  Start();
  SetOnlyFavourite("Дача");
  Upload(u"bookmarks_upload");
  for (const bool replaces : {false, true}) {
    SetOnlyFavourite("Shop");
    Ask(u"bookmarks_download");
    Answer(u"@ask_delete_favorites", replaces ? u"Yes" : u"No");
    Answer(u"@say_data_get_succes");
    story.Restart();
    EXPECT_TRUE(HasFavourite("Дача"));
    EXPECT_NE(HasFavourite("Shop"), replaces);
  }
}

TEST_F(Backup, SettingsComeBackAndThePasswordTravelsInNeitherDirection) {
  Start();
  story.Do([] { GetApp().SetPersonalName(u"Ann"), GetApp().SetPassword(u"sesame"); });
  Upload(u"settings_upload");
  const std::string file = StoredFiles().at(0), stored = server.Get(file);
  EXPECT_EQ(stored.find(std::string_view("s\0e\0s\0a\0m", 9)), stored.npos);

  MemoryByteStream forged;
  forged.Write(stored.data(), stored.size());
  for (const std::u16string_view text : {kPasswordKey, std::u16string_view(u"theirs")}) forged.WriteText(text);
  server.Put(file, forged.Bytes());
  story.Do([] { GetApp().SetPersonalName({}); });
  Ask(u"settings_download");
  Answer(u"@say_data_get_succes");
  story.Restart();
  EXPECT_EQ(GetApp().GetPersonalName(), u"Ann");
  EXPECT_EQ(GetApp().GetPassword(), u"sesame");
}

TEST_F(Backup, SettingsThatComeBackDoNotShowTheCarToFriendsAgain) {
  Start(kChannelContacts);
  ASSERT_TRUE(GetOnlineClient()->SharesPosition());
  Upload(u"settings_upload");
  for (const bool shares : {true, false}) {
    if (!shares) story.Do([] { GetApp().SetOnlineChannels(GetApp().GetOnlineChannels() & ~kChannelContacts); });
    Ask(u"settings_download");
    Answer(u"@say_data_get_succes");
    EXPECT_EQ(GetOnlineClient()->SharesPosition(), shares);
  }
  // Whoever hides only their own position still sees their friends.
  story.Do(
      [] { GetApp().SetOnlineChannels((GetApp().GetOnlineChannels() | kChannelContacts) & ~kChannelOwnPosition); });
  Ask(u"settings_download");
  Answer(u"@say_data_get_succes");
  EXPECT_TRUE(GetApp().GetOnlineChannels() & kChannelContacts);
  EXPECT_FALSE(GetOnlineClient()->SharesPosition());
}

TEST_F(Backup, SettingsOfAnotherDeviceLeaveReceiverAndScreenAlone) {
  Start();
  story.Do([] { GetApp().SetComPort(1), GetApp().SetPersonalName(u"Ann"); });
  Upload(u"settings_upload");
  const std::string file = StoredFiles().at(0), present("7\0.\0003\0.", 7), older("7\0.\0002\0.", 7);
  std::string stored = server.Get(file);
  ASSERT_NE(stored.find(present), stored.npos);
  stored.replace(stored.find(present), present.size(), older);  // That device has an older program, too.
  MemoryByteStream backup;
  backup.Write(stored.data(), stored.size());
  server.Put(file, backup.Bytes());

  story.Resize({480, 272});
  story.Do([] { GetApp().SetComPort(3), GetApp().SetPersonalName({}); });
  const double inches = GetApp().GetScreenSize();
  Ask(u"settings_download");
  Answer(u"@say_data_get_succes");
  EXPECT_EQ(GetApp().GetComPort(), 3);
  EXPECT_EQ(GetApp().GetScreenSize(), inches);
  story.Restart();
  EXPECT_EQ(GetApp().GetComPort(), 3);
  EXPECT_EQ(GetApp().GetPersonalName(), u"Ann");
}

TEST_F(Backup, TheQuickMenuComesBackWithItsEmptySlots) {
  Start();
  const auto before = GetQuickMenuActions();
  Upload(u"quickmenu_upload");
  story.Do([] {
    for (int slot = 1; slot <= kQuickMenuSlots; ++slot) GetQuickMenuActions()[QuickMenuKey(slot)] = u"zoomin";
    EXPECT_TRUE(SaveQuickMenu());
  });
  Ask(u"quickmenu_download");
  Answer(u"@say_data_get_succes");
  EXPECT_EQ(GetQuickMenuActions(), before);
  story.Restart();
  EXPECT_EQ(GetQuickMenuActions(), before);
}

TEST_F(Backup, ADamagedOneChangesNothing) {
  Start();
  story.Do([] { GetApp().SetPersonalName(u"Ann"); });
  for (const auto* action : {u"bookmarks_upload", u"settings_upload", u"quickmenu_upload"}) Upload(action);
  for (const std::string& file : StoredFiles()) {
    const std::string stored = server.Get(file);
    server.Put(file, stored.starts_with("2|") ? "\xFF\x01 noise" : stored.substr(0, stored.size() - 3));
  }
  SetOnlyFavourite("Shop");
  story.Do([] { GetApp().SetPersonalName(u"Eve"), GetQuickMenuActions()[QuickMenuKey(1)] = u"zoomin"; });

  // Not every skin has these words.
  story.Do([] {
    for (const auto* key : {u"box_yes", u"g_yes", u"say_data_get_failed"}) GetSkinResources().SetString(key, {});
  });
  Ask(u"bookmarks_download");
  Answer(u"@ask_delete_favorites", u"Yes");
  Answer(u"could not be restored");
  for (const auto* action : {u"settings_download", u"quickmenu_download"}) {
    Ask(action);
    Answer(u"could not be restored");
  }
  EXPECT_TRUE(HasFavourite("Shop"));
  EXPECT_EQ(GetApp().GetPersonalName(), u"Eve");
  EXPECT_EQ(GetQuickMenuActions()[QuickMenuKey(1)], u"zoomin");
}

TEST_F(Backup, WhatBecomesOfOneIsAlwaysTold) {
  Start();
  Ask(u"settings_download");
  Answer(u"There is no backup");
  story.Wait(5000);
  server.SetFault("mess", {navserv::Fault::kRefuse});
  for (const auto* action : {u"settings_upload", u"settings_download"}) {
    Ask(action);
    Answer(u"@say_server_connection_off");
  }
  server.SetFault("mess", {});
  story.Wait(130'000);
  EXPECT_FALSE(TopScreen());
  EXPECT_TRUE(StoredFiles().empty());
  GoOffline();
  Ask(u"settings_upload");
  Answer(u"\"Online\" is off");
}

TEST_F(Backup, NeitherAnEmptyListNorAUserWithoutALoginReplacesOne) {
  Start();
  Upload(u"bookmarks_upload");
  const std::string file = StoredFiles().at(0), stored = server.Get(file);
  story.Do([] { GetApp().SetLogin({}); });
  Ask(u"bookmarks_upload");
  Answer(u"Enter a login");
  Ask(u"bookmarks_download");
  Answer(u"Enter a login");
  story.Do([] { GetApp().SetLogin(u"ann"); });
  story.Stop();
  story.Device().Write("TrMaps/Poi.bkm", "");
  ASSERT_TRUE(story.Start());
  Ask(u"bookmarks_upload");
  Answer(u"nothing to save");
  EXPECT_EQ(StoredFiles(), std::vector{file});
  EXPECT_EQ(server.Get(file), stored);
}

}  // namespace
