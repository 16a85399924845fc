// An XML element as a plain value, as the skin's sources are read, rearranged and written. All text is UTF-8.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct SkinNode {
  std::string tag;
  std::vector<std::pair<std::string, std::string>> attributes = {};  // In the order of the source.
  std::vector<SkinNode> children = {};
  std::string text = {};
  std::string file = {};  // The source, for messages.

  bool Has(std::string_view name) const;
  std::string Get(std::string_view name, std::string_view fallback = {}) const;
  void Set(std::string_view name, std::string_view value);
  // Removes the attribute and answers its value.
  std::string Take(std::string_view name);

  // In the strict form that the program's parser takes.
  std::string ToXml() const;
  [[noreturn]] void Fail(const std::string& what) const;
};

// The top-level elements of all files below skin/ whose root has this tag, in the order of the files' names. It throws when
// a file is no XML.
std::vector<SkinNode> ReadSkinFolder(std::string_view rootTag);
