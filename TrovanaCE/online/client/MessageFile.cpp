#include "online/client/MessageFile.h"

#include <algorithm>

#include "core/TrApp.h"

void MessageFile::Load(std::u16string_view path) {
  path_ = path;
  std::vector<uint8_t> packets;
  if (!file_.Load(path_, packets)) return;
  for (ByteSpan rest = packets; !rest.empty();) {
    const ByteSpan packet = FirstPacket(rest);
    ParsePacket(packet, [&](const OnlineMessage& message) {
      messages_[IdentityOfPacket(packet)].emplace_back(message.encoded.begin(), message.encoded.end());
    });
    rest = rest.subspan(packet.size());
  }
  if (Pack() != packets) file_.Refuse();
}

MessageFile::Messages MessageFile::Of(const ClientIdentity& user) const {
  const auto found = messages_.find(user);
  return found == messages_.end() ? Messages() : found->second;
}

MessageFile::Messages MessageFile::OfAll() const {
  Messages all;
  for (const auto& [user, messages] : messages_) std::ranges::copy(messages, std::back_inserter(all));
  return all;
}

void MessageFile::Set(const ClientIdentity& user, const Messages& messages) {
  messages_[user] = messages;
  if (!Save()) GetApp().SetSettingsChanged();
}

bool MessageFile::Save() {
  const std::vector<uint8_t> packets = Pack();
  if (path_.empty()) return true;
  if (!packets.empty()) return file_.Save(path_, packets.data(), packets.size());
  file_.Delete(path_);
  return true;
}

std::vector<uint8_t> MessageFile::Pack() const {
  std::vector<uint8_t> packets;
  for (const auto& [user, messages] : messages_) {
    if (!messages.empty()) std::ranges::copy(MakePacket(user, messages), std::back_inserter(packets));
  }
  return packets;
}
