#include "online/client/Backup.h"

#include "core/TrApp.h"
#include "online/client/PromptQueue.h"

using enum FieldId;
using Code = MessageCode;

bool Backup::Upload(std::u16string_view name, ByteSpan data) {
  return !data.empty() &&
         messages_.SendSoon(
             OutgoingMessage(Code::kBackupUpload).Text8(kUser, identity_).Text8(kText, name).Blob(kData, data));
}

bool Backup::Request(std::u16string_view name) {
  if (!messages_.SendSoon(OutgoingMessage(Code::kBackupItem).Text8(kUser, identity_).Text8(kText, name))) return false;
  asked_.emplace(name);
  return true;
}

void Backup::OnItem(const OnlineMessage& message) {
  const std::u16string name = message.Text(kText).value_or(u"");
  const auto asked = asked_.find(name);
  if (asked == asked_.end() || message.Text(kUser).value_or(identity_) != identity_) return;
  asked_.erase(asked);
  app_.SaveBackupItem(name, message.Blob(kData).value_or(ByteSpan()));
}

void Backup::Forget() {
  messages_.Withdraw(Code::kBackupUpload);
  messages_.Withdraw(Code::kBackupItem);
  asked_.clear();
}

// An item that was asked for answers for itself, unless nothing has come.
void Backup::OnExchanged(std::span<const MessageCode> sent, ExchangeResult result) {
  const auto carried = [&](Code code) { return std::ranges::count(sent, code) > 0; };
  const bool isAccepted = result == ExchangeResult::kAccepted;
  if (!carried(Code::kBackupUpload) && (isAccepted || !carried(Code::kBackupItem))) return;
  if (!isAccepted) Forget();
  const std::u16string text = isAccepted ? u"@say_data_send_succes" : u"@say_server_connection_off";
  // An exchange may fail in the middle of something else.
  if (result == ExchangeResult::kFailed || prompts_.IsShowing()) return prompts_.Add({text});
  app_.ShowMessage(text);
}
