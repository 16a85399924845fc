// An add-on package: a zip archive named *.pkg, or an unpacked folder, that describes itself in "pkg.ini". Installing a
// voice pack extracts it below the folder Voice; packages of other types are only recorded. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class ByteStream;

struct PackageInfo {
  static constexpr uint32_t kVoicePack = 1;

  std::u16string id;
  std::u16string name;
  std::u16string sourcePath;  // the archive, or the pkg.ini of an unpacked folder
  std::u16string folder;      // below Voice for an archive; a whole path for an unpacked folder
  double data = 0;
  uint32_t packageType = 0;
  uint32_t version = 0;
  bool installed = false;

  // These three are true when the description has all of Id, Name, Folder, Data, PackageType and Version.
  bool Read(std::u16string_view text);
  bool Load(std::u16string_view archivePath);
  bool LoadIni(std::u16string_view iniPath);

  // True when the package was installed by this call. Otherwise nothing is left of it among the voices.
  [[nodiscard]] bool Install();

  // An entry of the stored list. The stream tells whether it worked.
  void Write(ByteStream& stream) const;
  void ReadStored(ByteStream& stream);
};

// A power cut may leave a half-unpacked voice behind. For the start-up, before anything is installed.
void DeleteUnpackedLeftovers();
