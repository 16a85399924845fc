// What the demo country's places, signs and cameras are: the classes that its map styles, charts, icons and texts agree
// on. A class is known by its code in charts and by its six-letter acronym everywhere else.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct ObjectClass {
  const char* acronym;
  const char* name;
  uint16_t code;
  uint32_t iconScale;  // the icon is shown up to this scale, the name up to half of it
};

struct ObjectCategory {
  const char* acronym;
  const char* name;
  const char* flags;  // as dictionaries write them: 0b and digits
  char shape;         // the number of the mask that cuts out the icons: 1 a rounded square, 2 a disc, 3 a triangle
  std::span<const ObjectClass> classes;
};

// A topic of the resource catalogue.
struct ObjectTopic {
  const char* name;
  std::span<const ObjectCategory> categories;
};
extern const std::span<const ObjectTopic> kObjectTopics;

// The bitmap of a class, in the icon folders of the language pack.
inline std::string IconFile(const ObjectCategory& category, const ObjectClass& c) {
  return std::string(c.acronym) + category.shape + ".bmp";
}

// What charts store of an object; the program knows some of them by code, the others by acronym.
struct ObjectAttribute {
  uint16_t code;
  const char* acronym;
  int type;  // 1 integer, 2 float, 3 double, 4 text, 6 values of a list
};
extern const std::span<const ObjectAttribute> kObjectAttributes;
uint16_t AttributeOf(std::string_view acronym);
constexpr uint16_t kNameAttribute = 200;
