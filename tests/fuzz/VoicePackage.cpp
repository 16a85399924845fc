// Any bytes as the list of packages, as a description, and as the folder and a member's name of a voice package: nothing is
// written outside the voice folder.
#include "TrUtils/files/ByteStream.h"
#include "mapdata/packages/PackageManager.h"
#include "support/TempDevice.h"
#include "support/TestPackage.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  MemoryReader list(data, size);
  PackageManager().ReadList(list);
  PackageInfo package;
  package.Read(std::u16string(data, data + size));

  static const TempDevice device;
  const std::string home = device.Root() + "/Navi";
  const size_t split = size ? data[0] % size : 0;
  WriteVoicePackage(home + "/a.pkg", std::u16string(data, data + split), 1, {std::string(data + split, data + size)});
  if (package.Load(u"\\Navi\\a.pkg")) static_cast<void>(package.Install());
  for (const char* name : {"/Voice", "/Log", "/a.pkg"}) std::filesystem::remove_all(home + name);
  if (!std::filesystem::is_empty(home) || std::distance(std::filesystem::directory_iterator(device.Root()), {}) != 1) {
    __builtin_trap();
  }
  return 0;
}
