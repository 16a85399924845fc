#include "mapdata/packages/PackageInfo.h"

#include <algorithm>
#include <cfloat>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "mapdata/packages/KeyValueText.h"

namespace {

constexpr uint32_t kMaxDescription = 64 << 10;

std::u16string_view WithoutLeadingSeparators(std::u16string_view name) {
  return name.substr(std::min(name.find_first_not_of(u"\\/"), name.size()));
}

// Empty when the member would land outside the target.
std::u16string MemberPath(std::u16string_view target, const ZipEntry& member) {
  return ResolveBelow(target, WithoutLeadingSeparators(MbToWcs(member.name, kCpSystem)));
}

bool ExtractFile(ZipArchive& archive, const ZipEntry& member, const std::u16string& path) {
  MakeDirTree(PathFolder(path));
  UtilFile file;
  if (member.size <= ChartSource::kMaxResource && file.OpenWrite(path) && archive.ExtractMember({member.name}, file) &&
      file.CloseUnsynced()) {
    return true;
  }
  LogPrintf("Error writing file %s", WcsToMb(path).c_str());
  return false;
}

bool ExtractAll(ZipArchive& archive, const std::u16string& target) {
  MakeDirTree(target);
  const std::vector<ZipEntry> members = archive.Entries();  // Extracting may replace the archive's own list.
  return std::ranges::all_of(members, [&](const ZipEntry& member) {
    const std::u16string path = MemberPath(target, member);
    if (!member.name.ends_with('/')) return ExtractFile(archive, member, path);
    MakeDirTree(path);
    return true;
  });
}

// Files that are there already are replaced.
bool MoveInto(const std::u16string& from, const std::u16string& to) {
  MakeDirTree(to);
  return std::ranges::all_of(platform::ListFolder(from), [&](const platform::FileEntry& entry) {
    const std::u16string source = from + u'\\' + entry.name, target = to + u'\\' + entry.name;
    return entry.attributes & platform::kFolder ? MoveInto(source, target) : platform::ReplaceFile(source, target);
  });
}

// Nobody looks for voices in a folder that begins with a dot.
std::u16string UnpackFolder() { return VoicePath(u".unpacked"); }

// A package is unpacked beside the voices and moved when it is complete. So a full disk or a damaged archive neither
// leaves half a voice nor mixes two. A voice has more than a hundred words, and the map stands still while the disk is waited
// for: so that happens once before they are moved, and once before the archive may be deleted.
bool InstallVoice(std::u16string_view archivePath, std::u16string_view folder) {
  ZipArchive archive;
  if (!archive.Open(archivePath)) return false;
  folder = WithoutLeadingSeparators(folder);
  const std::u16string target = folder.empty() ? VoicePath() : ResolveBelow(VoicePath(), folder);
  const auto leavesTarget = [&](const ZipEntry& member) { return MemberPath(target, member).empty(); };
  if (target.empty() || std::ranges::any_of(archive.Entries(), leavesTarget)) {
    LogPrintf("The package '%s' names files outside its folder", WcsToMb(archivePath).c_str());
    return false;
  }
  const bool isInstalled = ExtractAll(archive, UnpackFolder()) && platform::SyncAll() &&
                           MoveInto(UnpackFolder(), target) && platform::SyncAll();
  DeleteUnpackedLeftovers();
  return isInstalled;
}

}  // namespace

bool PackageInfo::Read(std::u16string_view text) {
  KeyValueText keys;
  keys.Parse(text);
  if (!keys.GetText(u"Id") || !keys.GetText(u"Name") || !keys.GetText(u"Folder")) return false;
  id = *keys.GetText(u"Id");
  name = *keys.GetText(u"Name");
  folder = *keys.GetText(u"Folder");
  data = keys.GetDouble(u"Data");
  packageType = static_cast<uint32_t>(keys.GetInt(u"PackageType"));
  version = static_cast<uint32_t>(keys.GetInt(u"Version"));
  return data != DBL_MAX && packageType != UINT32_MAX && version != UINT32_MAX;
}

bool PackageInfo::Load(std::u16string_view archivePath) {
  sourcePath = archivePath;
  ZipArchive archive;
  std::vector<uint8_t> bytes;
  return archive.Open(archivePath) && archive.ReadMember({"pkg.ini"}, bytes, kMaxDescription) && Read(Utf16Text(bytes));
}

bool PackageInfo::LoadIni(std::u16string_view iniPath) {
  sourcePath = iniPath;
  std::vector<uint8_t> bytes;
  return ReadWholeFile(iniPath, bytes) && Read(Utf16Text(bytes));
}

void DeleteUnpackedLeftovers() { platform::DeleteTree(UnpackFolder()); }

bool PackageInfo::Install() {
  if (installed) return false;
  installed = packageType != kVoicePack || InstallVoice(sourcePath, folder);
  return installed;
}

void PackageInfo::Write(ByteStream& stream) const {
  for (const std::u16string* text : {&id, &name, &sourcePath, &folder}) stream.WriteText(*text);
  stream.WriteValue(data);
  stream.WriteValue(packageType);
  stream.WriteValue(version);
  stream.WriteValue<uint8_t>(installed);
}

void PackageInfo::ReadStored(ByteStream& stream) {
  for (std::u16string* text : {&id, &name, &sourcePath, &folder}) stream.ReadText(*text);
  stream.ReadValue(data);
  stream.ReadValue(packageType);
  stream.ReadValue(version);
  installed = stream.Get<uint8_t>() != 0;
}
