#include "online/screens/SendDialogs.h"

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/TrInputDialog.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/screens/ItemsScreen.h"
#include "skin/TrResources.h"

namespace {

constexpr std::u16string_view kLogin = u"login", kMessage = u"message", kContacts = u"monitoring_list";

struct Draft {
  std::u16string recipients;
  std::vector<int32_t> ids = {};  // When there are any, they stand for the recipients.
  std::u16string text = {};
};

// The form of a message. It has only the items that its caller adds.
class MonitoringDlg final : public ItemsScreen {
public:
  MonitoringDlg(TrDialog* owner, std::u16string_view fixedRecipients)
      : ItemsScreen(owner, u"SendMessage", u"send_message_title"), fixedRecipients_(fixedRecipients) {
    title = Localize(u"@text_message");
    if (!fixedRecipients.empty()) title = FormatWide(u"%s (%s)", title, fixedRecipients);
  }

  void AddContacts(const UsersList& users) {
    SettingsList& contacts = items.AddGroup(kContacts, false);
    for (const UserRecord& user : users.Users()) {
      if (user.IsActive())
        contacts.AddOption(Words(user.GetDisplayName()), false, Words(user.nickname)).index = user.id;
    }
  }

  Draft GetDraft() const {
    Draft draft = {.recipients = fixedRecipients_ + TextOf(kLogin), .text = TextOf(kMessage)};
    const SettingsNode* contacts = items.FindByKey(kContacts);
    if (!contacts) return draft;
    for (const SettingsNode& contact : contacts->children) {
      if (!contact.IsChecked()) continue;
      draft.recipients.append(draft.recipients.empty() ? u"" : u";").append(Localize(contact.info));
      if (!items.FindByKey(kLogin)) draft.ids.push_back(contact.index);
    }
    return draft;
  }

private:
  bool IsComplete() const override {
    const Draft draft = GetDraft();
    return !(draft.recipients.empty() && draft.ids.empty()) && (!draft.text.empty() || !items.FindByKey(kMessage));
  }

  const std::u16string fixedRecipients_;
};

// True when all of them see the car anyway.
bool MaySeeCar(TrOnlineClient& client, const Draft& draft) {
  UsersList& users = client.contacts.users;
  const auto sees = [](const UserRecord* user) { return user && (user->myPermissions & kPermitPosition); };
  return client.SharesPosition() &&
         (draft.ids.empty() ? sees(users.FindByNickname(draft.recipients))
                            : std::ranges::all_of(draft.ids, [&](int32_t id) { return sees(users.FindById(id)); }));
}

bool Send(TrOnlineClient& client, const Draft& draft) {
  const GeoPoint position = MaySeeCar(client, draft) ? GetApp().GetRealPosition() : GeoPoint{};
  return CheckQueued(draft.ids.empty() ? client.texts.Send(draft.recipients, draft.text, position)
                                       : client.texts.SendToUsers(draft.ids, draft.text, position));
}

}  // namespace

// A message that can't be queued brings its form back, with all that was typed.
bool RunSendMessageDlg(TrDialog* owner, std::u16string_view recipients, bool typed, std::u16string* next) {
  TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  const bool picksFirst = recipients.empty() && !typed;
  const Contacts& contacts = client->contacts;
  if (picksFirst && contacts.users.Users().empty() && contacts.ownId == UserRecord::kNoId) {
    CheckQueued(false);  // The service has yet to tell who the contacts are.
    return HandOn(kGoBack, next);
  }
  MonitoringDlg form(owner, typed ? u"" : recipients);
  if (typed) form.items.AddString(kLogin, recipients, false);
  if (!picksFirst) form.items.AddString(kMessage, {}, false);
  if (recipients.empty()) form.AddContacts(contacts.users);

  for (std::u16string written;;) {
    const std::u16string action = form.Run();
    if (!form.IsConfirmed()) return HandOn(action, next);
    Draft draft = form.GetDraft();
    if (picksFirst) {
      TrInputDialog input(u"EditKbd_Dlg", owner, u"@message", written);
      if (input.DoModal() != kDialogOk) continue;
      draft.text = written = input.text;
    }
    if (!draft.text.empty() && Send(*client, draft)) return true;
  }
}

bool RunCustomPoiDlg(TrDialog* owner, std::u16string* next) {
  constexpr int32_t kTimeToLive = 5;
  ItemsScreen form(owner, u"sendmessage");
  form.items.AddInt(u"timetolife", kTimeToLive, false);
  form.items.AddString(kMessage, {}, false);
  const std::u16string action = form.Run();
  if (!form.IsConfirmed()) return HandOn(action, next);
  GetApp().ShowMessage(Localize(u"@say_custom_poi_not_sent", u"No service accepts such a message. It was not sent."));
  return false;
}

bool RunSosDlg(TrDialog* owner, std::u16string* next) {
  constexpr int32_t kTowTruck = 1;
  constexpr std::u16string_view kName = u"taxi_user_name_def", kPhone = u"taxi_user_telephone_def";
  constexpr std::u16string_view kComment = u"taxi_comment";
  TrApp& app = GetApp();
  ItemsScreen form(owner, u"sendsos", u"send_sos_title");
  form.title = u"@sos_call_cartug";
  form.items.AddString(kName, app.GetPersonalName(), false);
  form.items.AddString(kPhone, app.GetPersonalTel(), false);
  form.items.AddString(kComment, {}, false);
  form.Run();

  const std::u16string name = form.TextOf(kName), phone = form.TextOf(kPhone), comment = form.TextOf(kComment);
  if (!name.empty()) app.SetPersonalName(name);
  if (!phone.empty()) app.SetPersonalTel(phone);
  app.SetSettingsChanged();
  app.SaveSettings(false);  // A menu may stay open, and behind "Call again?" there is none whose end would save it.
  if (TrOnlineClient* client = GetOnlineClient(); form.IsConfirmed()) {
    const GeoPoint position = app.GetRealPosition();
    const bool isQueued = CheckQueued(client && client->SendSos(kTowTruck, name, phone, comment, position));
    // Nothing may hold a call up, but nobody should wait for help that can't find them.
    if (isQueued && !position.IsSet() && phone.empty() && comment.empty()) {
      app.ShowMessage(Localize(u"@say_sos_where",
                               u"Your call doesn't say where you are. Call again with the place or a phone number."));
    }
  }
  if (next) *next = kGoBack;
  return false;
}

bool RunOnlineLayersDlg(TrDialog* owner) {
  TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  std::vector<OnlineCategory> categories = client->GetProfile().groups;
  std::erase_if(categories,
                [](const OnlineCategory& category) { return category.kind == OnlineCategory::kHiddenKind; });
  ItemsScreen form(owner, u"options");
  for (const OnlineCategory& category : categories) {
    const uint32_t state = client->GetOptions(category.id);
    if (category.variants.empty()) {
      form.items.AddBool(category.name, state != 0, false);
      continue;
    }
    SettingsList& choices = form.items.AddList(category.name, false);
    for (const OnlineCategory::Variant& variant : category.variants)
      choices.AddOption(variant.name, state == variant.id);
  }
  form.Run();
  if (!form.IsConfirmed()) return false;

  for (size_t i = 0; i < categories.size(); ++i) {
    const OnlineCategory& category = categories[i];
    const SettingsNode& item = form.items.At(i);
    if (category.variants.empty()) {
      client->SetOptions(category.id, item.IsChecked() ? category.id : 0);
    } else if (const int32_t chosen = item.GetSelectedIndex(); chosen >= 0) {
      client->SetOptions(category.id, category.variants[static_cast<size_t>(chosen)].id);
    }
  }
  return true;
}
