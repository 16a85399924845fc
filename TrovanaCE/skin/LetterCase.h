// Case conversion for the letters that the program's own case tables lack: č, š, ž, ł, ő and the other accented letters
// of central Europe, and ß, which they take for a capital ÿ. Those tables can't be changed, since the word indexes of
// charts are sorted by them, but what the user types must find a name in either case, and also without its accents.
// Any thread may call these.
#pragma once

#include <string>
#include <string_view>

#include "TrUtils/text/CodePage.h"

// Returns the small letter of such a capital, which is always the next code point. Any other character is returned
// unchanged.
constexpr char16_t SmallAccentedLetter(char16_t c) {
  const bool isEvenCapital = c % 2 == 0 && ((c >= 0x100 && c < 0x130) || (c >= 0x132 && c < 0x138) ||
                                            (c >= 0x14A && c < 0x178) || (c >= 0x218 && c < 0x21C));
  const bool isOddCapital = c % 2 == 1 && ((c >= 0x139 && c < 0x149) || (c >= 0x179 && c < 0x17F));
  return isEvenCapital || isOddCapital ? static_cast<char16_t>(c + 1) : c;
}

inline char16_t ToCapitalLetter(char16_t c) {
  const auto before = static_cast<char16_t>(c - 1);
  return SmallAccentedLetter(before) == c ? before : WcharToUpper(c);
}

inline char16_t ToSmallLetter(char16_t c) { return c == u'ß' ? c : SmallAccentedLetter(WcharToLower(c)); }

inline std::u16string ToSmallLetters(std::u16string_view text) {
  std::u16string small(text);
  for (char16_t& c : small) c = ToSmallLetter(c);
  return small;
}

// Small letters with accents, each group behind the plain letter that many people type in its place. Russians write ё
// only where it matters.
inline constexpr std::u16string_view kAccentedLetters[] = {
    u"aàáâãäåāăą", u"cçćĉċč",      u"dďđ",    u"eèéêëēĕėęě", u"gĝğġģ",      u"hĥħ",  u"iìíîïĩīĭįı",
    u"jĵ",         u"kķ",          u"lĺļľŀł", u"nñńņň",      u"oòóôõöøōŏő", u"rŕŗř", u"sśŝşšșß",
    u"tţťŧț",      u"uùúûüũūŭůűų", u"wŵ",     u"yýŷ",        u"zźżž",       u"её"};

// Returns the plain letter of a small one.
constexpr char16_t WithoutAccent(char16_t small) {
  for (const std::u16string_view group : kAccentedLetters) {
    if (group.find(small) != group.npos) return group[0];
  }
  return small;
}

// What two texts have in common that differ only in their case and their accents.
inline std::u16string ToPlainLetters(std::u16string_view text) {
  std::u16string plain(text);
  for (char16_t& c : plain) c = WithoutAccent(ToSmallLetter(c));
  return plain;
}
