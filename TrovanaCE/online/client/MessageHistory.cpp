#include "online/client/MessageHistory.h"

#include "TrUtils/text/WideString.h"
#include "poidata/users/VersionedFile.h"

namespace {

constexpr uint32_t kMagicAndVersion[] = {0xFF00FF00, 2};
constexpr uint8_t kPresent = 1;

std::optional<HistoryRecord> ReadEntry(ByteStream& stream) {
  if (stream.Get<uint8_t>() != kPresent) return std::nullopt;
  HistoryRecord record;
  stream.ReadValue(record.code);
  stream.ReadValue(record.time);
  record.isOutgoing = stream.Get<uint8_t>() != 0;
  stream.ReadText(record.user);
  stream.ReadText(record.text);
  return record;
}

void WriteEntry(ByteStream& stream, const std::optional<HistoryRecord>& entry) {
  stream.WriteValue<uint8_t>(entry ? kPresent : 0);
  if (!entry) return;
  stream.WriteValue(entry->code);
  stream.WriteValue(entry->time);
  stream.WriteValue<uint8_t>(entry->isOutgoing);
  stream.WriteText(entry->user);
  stream.WriteText(entry->text);
}

}  // namespace

void MessageHistory::Add(HistoryRecord record) {
  entries_.emplace_back(std::move(record));
  // A failure is logged, and the next message or the program's end tries again.
  if (!path_.empty()) (void)Save(path_);
}

std::vector<const HistoryRecord*> MessageHistory::Select(std::optional<std::u16string_view> user) const {
  std::vector<const HistoryRecord*> records;
  for (const auto& entry : entries_) {
    if (entry && (!user || SameWord(entry->user, *user))) records.push_back(&*entry);
  }
  return records;
}

bool MessageHistory::Load(std::u16string_view path) {
  path_ = path;
  return LoadVersionedFile(path, kMagicAndVersion, file_,
                           [&](ByteStream& stream) { entries_ = ReadCounted<decltype(entries_)>(stream, ReadEntry); });
}

bool MessageHistory::Save(std::u16string_view path) {
  return SaveVersionedFile(path, kMagicAndVersion, file_,
                           [&](ByteStream& stream) { WriteCounted(stream, entries_, WriteEntry); });
}
