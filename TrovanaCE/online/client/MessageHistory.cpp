#include "online/client/MessageHistory.h"

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/WideString.h"
#include "platform/Files.h"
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

std::vector<const HistoryRecord*> MessageHistory::Select(std::optional<std::u16string_view> user) const {
  std::vector<const HistoryRecord*> records;
  for (const auto& entry : entries_) {
    if (entry && (!user || SameWord(entry->user, *user))) records.push_back(&*entry);
  }
  return records;
}

bool MessageHistory::Load(std::u16string_view path) {
  path_ = path;
  savedSize_ = 0;
  return LoadVersionedFile(path, kMagicAndVersion, file_, [&](ByteStream& stream) {
    entries_ = ReadCounted<decltype(entries_)>(stream, ReadEntry);
    savedCount_ = entries_.size();
    if (stream.Good()) savedSize_ = stream.Tell();
  });
}

bool MessageHistory::SaveNew() {
  const bool isSaved = savedSize_ != 0 && savedCount_ == entries_.size();
  return isSaved || path_.empty() || Append() || Save(path_);
}

// The count is written last, when the new records are on the disk. So a power cut can lose only those.
bool MessageHistory::Append() {
  MemoryByteStream added;
  for (size_t i = savedCount_; i < entries_.size(); ++i) WriteEntry(added, entries_[i]);
  const auto count = static_cast<uint32_t>(entries_.size());
  UtilFile file;
  if (savedSize_ == 0 || !file.OpenUpdate(path_) || file.Size() < savedSize_) return false;
  platform::MakePrivate(file.Stream());  // It may be an older program's, which let everybody read it.
  const bool isWritten = file.Seek(savedSize_) && file.Write(added.Bytes().data(), added.Size()) &&
                         platform::SyncFile(file.Stream()) && file.Seek(sizeof kMagicAndVersion) &&
                         file.Write(&count, sizeof count) && platform::SyncFile(file.Stream());
  if (!file.Close() || !isWritten) return false;
  savedCount_ = entries_.size();
  savedSize_ += added.Size();
  return true;
}

bool MessageHistory::Save(std::u16string_view path) {
  uint32_t size = 0;
  const bool isSaved = SaveVersionedFile(path, kMagicAndVersion, file_, [&](ByteStream& stream) {
    WriteCounted(stream, entries_, WriteEntry);
    size = stream.Tell();
  });
  if (isSaved && path == path_) {
    savedCount_ = entries_.size();
    savedSize_ = size;
  }
  return isSaved;
}
