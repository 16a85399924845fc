// A zip archive: the language pack, resource packages, voice packages, charts with a text header.
//
// Names are found without regard to ASCII case, through an index that is made when the archive opens. After an error of
// the device, such as a card that was out for a moment, the archive opens its file again by itself.
#pragma once

#include "TrUtils/files/ChartSource.h"

struct ZipEntry {
  std::string name;  // as the archive spells it, 8-bit; folders end with '/'
  uint32_t size = 0;
  uint32_t crc = 0;
  uint32_t dosTime = 0;  // last change: the date in the upper half, the time in the lower
  uint64_t place = 0;    // in the archive's directory
  uint64_t number = 0;
};

class ZipArchive final : public ChartSource {
public:
  ZipArchive() = default;
  ~ZipArchive() override { Close(); }
  ZipArchive(const ZipArchive&) = delete;
  ZipArchive& operator=(const ZipArchive&) = delete;

  bool Open(std::u16string_view path) override;
  void Close() override;
  const std::u16string& GetPath() const override { return path_; }
  std::unique_ptr<jStream> OpenStream(const SourceMember& member) override;

  // Returns null when there is no such entry. Entries are valid until the next operation that isn't const.
  const ZipEntry* FindEntry(std::string_view name) const;
  // In the archive's order. Names above 255 bytes are left out.
  const std::vector<ZipEntry>& Entries() const { return entries_; }

private:
  class Stream;

  bool OpenArchive(std::FILE* file);
  void CloseArchive();
  bool ReadDirectory();
  bool Reopen();
  bool DropAfterIoError(int result);
  size_t ReadStream(void* buffer, size_t size);
  bool EndStream();

  void* zip_ = nullptr;  // minizip's handle
  bool reopen_ = false;  // A device error has closed the file.
  uint32_t stream_ = 0;  // Only the stream with this number may read.
  std::u16string path_;
  std::vector<ZipEntry> entries_;
  std::vector<uint32_t> byName_;
};
