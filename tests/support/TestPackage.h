// Voice packages for tests.
#pragma once

#include "support/TestZip.h"

// The English voice "Anna Maria", with members of this content, which is stored as it is. The path is the machine's.
inline bool WriteVoicePackage(const std::string& hostPath, const std::u16string& folder, int version,
                              const std::vector<std::string>& names, const std::string& content = "") {
  const std::u16string text = u"\uFEFFId = en_anna\r\nName = Anna Maria\r\nFolder = " + folder +
                              u"\r\nData = 1\r\nPackageType = 1\r\nVersion = " + static_cast<char16_t>(u'0' + version);
  std::vector<std::pair<std::string, std::string>> members = {
      {"PKG.ini", std::string(reinterpret_cast<const char*>(text.data()), text.size() * 2)}};
  for (const std::string& name : names) members.emplace_back(name, content);
  return WriteTestZip(hostPath, members, 0x5A21'6000, content.empty());
}
