#include "TrUtils/files/ZipArchive.h"

#include <unzip.h>

#include <algorithm>
#include <array>
#include <memory>
#include <numeric>

namespace {

// minizip reads the directory byte by byte, and seeks before each entry. So it reads through a window on the file.
struct Window {
  std::FILE* file;
  uint64_t place = 0;  // where it reads next
  uint64_t first = 0;  // of the window
  size_t size = 0;
  bool isShort = false;  // the last read went past the end
  std::array<char, 1 << 14> bytes;
};
Window& AsWindow(void* stream) { return *static_cast<Window*>(stream); }
void* OpenGiven(void*, const void* file, int) {
  return new Window{.file = static_cast<std::FILE*>(const_cast<void*>(file)), .bytes = {}};
}
uLong Read(void*, void* stream, void* buffer, uLong size) {
  Window& window = AsWindow(stream);
  uLong read = 0;
  while (read < size) {
    if (window.place - window.first >= window.size) {
      window.first = window.place;
      const bool isThere = fseeko(window.file, static_cast<off_t>(window.place), SEEK_SET) == 0;
      window.size = isThere ? std::fread(window.bytes.data(), 1, window.bytes.size(), window.file) : 0;
      if (window.size == 0) break;
    }
    const size_t begin = window.place - window.first, count = std::min<size_t>(size - read, window.size - begin);
    std::copy_n(&window.bytes[begin], count, static_cast<char*>(buffer) + read);
    read += count;
    window.place += count;
  }
  window.isShort = read < size;
  return read;
}
uLong Write(void*, void*, const void*, uLong) { return 0; }
ZPOS64_T Tell(void*, void* stream) { return AsWindow(stream).place; }
long Seek(void*, void* stream, ZPOS64_T offset, int origin) {
  Window& window = AsWindow(stream);
  if (origin == ZLIB_FILEFUNC_SEEK_END) {
    if (fseeko(window.file, 0, SEEK_END) != 0) return -1;
    window.place = static_cast<uint64_t>(ftello(window.file));
  } else if (origin == ZLIB_FILEFUNC_SEEK_SET) {
    window.place = 0;
  }
  window.place += offset;
  window.isShort = false;
  return 0;
}
int CloseFile(void*, void* stream) {
  const std::unique_ptr<Window> window(&AsWindow(stream));
  return std::fclose(window->file);
}
// The end of the file counts as an error. A sound archive is never read past its end, and minizip would take the
// missing bytes for zeroes.
int Error(void*, void* stream) { return AsWindow(stream).isShort || std::ferror(AsWindow(stream).file); }

zlib_filefunc64_def fileFunctions = {OpenGiven, Read, Write, Tell, Seek, CloseFile, Error, nullptr};

bool LessName(std::string_view a, std::string_view b) {
  const auto fold = [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; };
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [fold](char x, char y) { return fold(x) < fold(y); });
}

}  // namespace

class ZipArchive::Stream final : public jStream {
public:
  Stream(ZipArchive& archive, uint32_t size) : archive_(archive), number_(archive.stream_), size_(size) {}

  bool IsSeekable() const override { return false; }
  uint32_t Size() const override { return size_; }
  bool Seek(uint32_t position) override { return position == position_; }
  uint32_t Tell() const override { return position_; }
  size_t Read(void* buffer, size_t size) override {
    if (number_ != archive_.stream_) return 0;
    const size_t read = archive_.ReadStream(buffer, std::min<size_t>(size, size_ - position_));
    position_ += static_cast<uint32_t>(read);
    // The member's last bytes are handed out only when its checksum holds.
    return position_ < size_ || archive_.EndStream() ? read : 0;
  }

private:
  ZipArchive& archive_;
  uint32_t number_;
  uint32_t size_;
  uint32_t position_ = 0;
};

bool ZipArchive::Open(std::u16string_view path) {
  Close();
  std::FILE* file = platform::OpenFile(path, "rb");
  if (!file) return false;
  path_ = path;
  return OpenArchive(file);
}

