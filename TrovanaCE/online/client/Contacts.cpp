#include "online/client/Contacts.h"

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "online/client/PromptQueue.h"
#include "platform/Clock.h"
#include "skin/TrResources.h"

using enum FieldId;
using Operation = ContactOperation;

namespace {

constexpr int32_t kNoId = UserRecord::kNoId;
constexpr uint32_t kRetryMs = 600'000;
constexpr std::u16string_view kGroup = u"All";

std::u16string KeyOf(int32_t id) { return FormatWide(u"%d", id); }

}  // namespace

// ---- Asking

// The service must know who may no longer see the car before it is told where the car is.
bool Contacts::Change(const OutgoingMessage& message) {
  if (!messages_.SendLater(message)) return false;
  messages_.WithdrawPosition();
  return isOutdated = true;  // The next step then reports the route anew.
}

bool Contacts::Request(std::u16string_view login, std::u16string_view myName, int32_t permissions) {
  return !login.empty() && messages_.IsEnabled() &&
         Change(OutgoingMessage(Operation::kRequest)
                    .Text(kLogin, login)
                    .TextOrAbsent(kName, myName)
                    .Int(kKind, permissions));
}

bool Contacts::Answer(const Contact& contact, std::u16string_view myName, int32_t permissions, bool accepted) {
  OutgoingMessage message(Operation::kAnswer);
  message.Text(kLogin, contact.login).Int(kKind, permissions).TextOrAbsent(kName, myName);
  return Change(message.IntIfSet(kUser, contact.id).Int(kVariant, accepted));
}

bool Contacts::Add(std::u16string_view login, std::u16string_view name, int32_t id) {
  if (name.empty() || (login.empty() && id == kNoId)) return false;
  return Change(OutgoingMessage(Operation::kAdd)
                    .TextOrAbsent(kLogin, login)
                    .Text(kName, name)
                    .Int(kKind, kPermitAll)
                    .IntIfSet(kUser, id));
}

bool Contacts::Delete(int32_t id) { return Change(OutgoingMessage(Operation::kDelete).Int(kUser, id)); }

bool Contacts::Grant(int32_t id, int32_t permissions) {
  return Change(OutgoingMessage(Operation::kGrant).Int(kUser, id).Int(kKind, permissions));
}

bool Contacts::Update(const UserRecord& user, uint32_t changes) {
  if (changes == 0) return false;
  OutgoingMessage message(Operation::kUpdate);
  message.Int(kUser, user.id);
  if (changes & kChangedName) message.Text(kName, user.name);
  if (changes & kChangedFlags) message.Int(kKind, user.flags);
  if (changes & kChangedAvatar) message.Int(kAvatar, user.isWoman);
  return Change(message);
}

bool Contacts::Fetch(int32_t id) {
  fetchedTick_ = platform::TickCount();
  OutgoingMessage message(MessageCode::kContact);
  message.IntIfSet(kUser, id).Int(kOperation, static_cast<int32_t>(Operation::kList));
  return messages_.Send(message, MsgClient::kDropIdentical);
}

bool Contacts::FetchOwnId() { return messages_.Send(OutgoingMessage(Operation::kOwnId), MsgClient::kDropIdentical); }

bool Contacts::ForwardData(ByteSpan data) {
  return messages_.Send(OutgoingMessage(Operation::kForwardData).Int(kVariant, 0).Blob(kData, data));
}

void Contacts::Poll(bool withObjects) {
  if (users.IsEmpty() && platform::TickCount() - fetchedTick_ > kRetryMs) Fetch();
  OutgoingMessage operators(Operation::kOperators);
  if (withObjects) operators.Int(kKind, kObjectUpdates);
  messages_.Send(operators, MsgClient::kDropIdentical);
}

// What the user sees of it was only a wish.
void Contacts::OnChangeRefused() {
  isOutdated = true;
  users.ReplaceWithNext();
  Fetch();
}

void Contacts::Forget() {
  users.Clear();
  ownId = kNoId;
}

// ---- Being asked

void Contacts::OnMessage(const OnlineMessage& message) {
  const Contact contact{message.Text(kLogin).value_or(u""),
                        message.Text(kName).value_or(u""),
                        message.Int(kUser, FieldKind::kInt).value_or(kNoId),
                        {message.encoded.begin(), message.encoded.end()}};
  const std::optional<int32_t> flags = message.Int(kKind);
  switch (static_cast<Operation>(message.Int(kOperation).value_or(0))) {
    case Operation::kRequest:
      return AskAboutRequest(contact, static_cast<uint32_t>(flags.value_or(kPermitAll)));
    case Operation::kAnswer:
      return ShowAnswer(contact, message.Text(kText).value_or(u""), flags.value_or(0) > 0);
    case Operation::kDelete:
      return OnDeletedByUser(contact.id);
    case Operation::kList:
      return OnRecord(contact, message);
    case Operation::kOwnId:
      ownId = contact.id;
      return;
    default:
      return;
  }
}

