#include "platform/Text.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace platform {

namespace {

constexpr char16_t kReplacement = 0xFFFD;

bool EightAscii(const uint8_t* from) {
  uint64_t word;
  std::memcpy(&word, from, 8);
  return (word & 0x8080808080808080u) == 0;
}

// Decodes one character that isn't ASCII. A byte that can't begin or continue a character counts as one bad character.
size_t DecodeUtf8(const uint8_t* from, size_t size, char32_t& out) {
  const uint8_t lead = from[0];
  const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
  out = kReplacement;
  if (lead < 0xC2 || lead > 0xF4) return 1;
  // The second byte's range rules out long forms, surrogates and everything past U+10FFFF.
  uint8_t low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
  uint8_t high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
  char32_t c = lead & (0x7F >> length);
  for (size_t i = 1; i < length; ++i) {
    if (i == size || from[i] < low || from[i] > high) return i;
    c = c << 6 | (from[i] & 0x3F);
    low = 0x80;
    high = 0xBF;
  }
  out = c;
  return length;
}

}  // namespace

std::u16string FromUtf8(std::string_view text) {
  std::u16string out(text.size(), u'\0');  // UTF-16 never needs more units than UTF-8 has bytes.
  char16_t* to = out.data();
  const auto* at = reinterpret_cast<const uint8_t*>(text.data());
  const auto* const end = at + text.size();
  while (at < end) {
    if (end - at >= 8 && EightAscii(at)) {
      for (int i = 0; i < 8; ++i) *to++ = *at++;
    } else if (*at < 0x80) {
      *to++ = *at++;
    } else if (*at >= 0xC2 && *at < 0xE0 && end - at >= 2 && (at[1] & 0xC0) == 0x80) {  // Cyrillic among others
      *to++ = static_cast<char16_t>((at[0] & 0x1F) << 6 | (at[1] & 0x3F));
      at += 2;
    } else {
      char32_t c;
      at += DecodeUtf8(at, end - at, c);
      if (c >= 0x10000) {
        *to++ = static_cast<char16_t>(0xD7C0 + (c >> 10));
        c = 0xDC00 + (c & 0x3FF);
      }
      *to++ = static_cast<char16_t>(c);
    }
  }
  out.resize(to - out.data());
  return out;
}

std::string ToUtf8(std::u16string_view text) {
  std::string out(text.size() * 3, '\0');
  char* to = out.data();
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t c = text[i];
    if (c < 0x80) {
      *to++ = static_cast<char>(c);
      continue;
    }
    if (c < 0x800) {
      *to++ = static_cast<char>(0xC0 | c >> 6);
      *to++ = static_cast<char>(0x80 | (c & 0x3F));
      continue;
    }
    if (c >= 0xD800 && c < 0xE000) {
      const bool pair = c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
      if (pair) {
        c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
        *to++ = static_cast<char>(0xF0 | c >> 18);
        *to++ = static_cast<char>(0x80 | (c >> 12 & 0x3F));
        *to++ = static_cast<char>(0x80 | (c >> 6 & 0x3F));
        *to++ = static_cast<char>(0x80 | (c & 0x3F));
        continue;
      }
      c = kReplacement;
    }
    *to++ = static_cast<char>(0xE0 | c >> 12);
    *to++ = static_cast<char>(0x80 | (c >> 6 & 0x3F));
    *to++ = static_cast<char>(0x80 | (c & 0x3F));
  }
  out.resize(to - out.data());
  return out;
}

std::string_view Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

char16_t FoldCase(char16_t c) {
  if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
  if (c >= 0xC0 && c <= 0xDE && c != 0xD7) return c + 32;
  if (c >= 0x410 && c <= 0x42F) return c + 32;
  if (c >= 0x400 && c <= 0x40F) return c + 80;
  // Further Cyrillic letters stand in pairs, the capital on the even place.
  if ((c >= 0x460 && c <= 0x481) || (c >= 0x48A && c <= 0x4BF) || (c >= 0x4D0 && c <= 0x52F)) return c | 1;
  return c;
}

std::u16string FoldCase(std::u16string_view text) {
  std::u16string out(text);
  std::transform(out.begin(), out.end(), out.begin(), [](char16_t c) { return FoldCase(c); });
  return out;
}

}  // namespace platform
