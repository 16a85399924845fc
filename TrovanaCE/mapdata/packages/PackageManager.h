// The list of the packages on the device, by their id, kept in packages.dat in the program's folder. Core thread only.
#pragma once

#include <map>
#include <vector>

#include "TrUtils/files/UserFile.h"
#include "mapdata/packages/PackageInfo.h"

class PackageManager {
public:
  enum Source { kKeepSource, kDeleteSource };

  // For the start-up: loads the list, installs and deletes the archives in the program's folder, registers the unpacked
  // folders below Voice, and saves the list. An archive that can't be installed gets another name, so that it isn't tried
  // again at every start.
  void Refresh();
  // The names of those packages, for the user.
  const std::vector<std::u16string>& Refused() const { return refused_; }

  // Installs the package unless it is installed already, lists it and saves the list. False when a higher version is
  // listed, or when the installation fails; only in the latter case does the source stay in spite of kDeleteSource.
  bool AddPackage(PackageInfo package, Source source);
  // In the order of their ids.
  std::vector<PackageInfo> GetPackagesOfType(uint32_t type) const;

  // A damaged list leaves this one empty.
  bool ReadList(ByteStream& stream);
  void WriteList(ByteStream& stream) const;

private:
  bool Take(PackageInfo package, Source source);
  void ScanArchives(std::u16string_view folder);
  void ScanFolders(std::u16string_view root);
  void LoadList();
  void SaveList();

  std::map<std::u16string, PackageInfo> packages_;
  std::vector<std::u16string> refused_;
  UserFile file_;
};
