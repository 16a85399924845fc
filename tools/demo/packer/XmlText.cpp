#include "packer/XmlText.h"

#include "TrUtils/text/CodePage.h"

std::string XmlEscaped(std::string_view text) {
  std::string out;
  for (const char c : text) {
    switch (c) {
      case '&':
        out += "&amp;";
        break;
      case '<':
        out += "&lt;";
        break;
      case '>':
        out += "&gt;";
        break;
      case '"':
        out += "&quot;";
        break;
      default:
        out += c;
    }
  }
  return out;
}

std::string Element(std::string_view tag, std::initializer_list<XmlAttr> attributes, std::string_view inside) {
  std::string out = "<" + std::string(tag);
  for (const XmlAttr& attribute : attributes) {
    out += std::string(" ") + attribute.name + "=\"" + XmlEscaped(attribute.value) + '"';
  }
  if (inside.empty()) return out + "/>\n";
  return out + ">" + std::string(inside) + "</" + std::string(tag) + ">\n";
}

std::string XmlBytes(std::string_view utf8) {
  const std::u16string text = u'\uFEFF' + MbToWcs(utf8);
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}
