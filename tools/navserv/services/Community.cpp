// Serves the seven channels of the community. They share one state, so what one program sends reaches the others.
#include <cstring>
#include <mutex>
#include <utility>

#include "navserv/Service.h"
#include "navserv/community/Office.h"
#include "navserv/community/People.h"
#include "navserv/community/RoadReports.h"

namespace navserv {
namespace {

namespace fs = std::filesystem;

constexpr size_t kErrorWordOffset = 8;

Bytes ReadPacket(Connection& client) {
  const uint32_t size = client.ReadWord();
  if (size < sizeof size) throw Hangup();
  Bytes packet = client.Read(size - sizeof size);
  const ByteSpan sizeWord = BytesOf<uint32_t>({&size, 1});
  packet.insert(packet.begin(), sizeWord.begin(), sizeWord.end());
  return packet;
}

class Community {
public:
  explicit Community(const fs::path& folder) : folder_(folder), reports_(folder / "reports.txt") {}

  void Serve(Connection& client, const std::string& channel);

private:
  // Handles the packet's messages. Returns the user's mail, which it has taken out of the mailbox.
  std::vector<Bytes> Answer(Visit& visit, ByteSpan packet);
  void PostCue(std::u16string_view login);

  const fs::path folder_;
  std::mutex mutex_;  // It guards the members below, and isn't held while a client is read or written.
  People people_;
  RoadReports reports_;
};

void Community::Serve(Connection& client, const std::string& channel) {
  const Bytes packet = ReadPacket(client);
  if (const uint32_t error = client.FaultCode()) {
    Bytes refusal = MakePacket({}, {});
    std::memcpy(&refusal[kErrorWordOffset], &error, sizeof error);
    return client.Write(refusal);
  }
  Visit visit{LoginOf(IdentityOfPacket(packet)), channel};
  const std::vector<Bytes> mail = Answer(visit, packet);
  visit.answers.insert(visit.answers.end(), mail.begin(), mail.end());
  try {
    client.Write(MakePacket({}, visit.answers));
  } catch (const Hangup&) {
    std::lock_guard lock(mutex_);
    std::vector<Bytes>& mailbox = people_.Mailbox(visit.login);
    mailbox.insert(mailbox.begin(), mail.begin(), mail.end());
  }
}

// Mail is attached to every reply, because a client uses the message channel only when it has something to send.
std::vector<Bytes> Community::Answer(Visit& visit, ByteSpan packet) {
  std::lock_guard lock(mutex_);
  people_.Welcome(visit, ReadTable(folder_ / "friends.txt"));
  ParsePacket(packet, [&](const OnlineMessage& message) {
    people_.Handle(visit, message);
    reports_.Handle(visit, message);
    HandleAtOffice(visit, message, folder_);
  });
  // A client that doesn't tell where it is has little to ask on "moni", and sees its friends all the same.
  if (visit.channel == "moni" || visit.channel == "dpoi") people_.TellPositions(visit);
  PostCue(visit.login);
  return std::exchange(people_.Mailbox(visit.login), {});
}

// Moves the messages of cue.bin, a packet that a test has prepared, into the mailbox of the user whom its header names.
void Community::PostCue(std::u16string_view login) {
  constexpr size_t kHeadSize = 52;
  const std::optional<Bytes> cue = ReadFile(folder_ / "cue.bin");
  if (!cue || cue->size() < kHeadSize || !people_.IsSameUser(LoginOf(IdentityOfPacket(*cue)), login)) return;
  for (ByteSpan rest = ByteSpan(*cue).subspan(kHeadSize); rest.size() >= sizeof(uint32_t);) {
    const size_t length = std::clamp<size_t>(RecordsOf<uint32_t>(rest.first(sizeof(uint32_t)))[0], 1, rest.size());
    people_.Mailbox(login).emplace_back(rest.begin(), rest.begin() + static_cast<ptrdiff_t>(length));
    rest = rest.subspan(length);
  }
  fs::remove(folder_ / "cue.bin");
}

}  // namespace

void AddCommunityServices(Services& services, const fs::path& folder) {
  const auto community = std::make_shared<Community>(folder);
  for (const std::string role : {"dpoi", "addp", "mess", "moni", "news", "sosa", "taxi"}) {
    services.push_back({role, "BB01", [community, role](Connection& client) { community->Serve(client, role); }});
  }
}

}  // namespace navserv