void ZipArchive::Close() {
  CloseArchive();
  reopen_ = false;
  entries_.clear();
  byName_.clear();
}

bool ZipArchive::OpenArchive(std::FILE* file) {
  zip_ = unzOpen2_64(file, &fileFunctions);  // minizip closes the file when it is no archive.
  if (zip_ && ReadDirectory()) return true;
  CloseArchive();
  entries_.clear();
  byName_.clear();
  return false;
}

void ZipArchive::CloseArchive() {
  ++stream_;
  if (zip_) unzClose(zip_);
  zip_ = nullptr;
}

bool ZipArchive::ReadDirectory() {
  entries_.clear();
  unz_global_info64 all;
  if (unzGetGlobalInfo64(zip_, &all) != UNZ_OK) return false;
  for (uint64_t i = 0; i < all.number_entry; ++i) {
    char name[256];
    unz_file_info64 info;
    unz64_file_pos place;
    if ((i == 0 ? unzGoToFirstFile(zip_) : unzGoToNextFile(zip_)) != UNZ_OK ||
        unzGetCurrentFileInfo64(zip_, &info, name, sizeof name, nullptr, 0, nullptr, 0) != UNZ_OK ||
        unzGetFilePos64(zip_, &place) != UNZ_OK) {
      return false;
    }
    if (info.size_filename >= sizeof name || info.uncompressed_size > INT32_MAX) continue;
    entries_.push_back({.name = name,
                        .size = static_cast<uint32_t>(info.uncompressed_size),
                        .crc = static_cast<uint32_t>(info.crc),
                        .dosTime = static_cast<uint32_t>(info.dosDate),
                        .place = place.pos_in_zip_directory,
                        .number = place.num_of_file});
  }
  byName_.resize(entries_.size());
  std::iota(byName_.begin(), byName_.end(), 0);
  // Of two members with the same name the first one is found.
  std::stable_sort(byName_.begin(), byName_.end(),
                   [this](uint32_t a, uint32_t b) { return LessName(entries_[a].name, entries_[b].name); });
  return true;
}

const ZipEntry* ZipArchive::FindEntry(std::string_view name) const {
  const auto found =
      std::lower_bound(byName_.begin(), byName_.end(), name,
                       [this](uint32_t i, std::string_view wanted) { return LessName(entries_[i].name, wanted); });
  return found != byName_.end() && !LessName(name, entries_[*found].name) ? &entries_[*found] : nullptr;
}

std::unique_ptr<jStream> ZipArchive::OpenStream(const SourceMember& member) {
  // After a device error the file is opened afresh and the read is tried once more.
  for (int attempt = 0; attempt < 2; ++attempt) {
    if (reopen_ && !Reopen()) return nullptr;
    const ZipEntry* entry = FindEntry(member.name);
    if (!entry) return nullptr;
    ++stream_;
    const unz64_file_pos place{entry->place, entry->number};
    int result = unzGoToFilePos64(zip_, &place);
    if (result == UNZ_OK) result = unzOpenCurrentFile(zip_);
    if (result == UNZ_OK) return std::make_unique<Stream>(*this, entry->size);
    if (!DropAfterIoError(result)) return nullptr;
  }
  return nullptr;
}

bool ZipArchive::Reopen() {
  std::FILE* file = platform::OpenFile(path_, "rb");
  if (!file || !OpenArchive(file)) return false;
  reopen_ = false;
  return true;
}

bool ZipArchive::DropAfterIoError(int result) {
  if (result != UNZ_ERRNO) return false;
  CloseArchive();
  reopen_ = true;
  return true;
}

size_t ZipArchive::ReadStream(void* buffer, size_t size) {
  const int result = unzReadCurrentFile(zip_, buffer, static_cast<unsigned>(size));
  DropAfterIoError(result);
  return static_cast<size_t>(std::max(result, 0));
}

bool ZipArchive::EndStream() { return unzCloseCurrentFile(zip_) == UNZ_OK; }
