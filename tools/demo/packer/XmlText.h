// XML for the demo device's files, in the strict form that the program's parser takes.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

struct XmlAttr {
  XmlAttr(const char* name, std::string_view text) : name(name), value(text) {}
  template <class Number>
  requires std::is_arithmetic_v<Number> XmlAttr(const char* name, Number number)
      : name(name), value(std::to_string(number)) {}

  const char* name;
  std::string value;
};

// <tag name="value">inside</tag>, all in UTF-8. What is inside is XML already.
std::string Element(std::string_view tag, std::initializer_list<XmlAttr> attributes, std::string_view inside = {});
// Escapes a text for use in an attribute or an element.
std::string XmlEscaped(std::string_view text);
// Encodes a document as the files hold it: UTF-16 with a byte order mark.
std::string XmlBytes(std::string_view utf8);
