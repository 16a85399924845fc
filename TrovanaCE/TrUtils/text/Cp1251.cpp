#include "TrUtils/text/Cp1251.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr uint8_t kFirstLetterByte = 0xC0;
constexpr char16_t kFirstLetter = u'А', kLastLetter = u'я';
constexpr struct {
  uint8_t byte;
  char16_t character;
} kOthers[] = {{0xA8, u'Ё'}, {0xB8, u'ё'}, {0xB9, u'№'}, {0x85, u'…'}};

char16_t ToCharacter(uint8_t byte) {
  if (byte >= kFirstLetterByte) return static_cast<char16_t>(kFirstLetter + byte - kFirstLetterByte);
  for (const auto& other : kOthers) {
    if (other.byte == byte) return other.character;
  }
  return byte;
}

uint8_t ToByte(char16_t character) {
  if (character >= kFirstLetter && character <= kLastLetter) {
    return static_cast<uint8_t>(kFirstLetterByte + character - kFirstLetter);
  }
  for (const auto& other : kOthers) {
    if (other.character == character) return other.byte;
  }
  return character <= UINT8_MAX ? static_cast<uint8_t>(character) : '?';
}

}  // namespace

std::u16string Cp1251ToWcs(std::string_view text) {
  std::u16string wide;
  for (const char byte : text) wide += ToCharacter(static_cast<uint8_t>(byte));
  return wide;
}

std::string WcsToCp1251(std::u16string_view text) {
  std::string bytes;
  for (const char16_t character : text) bytes += static_cast<char>(ToByte(character));
  return bytes;
}

bool IsCp1251(std::u16string_view text) {
  return std::ranges::none_of(text, [](char16_t character) { return character != u'?' && ToByte(character) == '?'; });
}
