// Any bytes as an answer of the community's service, with every prompt answered, and as each of the client's files.
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/HistoryLog.h"
#include "online/client/Driver.h"
#include "support/TempDevice.h"

namespace {

// Random bytes seldom make a well-formed message, so here they only choose its code and its fields.
OutgoingMessage MessageOf(ByteSpan bytes) {
  OutgoingMessage message(static_cast<MessageCode>(bytes.empty() ? 0 : bytes[0] % 52));
  for (size_t at = 1; at + 3 <= bytes.size();) {
    const auto id = static_cast<FieldId>(bytes[at] % 72);
    const uint8_t kind = bytes[at + 1];
    const ByteSpan data =
        bytes.subspan(at + 3).first(std::min<size_t>(bytes[at + 2] * (kind & 0x80 ? 4 : 1), bytes.size() - at - 3));
    at += 3 + data.size();
    constexpr uint32_t kElementSizes[] = {0, 4, 8, 12, 16, 24, 280, 1};
    const std::vector<char16_t> text = RecordsOf<char16_t>(data);
    uint64_t word = 0;
    std::copy_n(data.begin(), std::min(data.size(), sizeof word), reinterpret_cast<uint8_t*>(&word));
    switch (kind % 8) {
      case 0:
        message.Word(id, FieldKind::kInt, word);
        break;
      case 1:
        message.Word(id, FieldKind::kServerInt, word);
        break;
      case 2:
        message.Word(id, FieldKind::kReal, word);
        break;
      case 3:
        message.Text(id, {text.data(), text.size()});
        break;
      case 4:
        message.Text8(id, {text.data(), text.size()});
        break;
      case 5:
        message.Array(id, kElementSizes[kind >> 3 & 7], data);
        break;
      default:
        message.Blob(id, data);
    }
  }
  return message;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static TempDevice device;
  static HistoryLogger logger{false};
  constexpr std::u16string_view kFiles[] = {u"messhistory.txt", u"profile.dat", u"zones.dat",
                                            u"operators.txt",   u"unsent.dat",  u"questions.dat"};
  if (size == 0) return 0;
  const ByteSpan bytes(data + 1, size - 1);
  const size_t choice = data[0] % 16;
  const std::u16string file = choice < std::size(kFiles) ? ProgramPath(kFiles[choice]) : u"";
  if (!file.empty() && !WriteWholeFile(file, bytes.data(), bytes.size())) std::abort();

  TaskScheduler root;
  SrvProtProcessManager manager(root, logger);
  Driver driver(manager, u"ann");
  driver.client.SetServiceMask(0xFFFF);
  driver.client.contacts.users.AddUser(u"Bob", u"1", u"All")->id = 1;
  driver.client.backup.Request(u"");
  driver.grant = ContactGrant{kPermitAll, u"Ann"};
  driver.answer = data[0] & 0x80 ? MessageAnswer::kYes : MessageAnswer::kNo;
  if (!file.empty()) {
    platform::DeleteFile(file);
  } else if (choice < 8) {
    ParsePacket(bytes, [&](const OnlineMessage& message) { driver.client.Dispatch(message); });
  } else {
    driver.Receive(MessageOf(bytes));
  }
  driver.prompts.Start();
  return 0;
}
