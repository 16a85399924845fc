// What other users send to this one: text messages, route offers and the handshake that makes a contact. Each becomes a
// prompt, and the user's answer to that is carried out here.
//
// Nothing that a stranger asks for is granted unless the user has confirmed it on the permission screen.
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "skin/TrResources.h"

using enum FieldId;

namespace {

constexpr int32_t kNoId = UserRecord::kNoId;
constexpr std::u16string_view kContactsGroup = u"All";

std::u16string OkButton() { return Localize(u"@g_ok", u"OK"); }
std::u16string NoButton() { return Localize(u"@g_no", u"No"); }
std::u16string FromLine(const std::u16string& sender) { return Localize(u"@p_from", u"from:") + sender + u'\n'; }
std::u16string KeyOf(int32_t id) { return FormatWide(u"%d", id); }

std::u16string NamesOf(std::span<const EventRecord> points, std::u16string_view ending) {
  std::u16string names;
  for (const EventRecord& point : points) names.append(point.Name()).append(ending);
  return names;
}

bool IsOnEarth(GeoPoint point) { return std::fabs(point.lat) <= 90 && std::fabs(point.lon) <= 180; }

}  // namespace

// ---- Text messages

void TrOnlineClient::OnTextMessage(const OnlineMessage& message) {
  const std::u16string sender = message.Text(kLogin).value_or(u""), text = message.Text(kText).value_or(u"");
  const int32_t id = message.Int(kUser, FieldKind::kServerInt).value_or(kNoId);
  history_.Add({OleNow(), MessageCode::kText, sender, text, false});
  const UserRecord* user = id != kNoId ? users_.FindById(id) : users_.FindByNickname(sender);
  const std::u16string name = user ? user->GetDisplayName() : id != kNoId ? KeyOf(id) : sender;
  const bool hasLogin = user && !user->nickname.empty();
  ShowTextMessagePrompt(hasLogin ? user->nickname : name, text, message.Int(kKind).value_or(kPlainText));
}

// The prompt names a contact as the user does, but the reply goes to the login: two contacts may have one name, and a
// conversation lists the messages by their login.
void TrOnlineClient::ShowTextMessagePrompt(const std::u16string& sender, std::u16string_view text, int32_t kind) {
  const UserRecord* user = sender.empty() ? nullptr : users_.FindByNickname(sender);
  const std::u16string name = user ? user->GetDisplayName() : sender;
  const auto onAnswer = [this, sender](MessageAnswer answer) {
    if (answer != MessageAnswer::kNo) return app_.RedrawMap(true);
    app_.SendMessage(nullptr, sender, false, nullptr);
  };
  prompts_.Add({FromLine(name).append(text), OkButton(), Localize(u"@g_reply", u"Reply"), kind, onAnswer});
}

// ---- Route offers

void TrOnlineClient::OnRouteOffer(const OnlineMessage& message) {
  const auto records = message.Array(kRecords, sizeof(EventRecord));
  if (!records) return;
  const std::u16string sender = message.Text(kLogin).value_or(u""), text = message.Text(kText).value_or(u"");
  const std::vector<EventRecord> points = RecordsOf<EventRecord>(*records);
  history_.Add({OleNow(), MessageCode::kRouteOffer, sender, NamesOf(points, u";\n") + text, false});
  ShowRouteOfferPrompt(sender, points, text);
}

void TrOnlineClient::ShowRouteOfferPrompt(const std::u16string& sender, std::span<const EventRecord> points,
                                          std::u16string_view text) {
  std::vector<GeoPoint> route;
  for (const EventRecord& record : points) {
    if (IsOnEarth(record.point)) route.push_back(record.point);
  }
  // The box has no title, so the question that its buttons answer leads the text.
  const std::u16string question = Localize(u"@p_setroute", u"Set route?") + u'\n';
  prompts_.Add(
      {.text = question + FromLine(sender).append(NamesOf(points, u"\n")).append(text),
       .button1 = Localize(u"@g_yes", u"Yes"),
       .button2 = NoButton(),
       .onAnswer = [this, sender, route](MessageAnswer answer) { OnRouteOfferAnswered(answer, sender, route); }});
}

void TrOnlineClient::OnRouteOfferAnswered(MessageAnswer answer, const std::u16string& sender,
                                          std::span<const GeoPoint> points) {
  if (answer == MessageAnswer::kCancel) app_.SendMessage(nullptr, sender, false, nullptr);
  if (answer == MessageAnswer::kYes) app_.SetRouteFromPoints(points);
  AnswerRouteOffer(sender, answer == MessageAnswer::kYes);
}

// ---- Contacts

