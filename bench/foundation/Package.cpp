// Icons out of a package with thousands of members, as a skin is read: ours against minizip's own search.
#include <unzip.h>

#include "Bench.h"
#include "TrUtils/ZipArchive.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

constexpr int kMembers = 3000;

std::string MemberName(int i) { return "day/Icon" + std::to_string(i * 7919 % kMembers) + ".bmp"; }

uint64_t ReadOurs(ZipArchive& archive) {
  uint64_t sum = 0;
  std::vector<uint8_t> bytes;
  for (int i = 0; i < 300; ++i) sum += archive.ReadMember({MemberName(i)}, bytes) ? bytes.size() : 0;
  return sum;
}

uint64_t ReadTheirs(unzFile zip) {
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
  return sum;
}

const Bench package([] {
  const TempDevice device;
  std::vector<std::pair<std::string, std::string>> members;
  for (int i = 0; i < kMembers; ++i) members.emplace_back(MemberName(i), std::string(1000 + i % 500, 'x'));
  WriteTestZip(device.Root() + "/pack", members);
  ZipArchive archive;
  archive.Open(u"\\pack");
  const unzFile zip = unzOpen((device.Root() + "/pack").c_str());
  Compare(
      "package_members", [&] { return ReadOurs(archive); }, [zip] { return ReadTheirs(zip); });
  unzClose(zip);
});

}  // namespace
