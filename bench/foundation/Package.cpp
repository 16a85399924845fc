// Icons out of a package with thousands of members, as a skin is read: ours against minizip's own search. Both
// times include opening the package, and so ours includes building its index.
#include <unzip.h>

#include "Bench.h"
#include "TrUtils/files/ZipArchive.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

constexpr int kMembers = 3000;

std::string MemberName(int i) { return "day/Icon" + std::to_string(i * 7919 % kMembers) + ".bmp"; }

uint64_t ReadOurs() {
  ZipArchive archive;
  archive.Open(u"\\pack");
  uint64_t sum = 0;
  std::vector<uint8_t> bytes;
  for (int i = 0; i < 300; ++i) sum += archive.ReadMember({MemberName(i)}, bytes) ? bytes.size() : 0;
  return sum;
}

uint64_t ReadTheirs(const std::string& path) {
  const unzFile zip = unzOpen(path.c_str());
  uint64_t sum = 0;
  std::vector<uint8_t> bytes;
  for (int i = 0; i < 300; ++i) {
    unz_file_info info;
    unzLocateFile(zip, MemberName(i).c_str(), 2);
    unzGetCurrentFileInfo(zip, &info, nullptr, 0, nullptr, 0, nullptr, 0);
    bytes.resize(info.uncompressed_size);
    unzOpenCurrentFile(zip);
    sum += unzReadCurrentFile(zip, bytes.data(), static_cast<unsigned>(bytes.size()));
    unzCloseCurrentFile(zip);
  }
  unzClose(zip);
  return sum;
}

const Bench package([] {
  const TempDevice device;
  std::vector<std::pair<std::string, std::string>> members;
  for (int i = 0; i < kMembers; ++i) members.emplace_back(MemberName(i), std::string(1000 + i % 500, 'x'));
  WriteTestZip(device.Root() + "/pack", members);
  Compare("package_members", ReadOurs, [&] { return ReadTheirs(device.Root() + "/pack"); });
});

}  // namespace
