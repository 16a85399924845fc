#include "online/client/MessageHistory.h"

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "platform/Files.h"
#include "poidata/users/VersionedFile.h"

namespace {

constexpr uint32_t kMagicAndVersion[] = {0xFF00FF00, 2};
constexpr uint8_t kPresent = 1;

std::u16string UsualPath() { return ProgramPath(u"messhistory.txt"); }

// A login may have letters that no file name can have.
std::u16string OwnPath(const ClientIdentity& user) {
  std::u16string name = u"messhistory-";
  for (const char letter : user) name += letter ? FormatWide(u"%02x", static_cast<uint8_t>(letter)) : u"";
  return ProgramPath(name + u".txt");
}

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

void MessageHistory::Open(const ClientIdentity& user) {
  user_ = user;
  FileRecord own;
  Load(GetFileRecord(OwnPath(user), own) ? OwnPath(user) : UsualPath());
}

void MessageHistory::ChangeUser(const ClientIdentity& user) {
  FileRecord usual, own;
  const bool isFirst = user_ == ClientIdentity() && path_ == UsualPath() && !GetFileRecord(OwnPath(user), own);
  if (isFirst) {
    user_ = user;
    return;
  }
  const bool isSaved = SaveNew();
  if (path_ == UsualPath() && GetFileRecord(path_, usual)) {
    if (!isSaved || !platform::MoveFile(path_, OwnPath(user_)))
      LogText("The old user's messages could not be put away");
    platform::SyncFolder(GetProgramDir());
  }
  *this = MessageHistory();
  user_ = user;
  Load(OwnPath(user));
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
