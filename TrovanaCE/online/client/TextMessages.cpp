#include "online/client/TextMessages.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "online/client/PromptQueue.h"
#include "skin/TrResources.h"

using enum FieldId;
using Code = MessageCode;

namespace {

std::u16string FromLine(const std::u16string& sender) { return Localize(u"@p_from", u"from:") + sender + u'\n'; }

std::u16string NamesOf(std::span<const EventRecord> points, std::u16string_view ending) {
  std::u16string names;
  for (const EventRecord& point : points) names.append(point.Name()).append(ending);
  return names;
}

bool IsOnEarth(GeoPoint point) { return std::fabs(point.lat) <= 90 && std::fabs(point.lon) <= 180; }

}  // namespace

// ---- Text messages

bool TextMessages::Send(std::u16string_view recipient, std::u16string_view text, GeoPoint position, int32_t kind) {
  if (recipient.size() > OutgoingMessage::kLongestText8) {
    const size_t end = recipient.rfind(u';', OutgoingMessage::kLongestText8);
    return end != recipient.npos && Send(recipient.substr(0, end), text, position, kind) &&
           Send(recipient.substr(end + 1), text, position, kind);
  }
  OutgoingMessage message(Code::kText);
  message.Text8(kLogin, recipient).TextOrAbsent(kText, text).Int(kKind, kind).Position(position);
  if (!messages_.SendSoon(message)) return false;
  history.Add({OleNow(), Code::kText, std::u16string(recipient), std::u16string(text), true});
  (void)history.SaveNew();  // A failure is logged, and the next message or the program's end tries again.
  return true;
}

bool TextMessages::SendToUsers(std::span<const int32_t> ids, std::u16string_view text, GeoPoint position,
                               int32_t kind) {
  OutgoingMessage message(Code::kText);
  message.Array(kUser, sizeof(int32_t), BytesOf(ids)).TextOrAbsent(kText, text).Int(kKind, kind).Position(position);
  if (ids.empty() || !messages_.SendSoon(message)) return false;
  for (const int32_t id : ids) {
    const UserRecord* user = users_.FindById(id);
    if (user) history.Add({OleNow(), Code::kText, user->nickname, std::u16string(text), true});
  }
  (void)history.SaveNew();
  return true;
}

// Texts leave in the order of writing, so of those that are alike only the newest may still wait. A text to several contacts
// has a record for each.
bool TextMessages::IsWaiting(const HistoryRecord& record) const {
  size_t waiting = 0;
  ParsePacket(MakePacket({}, messages_.Unsent()), [&](const OnlineMessage& message) {
    if (message.code != Code::kText || message.Text(kText) != record.text) return;
    const auto ids = message.Array(kUser, sizeof(int32_t));
    waiting += ids ? RecordsOf<int32_t>(*ids).size() : 1;
  });
  const auto isNewer = [&](const HistoryRecord* other) {
    return other->isOutgoing && other->text == record.text && other->time > record.time;
  };
  return record.isOutgoing && waiting != 0 &&
         waiting > static_cast<size_t>(std::ranges::count_if(history.Select(), isNewer));
}

// The prompt names a contact as the user does, but the reply goes to the login: two contacts may have one name, and a
// conversation lists the messages by their login.
void TextMessages::OnText(const OnlineMessage& message) {
  constexpr int32_t kNoId = UserRecord::kNoId;
  std::u16string sender = message.Text(kLogin).value_or(u"");
  const std::u16string text = message.Text(kText).value_or(u"");
  const int32_t id = message.Int(kUser, FieldKind::kServerInt).value_or(kNoId);
  history.Add({OleNow(), Code::kText, sender, text, false});
  const UserRecord* user = id != kNoId ? users_.FindById(id) : users_.FindByNickname(sender);
  const std::u16string name = user ? user->GetDisplayName() : id != kNoId ? FormatWide(u"%d", id) : sender;
  if (user && !user->nickname.empty()) sender = user->nickname;
  const auto onAnswer = [this, recipient = sender.empty() ? name : sender](MessageAnswer answer) {
    if (answer != MessageAnswer::kNo) return app_.RedrawMap(true);
    app_.SendMessage(nullptr, recipient, false, nullptr);
  };
  prompts_.Add({FromLine(name).append(text), Localize(u"@g_ok", u"OK"), Localize(u"@g_reply", u"Reply"),
                message.Int(kKind).value_or(kPlainText), onAnswer});
}

// ---- Route offers

void TextMessages::OnRouteOffer(const OnlineMessage& message) {
  const auto records = message.Array(kRecords, sizeof(EventRecord));
  if (!records) return;
  const std::u16string sender = message.Text(kLogin).value_or(u""), text = message.Text(kText).value_or(u"");
  const std::vector<EventRecord> points = RecordsOf<EventRecord>(*records);
  history.Add({OleNow(), Code::kRouteOffer, sender, NamesOf(points, u";\n") + text, false});
  ShowRouteOffer(sender, points, text);
}

void TextMessages::ShowRouteOffer(const std::u16string& sender, std::span<const EventRecord> points,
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
       .button2 = Localize(u"@g_no", u"No"),
       .onAnswer = [this, sender, route](MessageAnswer answer) { OnRouteOfferAnswered(answer, sender, route); }});
}

void TextMessages::OnRouteOfferAnswered(MessageAnswer answer, const std::u16string& sender,
                                        std::span<const GeoPoint> points) {
  if (answer == MessageAnswer::kYes) app_.SetRouteFromPoints(points);
  messages_.Send(OutgoingMessage(Code::kAnswer).Text8(kLogin, sender).Int(kKind, answer == MessageAnswer::kYes));
}
