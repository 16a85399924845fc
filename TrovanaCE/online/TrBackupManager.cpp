#include "online/TrBackupManager.h"

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "online/screens/ItemsScreen.h"
#include "skin/TrResources.h"

namespace {

constexpr std::u16string_view kFavourites = u"Bookmark", kSettings = u"Setting", kQuickMenu = u"QMenu";
// A backup may come from another device, whose receiver, screen and program are others.
constexpr std::u16string_view kOfTheDevice[] = {u"subset_COM_port", u"subset_COM_speed",   u"subset_screensize",
                                                u"subset_mapsdir",  u"subset_dialup_list", u"programver"};

std::string_view AsText(ByteSpan data) { return {reinterpret_cast<const char*>(data.data()), data.size()}; }

// Null when the program has no such layer.
UserLayer* Favourites() {
  UserLayers* layers = GetCoreContext().ownObjects;
  UserLayer* places = layers ? &layers->Of(ObjectLayer::kOwnPlaces) : nullptr;
  return places && places->GetSet() ? places : nullptr;
}

}  // namespace

// Requests

void TrBackupManager::Upload(std::u16string_view kind) {
  const std::vector<uint8_t> data = Export(kind);
  if (data.empty()) {
    app_.ShowMessage(Localize(u"@say_nothing_to_save", u"There is nothing to save."));
  } else if (HasLogin()) {
    WaitForAnswer(client_.backup.Upload(kind, data), [this] { return !client_.backup.IsSending(); });
  }
}

void TrBackupManager::StartDownload(std::u16string_view kind) {
  if (!HasLogin()) return;
  WaitForAnswer(client_.backup.Request(kind), [this, kind] { return !client_.backup.IsAwaited(kind); });
}

// Whoever has none shares a backup with all others without one.
bool TrBackupManager::HasLogin() const {
  if (!app_.GetLogin().empty()) return true;
  app_.ShowMessage(Localize(u"@say_login_first", u"Enter a login in the settings first."));
  return false;
}

std::vector<uint8_t> TrBackupManager::Export(std::u16string_view kind) const {
  MemoryByteStream stream;
  if (kind == kFavourites && Favourites() && !Favourites()->IsEmpty()) {
    const std::string text = Favourites()->GetText();
    stream.Write(text.data(), text.size());
  } else if (kind == kSettings) {
    SettingsList settings;
    app_.BuildSettingsTree(settings, false);
    settings.WriteToStream(stream);
  } else if (kind == kQuickMenu && SaveQuickMenu()) {
    ReadWholeFile(ProgramPath(kQuickMenuFile), stream.Bytes());
  }
  return std::move(stream.Bytes());
}

void TrBackupManager::WaitForAnswer(bool isQueued, const std::function<bool()>& isOver) {
  if (CheckQueued(isQueued)) app_.ShowBusy(isOver, u"@background", Localize(u"@g_close", u"Close"));
}

// Answers

void TrBackupManager::OnItemReceived(std::u16string_view kind, ByteSpan data) {
  if (data.empty()) {
    return client_.GetPrompts().Add({Localize(u"@say_no_backup", u"There is no backup on the server.")});
  }
  if (kind == kFavourites) AskAndTakeFavourites(data);
  if (kind == kSettings) TellOutcome(TakeSettings(data));
  if (kind == kQuickMenu) TellOutcome(RestoreQuickMenu(AsText(data)));
}

void TrBackupManager::AskAndTakeFavourites(ByteSpan data) {
  if (!Favourites()) return;
  const auto take = [manager = *this, text = std::string(AsText(data))](MessageAnswer answer) {
    const bool inPlace = answer == MessageAnswer::kYes;
    TrBackupManager(manager).TellOutcome(Favourites() && Favourites()->TakeText(text, inPlace) == LayerChange::kSaved);
  };
  client_.GetPrompts().Add({.text = u"@ask_delete_favorites",
                            .button1 = Localize(u"@g_yes", u"Yes"),
                            .button2 = Localize(u"@g_no", u"No"),
                            .onAnswer = take});
}

bool TrBackupManager::TakeSettings(ByteSpan data) {
  SettingsList settings;
  app_.BuildSettingsTree(settings, false);
  for (const std::u16string_view key : kOfTheDevice) {
    if (SettingsNode* item = settings.FindByKey(key)) item->save = false;
  }
  MemoryReader stream(data.data(), data.size());
  if (!settings.ReadFromStream(stream)) return false;
  const uint32_t off = (kChannelContacts | kChannelOwnPosition) & ~app_.GetOnlineChannels();
  app_.ApplySettingsItem(settings, false);
  // Whoever wants their colours back must not be seen again for that.
  if (client_.SharesPosition()) app_.SetOnlineChannels(app_.GetOnlineChannels() & ~off);
  // Menus that are open show the settings from this list.
  if (SettingsList& shown = app_.GetSettingsList(); !shown.IsEmpty()) {
    shown.Clear();
    app_.BuildSettingsTree(shown, false);
  }
  return true;
}

void TrBackupManager::TellOutcome(bool isRestored) {
  client_.GetPrompts().Add({.text = isRestored
                                        ? u"@say_data_get_succes"
                                        : Localize(u"@say_data_get_failed", u"The backup could not be restored.")});
}