// The low half of the flags holds what the contact has granted, and the high half what they have been granted.
void Contacts::OnRecord(const Contact& contact, const OnlineMessage& message) {
  constexpr uint32_t kUnknownHalf = 0xFFFF;
  // A record that comes while a change waits is older than that. The next list will have both.
  if (contact.id == kNoId || messages_.HasUnsent(MessageCode::kContact)) return;
  const std::u16string& name = contact.name.empty() ? contact.login : contact.name;
  UserRecord* user = users.AddUser(name, KeyOf(contact.id), kGroup, UsersList::kReplaceOnce);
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

void Contacts::OnPosition(const OnlineMessage& message) {
  const WirePosition position{message.Int(kLatitude).value_or(0), message.Int(kLongitude).value_or(0)};
  const PositionReport report{.flags = static_cast<uint32_t>(message.Int(kKind).value_or(0)),
                              .time = message.Real(kTime).value_or(0),
                              .shownTime = message.Real(kSecondTime).value_or(0),
                              .point = position.ToGeo()};
  const int32_t id = message.Int(kUser, FieldKind::kInt).value_or(kNoId);
  if (const auto key = message.Text(kUser)) {
    users.UpdatePositionByKey(*key, report);
  } else if (id != kNoId) {
    users.UpdatePositionById(id, report);
  }
}

void Contacts::OnDeletedByUser(int32_t id) {
  const UserRecord* user = users.FindById(id);
  if (!user) return;
  const auto notice = Localize(u"@monitoring_user_deleted_from_contact_list", u"user %s deleted you from contact list");
  prompts_.Add({FillName(notice, user->GetDisplayName())});
  users.RemoveById(id);
}

// ---- The handshake

void Contacts::ShowRequest(std::u16string_view login, std::u16string_view name, int32_t id, uint32_t flags) {
  AskAboutRequest({std::u16string(login), std::u16string(name), id}, flags);
}

void Contacts::AskAboutRequest(const Contact& contact, uint32_t flags) {
  Contact named = contact;
  if (named.name.empty()) named.name = named.login;
  // Anybody may call themselves Mira, and only the login tells who it is. It comes first, or a long name would hide it.
  const bool isEnough = named.login.empty() || SameWord(named.name, named.login);
  const std::u16string who = isEnough ? named.name : FormatWide(u"%s (%s)", named.login, named.name);
  std::u16string text = FillName(Localize(u"@msg_can_add", u"user \"%s\" want add you to his contact list"), who);
  if (flags & kPermitPosition) text += u", " + Localize(u"@and_show_my_pos_on_map", u"and let to show itself on map");
  Keep(named.question);
  prompts_.Add({.text = text,
                .button1 = Localize(u"@g_ok", u"OK"),
                .button2 = Localize(u"@g_no", u"No"),
                .onAnswer = [this, named](MessageAnswer answer) { OnRequestAnswered(answer, named); }});
}

void Contacts::OnRequestAnswered(MessageAnswer answer, const Contact& contact) {
  if (answer != MessageAnswer::kYes) {
    Answer(contact, app_.GetMonitoringNickname(), 0, false);
  } else if (const auto grant = askPermission ? askPermission(contact.name) : std::nullopt) {
    Answer(contact, grant->myName, grant->permissions, true);
    Add(contact.login, contact.name, contact.id);
    Fetch();
  }
  Close(contact.question);
  app_.RedrawMap(true);
}

void Contacts::ShowAnswer(const Contact& contact, std::u16string_view text, bool accepted) {
  const std::u16string who = text.empty() ? FormatWide(u"\"%s\" %s", contact.name, contact.login)
                                          : FormatWide(u"\"%s\", %s(%s)", contact.name, contact.login, text);
  if (!accepted) return prompts_.Add({FillName(Localize(u"@msg_decline", u"user \"%s\" decline you request"), who)});
  const auto onAnswer = [this, contact](MessageAnswer answer) {
    if (answer == MessageAnswer::kYes) NameNew(contact);
    Fetch(contact.id);  // They may see the user from now on, also when they weren't added.
    Close(contact.question);
    app_.RedrawMap(true);
  };
  Keep(contact.question);
  prompts_.Add({.text = FillName(Localize(u"@monitoring_confirm", u"user %s confirm you request"), who),
                .button1 = Localize(u"@g_ok", u"OK"),
                .onAnswer = onAnswer});
}

// The service may put a remark in brackets behind the login.
void Contacts::NameNew(const Contact& contact) {
  const std::u16string login = contact.login.substr(0, contact.login.rfind(u'('));
  std::optional<std::u16string> name = askName ? askName(login, contact.name) : std::nullopt;
  if (!name) return;
  if (name->empty()) name = contact.name.empty() ? login : contact.name;
  Add(login, *name, contact.id);
  if (UserRecord* user = users.AddUser(*name, KeyOf(contact.id), kGroup)) {
    user->id = contact.id;
    user->nickname = login;
    user->SetFlagsAndMask(kPermitAll);
  }
}

// ---- Questions that are still open

void Contacts::PutQuestions(const ClientIdentity& user) {
  user_ = user;
  const std::vector<uint8_t> packet = MakePacket(user, questions.Of(user));
  ParsePacket(packet, [this](const OnlineMessage& message) { OnMessage(message); });
}

void Contacts::Keep(const std::vector<uint8_t>& question) {
  MessageFile::Messages open = questions.Of(user_);
  if (question.empty() || std::ranges::count(open, question) != 0) return;
  if (open.size() == PromptQueue::kCapacity) open.erase(open.begin());
  open.push_back(question);
  questions.Set(user_, open);
}

// The end of the program closes the screens of an answer, too.
void Contacts::Close(const std::vector<uint8_t>& question) {
  if (GetCoreContext().quit) return;
  MessageFile::Messages open = questions.Of(user_);
  if (std::erase(open, question) != 0) questions.Set(user_, open);
}
