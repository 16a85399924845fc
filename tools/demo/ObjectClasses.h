// Lists the classes of the demo country's places, signs and cameras, on which its map styles, charts, icons and texts
// agree. A class is identified by its code in charts and by its six-letter acronym everywhere else.
//
// A new class is a row in ObjectClasses.cpp, and a drawing ACRONYM.svg in icons/objects. It also wants a text, keywords
// and a list item in skin/texts/places.xml, a prompt in voice/Prompts.h, and places on the map: country/Places.cpp says
// how many there are, and country/Names.cpp what they are called.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct ObjectClass {
  const char* acronym;
  const char* name;
  uint16_t code;
  uint32_t iconScale;  // The icon is shown up to this scale, and the name up to half of it.
};

struct ObjectCategory {
  const char* acronym;
  const char* name;
  const char* flags;  // They are written as in a dictionary file: "0b" and binary digits.
  char shape;         // This digit names the mask of the icons: 1 a rounded square, 2 a disc, 3 a triangle.
  std::span<const ObjectClass> classes;
};

// A topic of the resource catalogue.
struct ObjectTopic {
  const char* name;
  std::span<const ObjectCategory> categories;
};
extern const std::span<const ObjectTopic> kObjectTopics;

// Returns the name of a class's bitmap in the icon folders of the language pack.
inline std::string IconFile(const ObjectCategory& category, const ObjectClass& c) {
  return std::string(c.acronym) + category.shape + ".bmp";
}

// An attribute that charts store for an object. The program looks some up by their code, and the others by their acronym.
struct ObjectAttribute {
  // The numbers are those of dictionary files.
  enum Type { kInteger = 1, kFloat = 2, kDouble = 3, kText = 4, kList = 6 };

  uint16_t code;
  const char* acronym;
  Type type;
};
extern const std::span<const ObjectAttribute> kObjectAttributes;
// Returns the code of an attribute. Throws std::logic_error for an unknown acronym.
uint16_t AttributeOf(std::string_view acronym);
constexpr uint16_t kNameAttribute = 200;
