// Writes the demo device's zip archives from members that are held in memory.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct ZipMember {
  std::string name;
  std::string content;
};

// The time stamp of a member follows from its content: the same bytes make the same archive, and the program, which
// keeps what it made of a member until the stamp changes, notices every change. The path is the device's.
bool WriteZip(std::u16string_view path, const std::vector<ZipMember>& members);
