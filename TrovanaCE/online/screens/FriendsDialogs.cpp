#include "online/screens/FriendsDialogs.h"

#include "TrUtils/text/Format.h"
#include "core/CoreUtils.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/screens/ContactDialogs.h"
#include "online/screens/ItemsScreen.h"
#include "online/screens/MessageDialogs.h"
#include "skin/TrResources.h"

namespace {

// An action item ends its screen with the name of its icon.
constexpr std::u16string_view kMan = u"mon_man", kWoman = u"mon_woman";
constexpr std::u16string_view kShowOnMap = u"monitoring", kDelete = u"delete", kAdd = u"monitoring_add";
constexpr std::u16string_view kMore = u"more";

constexpr std::u16string_view kName = u"Name";
constexpr std::u16string_view kShowThem = u"show_pos_on_map", kWriteTrack = u"WriteTrack";
constexpr std::u16string_view kShowMe = u"show_my_pos_on_map";

// The first tap on a row of the first kind only selects it.
constexpr std::u16string_view kSelectableRow = u"Action_info_list", kButtonRow = u"Action_button";
constexpr std::u16string_view kInfoButtonRow = u"Action_info_button";

std::u16string_view AvatarOf(const UserRecord& user) { return user.isWoman ? kWoman : kMan; }
bool IsAvatar(std::u16string_view action) { return action == kMan || action == kWoman; }

void AddUserItem(SettingsList& items, const UserRecord& user, std::u16string_view icon) {
  const std::u16string info = user.isNotInMyList           ? u"monitoring_not_in_my_list"
                              : user.report.shownTime == 0 ? u"monitoring_no_data"
                                                           : FormatDateTime(user.report.shownTime, false);
  items.AddAction(Words(user.GetDisplayName()), icon, false, kSelectableRow, info).index = user.id;
}

// True when the contact is gone.
bool ConfirmDelete(TrDialog* owner, TrOnlineClient& client, int32_t id) {
  const UserRecord* user = client.contacts.users.FindById(id);
  if (!user) return true;
  const std::u16string question =
      FillName(Localize(u"@monitoring_can_del", u"delete user \"%s\" from contact list"), user->GetDisplayName());
  if (GetApp().AskCustom(owner, question, 0, Localize(u"@g_ok", u"OK"), Localize(u"@g_no", u"No")) !=
      MessageAnswer::kYes)
    return false;
  // A contact of whose deletion the service never hears would go on seeing the user, so it stays in the list then.
  return client.contacts.users.FindById(id) && CheckQueued(client.contacts.Delete(id)) &&
         client.contacts.users.RemoveById(id);
}

// ---- One contact

std::u16string RunFriendAvatarDlg(TrDialog* owner, TrOnlineClient& client, int32_t id) {
  UserRecord* user = client.contacts.users.FindById(id);
  if (!user) return std::u16string(kGoBack);
  ItemsScreen screen(owner, u"FriendAvatarDlg");
  screen.title =
      FormatWide(u"'%s' > %s", user->GetDisplayName(), Localize(u"@monitoring_change_avatar", u"change avatar"));
  for (const std::u16string_view icon : {kMan, kWoman}) {
    // Where the skin has no words for a picture, it stands alone.
    screen.items.AddAction(Words(Localize(std::u16string(u"@").append(icon), u"")), icon, false, kSelectableRow);
  }
  const std::u16string action = screen.Run();
  if (!IsAvatar(action)) return action;
  if ((user = client.contacts.users.FindById(id))) {
    user->isWoman = action == kWoman;
    client.contacts.Update(*user, Contacts::kChangedAvatar);
  }
  return std::u16string(kGoBack);
}

class FriendInfoDlg final : public ItemsScreen {
public:
  FriendInfoDlg(TrDialog* owner, TrOnlineClient& client, int32_t id)
      : ItemsScreen(owner, u"FriendInfoDlg"), client_(client), id_(id) {
    SetActionHandler(std::u16string(u"set_changed_").append(kShowMe), [this] { ApplyGrant(); });
  }

  // Without reportsSwitches, what is shown and recorded of the contact changes only on this device.
  void Apply(bool reportsSwitches) const {
    UserRecord* user = client_.contacts.users.FindById(id_);
    if (!user || !IsChanged()) return;
    user->name = TextOf(kName);
    if (user->name.empty()) user->name = user->nickname;  // Whoever has no name would be missing from the next list.
    const auto flags = static_cast<uint8_t>((IsChecked(kShowThem) ? kPermitPosition : 0) |
                                            (IsChecked(kWriteTrack) ? kPermitTrack : 0));
    user->SetFlags(flags);
    uint32_t changes = items.FindByKey(kName)->changed ? uint32_t{Contacts::kChangedName} : 0;
    if (reportsSwitches && flags != 0) changes |= Contacts::kChangedFlags;
    if (changes != 0) client_.contacts.Update(*user, changes);
  }

private:
  // The screen may stay open, and the contact must not see the car meanwhile.
  void ApplyGrant() {
    UserRecord* user = client_.contacts.users.FindById(id_);
    if (!user) return;
    const int32_t granted = (user->myPermissions & ~kPermitPosition) | (IsChecked(kShowMe) ? kPermitPosition : 0);
    const bool isQueued = client_.contacts.Grant(id_, granted);
    // The service's next list may not come before the next start. Until then the user must be able to take a grant back.
    if (isQueued) user->myPermissions = static_cast<uint8_t>(granted);
    SettingsNode& item = *items.FindByKey(kShowMe);
    item.value = (user->myPermissions & kPermitPosition) != 0;
    item.changed = false;
    RefreshRows();
    CheckQueued(isQueued);
  }

