#include "TrUtils/files/UtilFile.h"

#include <algorithm>
#include <cstdarg>
#include <span>

#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"

namespace {

// "skin.xml" is written as "skin._xml". While somebody else is saving the same file, and so has that name, the next
// one is tried: each save is then whole, and the last one stays.
std::u16string TemporaryName(std::u16string_view path, int attempt) {
  std::u16string name = WithExtension(path, u"._");
  const std::u16string_view extension = PathExtension(path);
  if (!extension.empty()) name += extension.substr(1);
  if (attempt > 0) name += static_cast<char16_t>(u'0' + attempt);
  return name;
}

uint32_t Clamp32(int64_t value) { return static_cast<uint32_t>(std::clamp<int64_t>(value, 0, UINT32_MAX)); }

}  // namespace

UtilFile& UtilFile::operator=(UtilFile&& other) noexcept {
  if (this == &other) return *this;
  Discard();
  file_ = std::move(other.file_);
  path_ = std::move(other.path_);
  temporary_ = std::move(other.temporary_);
  readOnly_ = other.readOnly_;
  failed_ = other.failed_;
  return *this;
}

UtilFile::~UtilFile() { Discard(); }

bool UtilFile::Open(std::u16string_view path, const char* mode) {
  (void)Close();  // A caller that needs the outcome closes the previous file itself.
  if (!path.empty()) path_ = std::u16string(path);
  failed_ = false;
  readOnly_ = mode[0] == 'r' && mode[2] != '+';
  file_.reset(platform::OpenFile(path_, mode));
  return IsOpen();
}

bool UtilFile::OpenRead(std::u16string_view path) { return Open(path, "rb"); }
bool UtilFile::OpenUpdate(std::u16string_view path) { return Open(path, "rb+"); }

bool UtilFile::OpenAppend(std::u16string_view path, Access access) {
  const bool isOpen = Open(path, "ab+");
  if (isOpen && access == kOwnerOnly) platform::MakePrivate(file_.get());
  return isOpen;
}

bool UtilFile::OpenWrite(std::u16string_view path, Access access) {
  (void)Close();  // A caller that needs the outcome closes the previous file itself.
  if (!path.empty()) path_ = std::u16string(path);
  failed_ = readOnly_ = false;
  for (int attempt = 0; attempt < 10 && !file_; ++attempt) {
    temporary_ = TemporaryName(path_, attempt);
    file_.reset(platform::OpenOwnFile(temporary_, access == kOwnerOnly));
  }
  if (!file_) temporary_.clear();
  return IsOpen();
}

bool UtilFile::Close() { return Finish(true); }
bool UtilFile::CloseUnsynced() { return Finish(false); }

bool UtilFile::Finish(bool waitsForDisk) {
  if (!file_) return false;
  const bool written = !failed_ && !std::ferror(file_.get());
  if (temporary_.empty()) return std::fclose(file_.release()) == 0 && written;

  const bool whole = written && (waitsForDisk ? platform::SyncFile(file_.get()) : std::fflush(file_.get()) == 0);
  const bool saved = whole && platform::ReplaceFile(temporary_, path_);
  if (saved) {
    temporary_.clear();
    file_.reset();  // Closing also gives up the temporary name, which was locked until now.
  } else {
    LogPrintf("Saving '%s' failed", WcsToMb(path_).c_str());
    Discard();
  }
  return saved;
}

void UtilFile::Discard() {
  if (file_ && !temporary_.empty()) platform::DeleteFile(temporary_);
  temporary_.clear();
  file_.reset();
}

// An empty buffer may be a null pointer, which the C library doesn't accept.
size_t UtilFile::ReadSome(void* buffer, size_t size) {
  return file_ && size != 0 ? std::fread(buffer, 1, size, file_.get()) : 0;
}

bool UtilFile::Write(const void* data, size_t size) {
  const bool written = file_ && (size == 0 || std::fwrite(data, 1, size, file_.get()) == size);
  failed_ |= !written;
  return written;
}

bool UtilFile::Printf(const char* format, ...) {
  if (!file_) return false;
  va_list args;
  va_start(args, format);
  const bool written = std::vfprintf(file_.get(), format, args) >= 0;
  va_end(args);
  failed_ |= !written;
  return written;
}

bool UtilFile::Flush() {
  const bool flushed = file_ && std::fflush(file_.get()) == 0;
  failed_ |= !flushed;
  return flushed;
}

bool UtilFile::Seek(uint32_t position) { return file_ && fseeko(file_.get(), position, SEEK_SET) == 0; }

uint32_t UtilFile::Tell() const { return file_ ? Clamp32(ftello(file_.get())) : 0; }

uint32_t UtilFile::Size() const {
  if (!file_) return 0;
  if (!readOnly_) std::fflush(file_.get());
  return Clamp32(static_cast<int64_t>(platform::FileSize(file_.get())));
}

bool ReadWholeFile(std::u16string_view path, std::vector<uint8_t>& out) {
  UtilFile file;
  out.clear();
  constexpr uint32_t kLargest = 256 << 20;  // Whatever is longer has a damaged size.
  if (!file.OpenRead(path) || file.Size() > kLargest) return false;
  out.resize(file.Size());
  if (file.ReadExact(out.data(), out.size())) return true;
  out.clear();
  return false;
}

bool WriteWholeFile(std::u16string_view path, const void* data, size_t size, UtilFile::Access access) {
  // Most caches are saved as they were read, and each write makes the map wait for the disk.
  std::vector<uint8_t> held;
  if (access == UtilFile::kEverybody && ReadWholeFile(path, held) &&
      std::ranges::equal(held, std::span(static_cast<const uint8_t*>(data), size)))
    return true;
  UtilFile file;
  if (!file.OpenWrite(path, access)) {
    LogPrintf("Saving '%s' failed: it can't be created", WcsToMb(path).c_str());
    return false;
  }
  file.Write(data, size);
  return file.Close();
}
