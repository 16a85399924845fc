#include "support/CommunityPeer.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr std::string_view kTag = "BB01";

navserv::Bytes Exchange(uint16_t port, const navserv::Bytes& packet) {
  const int link = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const sockaddr_in address{
      .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  navserv::Bytes answer;
  if (connect(link, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
    send(link, kTag.data(), kTag.size(), MSG_NOSIGNAL);
    send(link, packet.data(), packet.size(), MSG_NOSIGNAL);
    uint8_t block[4096];
    for (ssize_t size; (size = recv(link, block, sizeof block, 0)) > 0;)
      answer.insert(answer.end(), block, block + size);
  }
  close(link);
  return answer;
}

}  // namespace

CommunityPeer::CommunityPeer(navserv::Server& server, std::u16string_view login)
    : server_(server), identity_(IdentityOfLogin(login)) {}

std::vector<OnlineMessage> CommunityPeer::Send(std::string_view role, const OutgoingMessage& message) {
  const navserv::Bytes encoded[] = {message.Encode()};
  return MessagesOf(answers_.emplace_back(Exchange(server_.Port(role), MakePacket(identity_, encoded))));
}

std::vector<OnlineMessage> MessagesOf(ByteSpan packet) {
  std::vector<OnlineMessage> messages;
  ParsePacket(packet, [&](const OnlineMessage& message) { messages.push_back(message); });
  return messages;
}

SentMessages::SentMessages(navserv::Server& server, std::string_view role, std::u16string_view login)
    : exchanges(server.Exchanges(role)) {
  for (const navserv::Exchange& exchange : exchanges) {
    const ByteSpan packet = ByteSpan(exchange.received).subspan(std::min(kTag.size(), exchange.received.size()));
    if (IdentityOfPacket(packet) == IdentityOfLogin(login))
      std::ranges::copy(MessagesOf(packet), std::back_inserter(messages));
  }
}

std::vector<OnlineMessage> SentMessages::WithCode(MessageCode code) const {
  std::vector<OnlineMessage> found = messages;
  std::erase_if(found, [&](const OnlineMessage& message) { return message.code != code; });
  return found;
}
