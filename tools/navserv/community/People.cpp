#include "navserv/community/People.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"

namespace navserv {
namespace {

using enum FieldId;
using Operation = ContactOperation;

constexpr int32_t kFirstId = 1001;
constexpr int32_t kPlainText = 20;
// Programs report every minute. Whoever has been silent for so long has stopped sharing, and their last place is forgotten.
constexpr double kSilentDays = 5.0 / (24 * 60);

// Shortens a login to what a packet's header can carry.
std::u16string IdentityOf(std::u16string_view login) {
  const std::u16string identity = LoginOf(IdentityOfLogin(login));
  return identity.empty() ? u"guest" : identity;
}

OutgoingMessage RouteOffer(const PlayedFriend& from) {
  EventRecord place{from.round.front()};
  place.SetName(from.meetingPlace);
  OutgoingMessage offer(MessageCode::kRouteOffer);
  return offer.Text(kLogin, from.login)
      .Text(kText, from.invitation)
      .Array(kRecords, sizeof place, BytesOf<EventRecord>({&place, 1}));
}

}  // namespace

// ---- Finding users

People::User& People::Named(std::u16string_view login) {
  const std::u16string identity = IdentityOf(login);
  for (User& user : users_) {
    if (SameWord(user.login, identity)) return user;
  }
  return users_.emplace_back(kFirstId + static_cast<int32_t>(users_.size()), identity);
}

People::User* People::WithId(int32_t id) {
  return id >= kFirstId && id - kFirstId < std::ssize(users_) ? &users_[id - kFirstId] : nullptr;
}

People::User* People::OtherParty(const OnlineMessage& message) {
  if (User* user = WithId(message.Int(kUser).value_or(0))) return user;
  const auto login = message.Text(kLogin);
  return login ? &Named(*login) : nullptr;
}

// A reply is addressed to the name that its writer saw, which is the name of a contact or a login.
std::vector<People::User*> People::Recipients(const User& sender, const OnlineMessage& message) {
  std::vector<User*> recipients;
  for (const int32_t id : RecordsOf<int32_t>(message.Array(kUser, sizeof(int32_t)).value_or(ByteSpan()))) {
    if (User* user = WithId(id)) recipients.push_back(user);
  }
  const std::u16string name = message.Text(kLogin).value_or(u"");
  if (name.empty()) return recipients;
  for (const auto& [id, contact] : sender.contacts) {
    if (contact.name == name || FormatWide(u"%d", id) == name) return {WithId(id)};
  }
  return {&Named(name)};
}

// ---- Visits

void People::Welcome(const Visit& visit, std::span<const Row> friends) {
  User& me = Named(visit.login);
  for (const Row& row : friends) {
    User& user = Named(row.Text(0));
    user.played.emplace(row);
    const bool isNew = user.messagesFrom.try_emplace(me.id, 0).second;
    if (!isNew || &user == &me) continue;
    user.grants[me.id] = kPermitAll;
    me.contacts[user.id] = {user.played->name, user.played->isWoman};
  }
}

void People::Handle(Visit& visit, const OnlineMessage& message) {
  User& me = Named(visit.login);
  if (message.code == MessageCode::kContact) return OnContactMessage(visit, me, message);
  if (message.code == MessageCode::kPosition) me.heardTime = OleNow();
  if (message.code == MessageCode::kPosition && message.Position().IsSet()) {
    me.report = {message.Position(), OleNow(), message.Int(kKind).value_or(0), message.Int(kSpeed).value_or(0)};
  }
  if (message.code != MessageCode::kText) return;
  for (User* recipient : Recipients(me, message)) {
    Deliver(me, *recipient, message.Text(kText).value_or(u""), message.Int(kKind).value_or(kPlainText));
  }
}

void People::TellPositions(Visit& visit) {
  const User& me = Named(visit.login);
  for (const auto& [id, contact] : me.contacts) {
    const User& other = *WithId(id);
    if (!other.played && OleNow() - other.heardTime > kSilentDays) continue;
    const Report report =
        other.played ? Report{other.played->PositionAt(TimeNow()), OleNow(), kReportHasFix, other.played->speedKmh}
                     : other.report;
    if (!(other.GrantTo(me) & kPermitPosition) || !report.point.IsSet()) continue;
    OutgoingMessage message(MessageCode::kPosition);
    message.Int(kUser, id).Position(report.point).Real(kTime, report.time).Real(kSecondTime, report.time);
    visit.Answer(message.Int(kKind, report.flags).Int(kSpeed, report.speedKmh));
  }
}

// ---- Messages

void People::Deliver(User& from, User& to, std::u16string_view text, int32_t kind) {
  if (!to.played) {
    OutgoingMessage message(MessageCode::kText);
    message.Text(kLogin, from.login).Text(kText, text).Int(kKind, kind);
    if (to.contacts.contains(from.id)) message.Word(kUser, FieldKind::kServerInt, from.id);
    return to.Post(message);
  }
  if (from.played) return;
  const bool invites =
      ++to.messagesFrom[from.id] % 2 == 0 && !to.played->invitation.empty() && !to.played->round.empty();
  invites ? from.Post(RouteOffer(*to.played)) : Deliver(to, from, to.played->answer, kPlainText);
}

// ---- Contacts

// Who isn't a contact asks for nothing, which an absent field wouldn't tell.
OutgoingMessage People::ContactRecord(const User& me, const User& other) {
  const auto known = me.contacts.find(other.id);
  const Contact contact = known != me.contacts.end() ? known->second : Contact{.name = other.login, .wanted = -1};
  OutgoingMessage record(Operation::kList);
  record.Int(kUser, other.id).Text(kName, contact.name).Text(kLogin, other.login);
  return record.Int(kKind, other.GrantTo(me) | me.GrantTo(other) << 16)
      .Int(kAvatar, contact.isWoman)
      .Word(kCode, FieldKind::kInt, static_cast<uint32_t>(contact.wanted));
}

void People::OnContactMessage(Visit& visit, User& me, const OnlineMessage& message) {
  const auto operation = static_cast<Operation>(message.Int(kOperation).value_or(0));
  User* other = OtherParty(message);
  if (operation == Operation::kOwnId) {
    visit.Answer(OutgoingMessage(Operation::kOwnId).Int(kUser, me.id));
  } else if (operation == Operation::kList) {
    for (const auto& [id, contact] : me.contacts) {
      if (!other || other->id == id) visit.Answer(ContactRecord(me, *WithId(id)));
    }
    // Whoever sees the user is listed, too, or they could not be stopped.
    for (const auto& [id, granted] : me.grants) {
      const bool isMeant = !other || other->id == id;
      if (isMeant && granted != 0 && !me.contacts.contains(id)) visit.Answer(ContactRecord(me, *WithId(id)));
    }
  } else if (other && other != &me) {
    OnContactChange(me, *other, operation, message);
  }
}

void People::OnContactChange(User& me, User& other, ContactOperation operation, const OnlineMessage& message) {
  const std::optional<std::u16string> name = message.Text(kName);
  const int32_t flags = message.Int(kKind).value_or(0) & kPermitAll;
  switch (operation) {
    case Operation::kRequest:
      return Request(me, other, name.value_or(u""), flags);
    case Operation::kAnswer:
      return AnswerRequest(me, other, name.value_or(u""),
                           message.Int(kVariant) == 1 ? std::optional(flags) : std::nullopt);
    case Operation::kAdd:
      me.contacts[other.id] = {name.value_or(other.login), other.played && other.played->isWoman, flags};
      return;
    case Operation::kDelete:
      me.contacts.erase(other.id);
      me.grants.erase(other.id);
      other.grants.erase(me.id);
      if (other.contacts.erase(me.id) > 0) other.Post(OutgoingMessage(Operation::kDelete).Int(kUser, me.id));
      return;
    case Operation::kUpdate:
      if (!me.contacts.contains(other.id)) return;
      if (name) me.contacts[other.id].name = *name;
      if (message.Int(kKind)) me.contacts[other.id].wanted = flags;
      if (const auto avatar = message.Int(kAvatar)) me.contacts[other.id].isWoman = *avatar > 0;
      return;
    case Operation::kGrant:
      me.grants[other.id] = flags;
      if (other.contacts.contains(me.id)) other.Post(ContactRecord(other, me));
      return;
    default:
      return;
  }
}

void People::Request(User& me, User& other, std::u16string_view myName, int32_t offered) {
  me.offers[other.id] = offered;
  if (other.played) return AnswerRequest(other, me, other.played->name, kPermitAll);
  other.Post(OutgoingMessage(Operation::kRequest)
                 .Text(kLogin, me.login)
                 .Text(kName, myName)
                 .Int(kUser, me.id)
                 .Int(kKind, offered));
}

// An answer to a request that was never made grants nothing.
void People::AnswerRequest(User& me, User& asker, std::u16string_view myName, std::optional<int32_t> granted) {
  const auto offer = asker.offers.extract(me.id);
  if (!offer) return;
  if (granted) {
    asker.grants[me.id] = offer.mapped();
    me.grants[asker.id] = *granted;
  }
  // The client takes any flags above 0 as a yes; the contact's record then tells what was really granted.
  const int32_t flags = granted ? std::max(*granted, 1) : 0;
  asker.Post(OutgoingMessage(Operation::kAnswer)
                 .Text(kLogin, me.login)
                 .Text(kName, myName)
                 .Int(kUser, me.id)
                 .Int(kKind, flags));
}

}  // namespace navserv