void TrOnlineClient::OnContactMessage(const OnlineMessage& message) {
  const Contact contact{message.Text(kLogin).value_or(u""), message.Text(kName).value_or(u""),
                        message.Int(kUser, FieldKind::kInt).value_or(kNoId)};
  const std::optional<int32_t> flags = message.Int(kKind);
  switch (static_cast<ContactOperation>(message.Int(kOperation).value_or(0))) {
    case ContactOperation::kRequest:
      return ShowContactRequestPrompt(contact.login, contact.name, contact.id,
                                      static_cast<uint32_t>(flags.value_or(kPermitAll)));
    case ContactOperation::kAnswer:
      return ShowContactAnswerPrompt(contact, message.Text(kText).value_or(u""), flags.value_or(0) > 0);
    case ContactOperation::kDelete:
      return OnDeletedByUser(contact.id);
    case ContactOperation::kList:
      return OnContactRecord(contact, message);
    case ContactOperation::kOwnId:
      ownId_ = contact.id;
      return;
    default:
      return;
  }
}

// The low half of the flags holds what the contact has granted, and the high half what they have been granted.
void TrOnlineClient::OnContactRecord(const Contact& contact, const OnlineMessage& message) {
  constexpr uint32_t kUnknownHalf = 0xFFFF;
  if (contact.id == kNoId) return;
  UserRecord* user = users_.AddUser(contact.name, KeyOf(contact.id), kContactsGroup, UsersList::kReplaceOnce);
  if (!user) return;
  user->id = contact.id;
  if (!contact.login.empty()) user->nickname = contact.login;
  const auto flags = static_cast<uint32_t>(message.Int(kKind).value_or(-1));
  if ((flags & kUnknownHalf) != kUnknownHalf) user->SetFlagsAndMask(static_cast<uint8_t>(flags));
  if (flags >> 16 != kUnknownHalf) user->myPermissions = static_cast<uint8_t>(flags >> 16);
  user->isWoman = message.Int(kAvatar).value_or(0) > 0;
  if (const auto wanted = message.Int(kCode, FieldKind::kInt)) {
    user->isNotInMyList = *wanted == -1;
    if (user->IsActive()) user->SetFlags(static_cast<uint8_t>(*wanted));
  }
}

void TrOnlineClient::OnDeletedByUser(int32_t id) {
  const UserRecord* user = users_.FindById(id);
  if (!user) return;
  const auto notice = Localize(u"@monitoring_user_deleted_from_contact_list", u"user %s deleted you from contact list");
  prompts_.Add({FillName(notice, user->GetDisplayName())});
  users_.RemoveById(id);
}

void TrOnlineClient::ShowContactRequestPrompt(std::u16string_view login, std::u16string_view name, int32_t id,
                                              uint32_t flags) {
  const Contact contact{std::u16string(login), std::u16string(name.empty() ? login : name), id};
  std::u16string text =
      FillName(Localize(u"@msg_can_add", u"user \"%s\" want add you to his contact list"), contact.name);
  if (flags & kPermitPosition) text += u", " + Localize(u"@and_show_my_pos_on_map", u"and let to show itself on map");
  prompts_.Add(
      {.text = text, .button1 = OkButton(), .button2 = NoButton(), .onAnswer = [this, contact](MessageAnswer answer) {
         OnContactRequestAnswered(answer, contact);
       }});
}

void TrOnlineClient::OnContactRequestAnswered(MessageAnswer answer, const Contact& contact) {
  if (answer != MessageAnswer::kYes) {
    AnswerContactRequest(contact.login, app_.GetMonitoringNickname(), 0, contact.id, false);
  } else if (const auto grant = hooks.askPermission ? hooks.askPermission(contact.name) : std::nullopt) {
    AnswerContactRequest(contact.login, grant->myName, grant->permissions, contact.id, true);
    AddContact(contact.login, contact.name, kPermitAll, contact.id);
    RequestContacts();
  }
  app_.RedrawMap(true);
}

void TrOnlineClient::ShowContactAnswerPrompt(const Contact& contact, std::u16string_view text, bool accepted) {
  const std::u16string who = text.empty() ? FormatWide(u"\"%s\" %s", contact.name, contact.login)
                                          : FormatWide(u"\"%s\", %s(%s)", contact.name, contact.login, text);
  if (!accepted) return prompts_.Add({FillName(Localize(u"@msg_decline", u"user \"%s\" decline you request"), who)});
  const auto onAnswer = [this, contact](MessageAnswer answer) {
    if (answer == MessageAnswer::kYes) NameNewContact(contact);
    app_.RedrawMap(true);
  };
  prompts_.Add({.text = FillName(Localize(u"@monitoring_confirm", u"user %s confirm you request"), who),
                .button1 = OkButton(),
                .onAnswer = onAnswer});
}

// The service may put a remark in brackets behind the login.
void TrOnlineClient::NameNewContact(const Contact& contact) {
  const std::u16string login = contact.login.substr(0, contact.login.rfind(u'('));
  std::optional<std::u16string> name = hooks.askContactName ? hooks.askContactName(login, contact.name) : std::nullopt;
  if (!name) return;
  if (name->empty()) name = contact.name.empty() ? login : contact.name;
  AddContact(login, *name, kPermitAll, contact.id);
  if (UserRecord* user = users_.AddUser(*name, KeyOf(contact.id), kContactsGroup)) {
    user->id = contact.id;
    user->nickname = login;
    user->SetFlagsAndMask(kPermitAll);
  }
  RequestContacts(contact.id);
}
