// Simulates another user of a test server's community, without running a program. It sends the test's messages at once.
//
//   CommunityPeer bob(server, u"bob");
//   bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(FieldId::kLogin, u"ann").Text(FieldId::kText, u"Hello"));
//   for (const OnlineMessage& message : bob.Poll()) ...
#pragma once

#include <list>

#include "TrUtils/wire/OnlinePacket.h"
#include "navserv/Server.h"

class CommunityPeer {
public:
  CommunityPeer(navserv::Server& server, std::u16string_view login);

  // Runs one exchange on the channel with this role. The returned messages stay valid as long as the peer.
  std::vector<OnlineMessage> Send(std::string_view role, const OutgoingMessage& message);
  // Fetches the peer's mail and the positions of its contacts.
  std::vector<OnlineMessage> Poll() { return Send("moni", OutgoingMessage(ContactOperation::kOperators)); }

private:
  navserv::Server& server_;
  ClientIdentity identity_;
  std::list<navserv::Bytes> answers_;
};

// The returned messages point into the packet.
std::vector<OnlineMessage> MessagesOf(ByteSpan packet);

// Collects the messages that a user has sent on one channel of a recording server, oldest first.
struct SentMessages {
  SentMessages(navserv::Server& server, std::string_view role, std::u16string_view login);
  SentMessages(const SentMessages&) = delete;

  std::vector<OnlineMessage> WithCode(MessageCode code) const;

  std::vector<navserv::Exchange> exchanges;
  std::vector<OnlineMessage> messages;  // They point into the exchanges.
};