  bool FillItems() override {
    items.Clear();
    const UserRecord* user = client_.contacts.users.FindById(id_);
    if (!user) return false;
    title = Words(user->GetDisplayName());
    items.AddString(kName, user->name, false);
    if (const double time = user->report.shownTime; time == 0) {
      items.AddAction(u"monitoring_no_data", kShowOnMap, false, kInfoButtonRow, Localize(u"@K_Position", u"position"));
    } else {
      items.AddAction(u"monitoring_view", kShowOnMap, false, kInfoButtonRow, FormatDateTime(time, false));
    }
    const uint8_t switches = user->isNotInMyList ? 0 : user->permissionMask;
    if (switches & kPermitPosition) items.AddBool(kShowThem, user->showOnMap, false);
    if (switches & kPermitTrack) items.AddBool(kWriteTrack, user->writeTrack, false);
    items.AddAction(u"monitoring_change_avatar", AvatarOf(*user), false, kButtonRow);
    items.AddBool(kShowMe, user->myPermissions & kPermitPosition, false);
    items.AddAction(u"monitoring_del_from_contacts", kDelete, false, kButtonRow);
    return true;
  }

  TrOnlineClient& client_;
  const int32_t id_;
};

// A contact who has never reported a position has none to show.
bool ShowOnMap(const UserRecord* user) {
  if (!user || user->report.shownTime == 0) return false;
  GetApp().ShowPointAt(user->report.point);
  return true;
}

std::u16string EditContact(TrDialog* owner, TrOnlineClient& client, int32_t id, bool reportsSwitches) {
  for (FriendInfoDlg screen(owner, client, id); client.contacts.users.FindById(id);) {
    std::u16string action = screen.Run();
    screen.Apply(reportsSwitches);
    if (action == kShowOnMap) {
      if (ShowOnMap(client.contacts.users.FindById(id))) return std::u16string(kCloseAll);
    } else if (action == kDelete || action == u"monitoring_del_from_contacts") {
      ConfirmDelete(owner, client, id);
    } else if (IsAvatar(action) || action == u"messages") {
      action = IsAvatar(action) ? RunFriendAvatarDlg(owner, client, id) : RunFriendMsgDlg(owner, client, id);
      if (action != kGoBack) return action;
    } else {
      return action;
    }
  }
  return std::u16string(kGoBack);
}

// ---- The lists

class FriendsDlg final : public ItemsScreen {
public:
  FriendsDlg(TrDialog* owner, const UsersList& users) : ItemsScreen(owner, u"FriendsDlg"), users_(users) {
    title = u"@friends_small_title";
  }

private:
  bool FillItems() override {
    items.Clear();
    items.AddAction(kAdd, kAdd, false, kButtonRow);
    for (const UserRecord& user : users_.Users()) AddUserItem(items, user, user.IsActive() ? AvatarOf(user) : kMore);
    return true;
  }
  void EnableButtons() override { EnableButton(kMore, SelectedId() != UserRecord::kNoId); }

  const UsersList& users_;
};

class UsersListDlg final : public ItemsScreen {
public:
  UsersListDlg(TrDialog* owner, TrOnlineClient& client) : ItemsScreen(owner, u"UsersListDlg"), client_(client) {
    SetActionHandler(u"add", [this] {
      RunAddUserDlg(this, {}, nullptr);
      Refill();
    });
    SetActionHandler(kDelete, [this] {
      if (GetSelectedItem().item) ConfirmDelete(this, client_, SelectedId());
      Refill();
    });
  }

private:
  bool FillItems() override {
    items.Clear();
    for (const UserRecord& user : client_.contacts.users.Users()) {
      AddUserItem(items, user, user.IsActive() ? UsersList::GetAvatarImageKey(user.GetMarkerKind()) : u"");
    }
    return true;
  }
  void EnableButtons() override {
    for (const std::u16string_view button : {kDelete, kMore}) EnableButton(button, GetSelectedItem().item);
  }

  TrOnlineClient& client_;
};

}  // namespace

std::u16string RunFriendInfoDlg(TrDialog* owner, TrOnlineClient& client, int32_t id) {
  return EditContact(owner, client, id, true);
}

bool RunFriendsDlg(TrDialog* owner, std::u16string* next) {
  TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  for (FriendsDlg screen(owner, client->contacts.users);;) {
    std::u16string action = screen.Run();
    if (action != kMore && !IsAvatar(action)) return HandOn(action, next);
    const int32_t id = screen.SelectedId();
    action = action == kMore ? RunFriendInfoDlg(owner, *client, id) : RunFriendMsgDlg(owner, *client, id);
    if (action != kGoBack) return HandOn(action, next);
  }
}

bool RunUsersListDlg(TrDialog* owner, std::u16string* next) {
  TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  for (UsersListDlg screen(owner, *client);;) {
    std::u16string action = screen.Run();
    if (action == kGoBack || action == kCloseAll) return HandOn(action, next);
    const int32_t id = screen.SelectedId();
    if (action == kMore) {
      if (RunFriendMsgDlg(owner, *client, id) == kCloseAll) return HandOn(kCloseAll, next);
    } else if (screen.GetSelectedItem().item) {
      action = EditContact(owner, *client, id, false);
      if (action != kGoBack && action != u"monitoring_del_me_from_contacts") return HandOn(action, next);
    }
  }
}
