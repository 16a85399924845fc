#include "mapdata/packages/PackageManager.h"

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"

namespace {

constexpr std::u16string_view kListFile = u"packages.dat";

void LogUnreadable(std::u16string_view path) {
  LogPrintf("The package '%s' has no complete description", WcsToMb(path).c_str());
}

}  // namespace

void PackageManager::Refresh() {
  LoadList();
  DeleteUnpackedLeftovers();
  ScanArchives(GetProgramDir());
  ScanFolders(WithSeparator(VoicePath()));
  SaveList();
}

bool PackageManager::AddPackage(PackageInfo package, Source source) {
  if (!Take(std::move(package), source)) return false;
  SaveList();
  return true;
}

bool PackageManager::Take(PackageInfo package, Source source) {
  const auto listed = packages_.find(package.id);
  const bool isOutdated = listed != packages_.end() && listed->second.version > package.version;
  if (!isOutdated && !package.installed && !package.Install()) return false;
  if (source == kDeleteSource) platform::DeleteFile(package.sourcePath);
  if (!isOutdated) packages_[package.id] = package;
  return !isOutdated;
}

void PackageManager::ScanArchives(std::u16string_view folder) {
  for (const std::u16string& path : FindFilesRecursive(folder, u"*.pkg", FindKind::kFiles, false)) {
    PackageInfo package;
    if (!package.Load(path)) {
      LogUnreadable(path);
      continue;
    }
    const std::u16string name = package.name;
    FileRecord left;
    if (Take(std::move(package), kDeleteSource) || !GetFileRecord(path, left)) continue;
    LogPrintf("The package '%s' can't be installed", WcsToMb(path).c_str());
    if (platform::ReplaceFile(path, path + u".bad1")) refused_.push_back(name);
  }
}

void PackageManager::ScanFolders(std::u16string_view root) {
  for (const std::u16string& path : FindFilesRecursive(root, u"pkg.ini", FindKind::kFiles, true)) {
    PackageInfo package;
    if (!package.LoadIni(path)) {
      LogUnreadable(path);
      continue;
    }
    package.installed = true;
    package.folder.insert(0, root);
    Take(std::move(package), kKeepSource);
  }
}

std::vector<PackageInfo> PackageManager::GetPackagesOfType(uint32_t type) const {
  std::vector<PackageInfo> found;
  for (const auto& [id, package] : packages_) {
    if (package.packageType == type) found.push_back(package);
  }
  return found;
}

bool PackageManager::ReadList(ByteStream& stream) {
  for (uint32_t left = stream.Get<uint32_t>(); left > 0 && stream.Good(); --left) {
    std::u16string key;
    PackageInfo package;
    stream.ReadText(key);
    package.ReadStored(stream);
    packages_.emplace(std::move(key), std::move(package));
  }
  if (!stream.Good()) packages_.clear();
  return stream.Good();
}

void PackageManager::WriteList(ByteStream& stream) const {
  stream.WriteValue(static_cast<uint32_t>(packages_.size()));
  for (const auto& [key, package] : packages_) {
    stream.WriteText(key);
    package.Write(stream);
  }
}

void PackageManager::LoadList() {
  MemoryByteStream stream;
  if (file_.Load(ProgramPath(kListFile), stream.Bytes()) && !ReadList(stream)) file_.Refuse();
}

// A failed save is logged, and the next start finds the unpacked folders again.
void PackageManager::SaveList() {
  MemoryByteStream stream;
  WriteList(stream);
  (void)file_.Save(ProgramPath(kListFile), stream.Bytes().data(), stream.Bytes().size());
}
