// Object sets in memory for tests and benchmarks.
#pragma once

#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/objects/ObjectSetWriter.h"

inline MapObjectSet OpenSet(ObjectSetWriter& writer, uint32_t codePage = kCpUtf8) {
  MapObjectSet set;
  set.Open(std::make_unique<jMemStream>(writer.Finish()), codePage);
  return set;
}

constexpr uint16_t kLabel = 200;  // the attribute of names

inline ObjectText Named(uint16_t code, std::u16string_view name) { return {code, {{kLabel, std::u16string(name)}}}; }

// Names of one to three words, in both alphabets and with everything that stands in names.
inline std::u16string RandomName(std::minstd_rand& random) {
  constexpr std::u16string_view kWords[] = {
      u"Main",   u"Market", u"Élysée", u"elm",   u"(Old",  u"Östra",  u"Главная", u"главный", u"Ёлочная", u"«Мир",
      u"School", u"№5",     u"5",      u"12a",   u"St.",   u"O'Hara", u"Şişli",   u"шоссе",   u"M",       u"Mainz",
      u"[North", u"Žalec",  u"ulica",  u"Улица", u"Čapek", u"-",      u"мост",    u"Ma",      u"№12",     u"çarşı"};
  std::u16string name;
  for (uint32_t words = 1 + random() % 3; words > 0; --words) {
    if (!name.empty()) name += random() % 4 == 0 ? u'-' : u' ';
    name += kWords[random() % std::size(kWords)];
  }
  return name;
}
