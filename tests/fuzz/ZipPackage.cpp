// A good archive with a few bytes changed and its end cut off: whatever arrives has the length that was promised, and no
// more than its reader can use. One member unpacks to a thousand times its size.
#include <fstream>

#include "TrUtils/files/ZipArchive.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

std::string GoodArchive(const TempDevice& device) {
  const std::string path = device.Root() + "/good";
  WriteTestZip(path, {{"pkg.ini", "Id = 1"},
                      {"voice/", ""},
                      {"voice/Tick.wav", std::string(3000, 'x')},
                      {"large", std::string(10'000'000, 0)}});
  std::ifstream in(path, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(in), {});
}

}  // namespace

// The input: how much is cut, then place and value of each changed byte.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const std::string good = GoodArchive(device);
  if (size == 0) return 0;
  std::string bytes = good.substr(0, good.size() - data[0] % 64);
  for (size_t i = 1; i + 3 <= size; i += 3) bytes[(data[i] << 8 | data[i + 1]) % bytes.size()] = data[i + 2];

  const std::string path = device.Root() + "/pack";
  std::filesystem::remove(path);
  std::ofstream(path, std::ios::binary) << bytes;

  ZipArchive archive;
  if (!archive.Open(u"\\pack")) return 0;
  std::vector<uint8_t> content;
  for (const ZipEntry& entry : std::vector(archive.Entries())) {
    const ZipEntry* found = archive.FindEntry(entry.name);
    if (!found) __builtin_trap();
    const uint32_t promised = found->size;
    constexpr uint32_t kMost = 100'000;
    const bool isRead = archive.ReadMember({entry.name}, content, kMost);
    if (isRead ? content.size() != promised || promised > kMost : !content.empty()) __builtin_trap();
  }
  return 0;
}
