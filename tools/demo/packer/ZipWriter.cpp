#include "packer/ZipWriter.h"

#include <minizip/zip.h>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/wire/Crc.h"
#include "platform/Files.h"

namespace {

// Derives a valid DOS date and time in the years 2020 to 2023 from the checksum of the content.
uint32_t StampOf(const std::string& content) {
  uint32_t rest = Crc32Plain(content.data(), content.size());
  const auto take = [&rest](uint32_t values) {
    const uint32_t value = rest % values;
    rest /= values;
    return value;
  };
  const uint32_t time = take(30) | take(60) << 5 | take(24) << 11;
  const uint32_t date = (1 + take(28)) | (1 + take(12)) << 5 | (40 + take(4)) << 9;
  return date << 16 | time;
}

}  // namespace

bool WriteZip(std::u16string_view path, const std::vector<ZipMember>& members) {
  if (!WriteWholeFile(path, nullptr, 0)) return false;
  const zipFile zip = zipOpen64(platform::HostPath(path).c_str(), APPEND_STATUS_CREATE);
  if (!zip) return false;
  bool written = true;
  for (const ZipMember& member : members) {
    zip_fileinfo info = {};
    info.dosDate = StampOf(member.content);
    written = written &&
              zipOpenNewFileInZip(zip, member.name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                  Z_DEFAULT_COMPRESSION) == ZIP_OK &&
              zipWriteInFileInZip(zip, member.content.data(), static_cast<unsigned>(member.content.size())) == ZIP_OK &&
              zipCloseFileInZip(zip) == ZIP_OK;
  }
  return zipClose(zip, nullptr) == ZIP_OK && written;
}
