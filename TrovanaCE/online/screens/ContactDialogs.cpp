#include "online/screens/ContactDialogs.h"

#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/screens/ItemsScreen.h"
#include "skin/TrResources.h"

namespace {

constexpr std::u16string_view kLogin = u"user_login";
constexpr std::u16string_view kMyName = u"my_name";
constexpr std::u16string_view kShowMe = u"show_my_pos_on_map";

class UserEditDlg : public ItemsScreen {
public:
  explicit UserEditDlg(TrDialog* owner) : ItemsScreen(owner, u"UserEditDlg") {
    items.AddString(kMyName, GetApp().GetMonitoringNickname(), false);
    items.AddBool(kShowMe, true, false);
  }

  ContactGrant GetGrant() const { return {IsChecked(kShowMe) ? uint8_t{kPermitAll} : uint8_t{0}, TextOf(kMyName)}; }
};

class AddUserDlg final : public UserEditDlg {
public:
  AddUserDlg(TrDialog* owner, std::u16string_view login) : UserEditDlg(owner) {
    title = u"@AddUser";
    items.Insert(0, SettingsList().AddString(kLogin, login, false));
  }

private:
  bool IsComplete() const override { return !TextOf(kLogin).empty() && !TextOf(kMyName).empty(); }
};

}  // namespace

bool RunAddUserDlg(TrDialog* owner, std::u16string_view presetLogin, std::u16string* next) {
  TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  AddUserDlg screen(owner, presetLogin);
  const std::u16string action = screen.Run();
  const ContactGrant grant = screen.GetGrant();
  GetApp().SetMonitoringNickname(grant.myName);
  GetApp().SetSettingsChanged();
  if (!screen.IsConfirmed()) return HandOn(action, next);

  const std::u16string login = screen.TextOf(kLogin);
  if (CheckQueued(client->contacts.Request(login, grant.myName, grant.permissions))) {
    GetApp().ShowMessage(FillName(Localize(u"@monitoring_request_sended", u"request to %s sent"), login));
  }
  return false;
}

std::optional<ContactGrant> RunUserEditDlg(TrDialog* owner, std::u16string_view requester) {
  UserEditDlg screen(owner);
  screen.title = FillName(Localize(u"@user_permission", u"user \"%s\" permission"), requester);
  screen.Run();
  return screen.IsConfirmed() ? std::optional(screen.GetGrant()) : std::nullopt;
}
