#include "TrUtils/files/UserFile.h"

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"

namespace {

bool Holds(std::u16string_view path, const void* data, size_t size) {
  UtilFile file;
  std::vector<uint8_t> held(size);
  if (!file.OpenRead(path) || file.Size() != size || !file.ReadExact(held.data(), size)) return false;
  platform::MakePrivate(file.Stream());  // It may be an older program's, which let everybody read it.
  return std::equal(held.begin(), held.end(), static_cast<const uint8_t*>(data));
}

}  // namespace

bool UserFile::Load(std::u16string_view path, std::vector<uint8_t>& bytes) {
  path_ = path;
  const bool isRead = ReadWholeFile(path, bytes);
  wasUnread_ |= !isRead;
  isKnown_ = !wasUnread_;
  platform::FileEntry entry;
  if (!isRead && platform::FindEntry(path, entry)) Refuse();
  return isRead;
}

std::optional<std::string> UserFile::LoadText(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  return Load(path, bytes) ? std::optional(std::string(bytes.begin(), bytes.end())) : std::nullopt;
}

void UserFile::Refuse() {
  isKnown_ = false;
  LogPrintf("'%s' can't be read", WcsToMb(path_).c_str());
}

bool UserFile::Take(std::optional<uint32_t> lostLines) {
  if (!lostLines) {
    Refuse();
  } else if (*lostLines != 0) {
    isKnown_ = false;
    LogPrintf("'%s' has %u lines that can't be read", WcsToMb(path_).c_str(), *lostLines);
  }
  return lostLines.has_value();
}

bool UserFile::Save(std::u16string_view path, const void* data, size_t size) {
  // Closing a menu saves all that its screens may have changed, and each write makes the map wait for the disk.
  if (Holds(path, data, size)) {
    isKnown_ = true;
    wasUnread_ = false;
    return true;
  }
  UtilFile file;
  if (!file.OpenWrite(path, UtilFile::kOwnerOnly)) {
    LogPrintf("Saving '%s' failed: it can't be created", WcsToMb(path).c_str());
    return false;
  }
  file.Write(data, size);
  // The new file is on the disk before the old one is touched. So a full disk shows in time, and a card on which the old one
  // can only be moved has no file in its place for a moment at most.
  if (!isKnown_ && file.Flush()) {
    if (!platform::SyncFile(file.Stream())) {
      LogPrintf("Saving '%s' failed", WcsToMb(path).c_str());
      return false;
    }
    if (!KeepOld(path)) return false;
    isKnown_ = true;
    wasUnread_ = false;
  }
  if (!file.Close()) return false;
  platform::SyncFolder(PathFolder(path));
  return true;
}

void UserFile::Delete(std::u16string_view path) {
  if (isKnown_ && platform::DeleteFile(path)) platform::SyncFolder(PathFolder(path));
}

// The old file stays in its place too, so that a power cut leaves one there.
bool UserFile::KeepOld(std::u16string_view path) {
  platform::FileEntry old;
  if (!platform::FindEntry(path, old) || old.size == 0) return true;
  // It may hold anything, even a password.
  if (const platform::File file(platform::OpenFile(path, "rb")); file) platform::MakePrivate(file.get());
  // The oldest copies are the most likely to hold what the user has lost, so only the last one is ever replaced.
  for (char16_t number = u'1'; number <= u'9'; ++number) {
    const std::u16string kept = std::u16string(path) + u".bad" + number;
    if (number == u'9') platform::DeleteFile(kept);
    if (!platform::KeepFileAs(path, kept)) continue;
    LogPrintf("'%s' wasn't read in full and was kept as '%s'", WcsToMb(path).c_str(), WcsToMb(kept).c_str());
    return true;
  }
  LogPrintf("Saving '%s' failed: what it holds can't be kept", WcsToMb(path).c_str());
  return false;
}
