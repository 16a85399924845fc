// Parameters that tune the program: an XML file of sections and keys. The section is an element's name, the key one of
// its attributes, both without regard to case. Core thread only.
//
// Readers bring their own default and limits, so that a file, or one without the key, need not exist. A number may be
// decimal, such as -1.5, or hexadecimal with 0x.
#pragma once

#include <cstdint>
#include <string_view>

#include "TrUtils/xml/XmlTree.h"

class ParamXml {
public:
  // The name under which the tree holds the file.
  static constexpr std::u16string_view kDocument = u"Ressources Catalog";

  // False leaves it empty, with a line in the log unless the file is just missing.
  bool Load(std::u16string_view path);
  bool Parse(std::u16string_view text, std::u16string_view nameForLog);

  // The limits apply to the file's value, not to the default. Where they contradict each other, the maximum wins.
  double ReadParamDouble(std::u16string_view section, std::u16string_view key, double byDefault, double minimum,
                         double maximum) const;
  uint32_t ReadParamUInt(std::u16string_view section, std::u16string_view key, uint32_t byDefault, uint32_t minimum,
                         uint32_t maximum) const;
  // False when the key is absent; the value stays as it was.
  bool GetParam(std::u16string_view section, std::u16string_view key, double& value) const;
  // Null when the key is absent.
  std::u16string_view GetParamText(std::u16string_view section, std::u16string_view key) const;

  // Gives access to the tree, for sections that hold more than keys.
  const XmlTree& GetTree() const { return tree_; }

private:
  XmlTree tree_;
};
