// Zip archives for tests.
#pragma once

#include <minizip/zip.h>

#include <string>
#include <utility>
#include <vector>

// Members are name and content; the path is the machine's. Every member gets the same DOS time stamp.
inline bool WriteTestZip(const std::string& hostPath, const std::vector<std::pair<std::string, std::string>>& members,
                         uint32_t dosTime = 0x5A21'6000, bool compress = true) {
  const zipFile zip = zipOpen64(hostPath.c_str(), APPEND_STATUS_CREATE);
  if (!zip) return false;
  bool ok = true;
  for (const auto& [name, content] : members) {
    zip_fileinfo info = {};
    info.dosDate = dosTime;
    ok = ok &&
         zipOpenNewFileInZip(zip, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, compress ? Z_DEFLATED : 0,
                             Z_DEFAULT_COMPRESSION) == ZIP_OK &&
         zipWriteInFileInZip(zip, content.data(), static_cast<unsigned>(content.size())) == ZIP_OK &&
         zipCloseFileInZip(zip) == ZIP_OK;
  }
  return zipClose(zip, nullptr) == ZIP_OK && ok;
}
