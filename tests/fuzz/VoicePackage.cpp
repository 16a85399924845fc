// Any bytes as the list of packages, as a description, and as the folder and a member's name of a voice package that may
// be damaged: nothing is written outside the voice folder, and there nothing is left of a package that wasn't installed.
#include <algorithm>
#include <filesystem>
#include <fstream>

#include "TrUtils/files/ByteStream.h"
#include "mapdata/packages/PackageManager.h"
#include "support/TempDevice.h"
#include "support/TestPackage.h"

namespace {

// Somewhere in the members.
void Damage(const std::string& path, uint8_t place) {
  std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
  file.seekp(60 + place);
  file.put('~');
}

bool IsEmptyTree(const std::string& folder) {
  if (!std::filesystem::exists(folder)) return true;
  return std::ranges::none_of(std::filesystem::recursive_directory_iterator(folder),
                              [](const auto& entry) { return !entry.is_directory(); });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  MemoryReader list(data, size);
  PackageManager().ReadList(list);
  PackageInfo package;
  package.Read(std::u16string(data, data + size));

  static const TempDevice device;
  const std::string home = device.Root() + "/Navi";
  const size_t split = size ? data[0] % size : 0;
  WriteVoicePackage(home + "/a.pkg", std::u16string(data, data + split), 1, {std::string(data + split, data + size)},
                    "a prompt");
  if (size > 1 && data[1] % 2) Damage(home + "/a.pkg", data[size - 1]);
  const bool isVoice = package.Load(u"\\Navi\\a.pkg") && package.packageType == PackageInfo::kVoicePack;
  if (isVoice && !package.Install() && !IsEmptyTree(home + "/Voice")) __builtin_trap();
  for (const char* name : {"/Voice", "/Log", "/a.pkg"}) std::filesystem::remove_all(home + name);
  if (!std::filesystem::is_empty(home) || std::distance(std::filesystem::directory_iterator(device.Root()), {}) != 1) {
    __builtin_trap();
  }
  return 0;
}
