// How the names of objects are cut into words, and how words compare. Whoever writes a word index and whoever searches it
// go by this. Any thread may call these.
//
// A word goes on to the end of the name, and case doesn't count: "Abbey Road (North)" is found by "abb", "road (n" and
// "north".
#pragma once

#include <array>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

#include "TrUtils/text/CodePage.h"

constexpr std::u16string_view kWordDelimiters = u" \t#$%@^-|/({[.,'\\\"\u00AB\r\n";
// Users don't type this sign before a number, so searches skip it.
constexpr char16_t kNumeroSign = u'\u2116';

// This table is indexed by character. No character beyond its end is a delimiter.
constexpr auto kIsDelimiter = [] {
  std::array<bool, 256> is = {};
  for (const char16_t delimiter : kWordDelimiters) is[delimiter] = true;
  return is;
}();
constexpr bool IsWordDelimiter(char16_t c) { return c < kIsDelimiter.size() && kIsDelimiter[c]; }

// Text as it lies in a file: at any address, up to a zero or the end of the bytes.
class FileText {
public:
  FileText() = default;
  explicit FileText(std::span<const uint8_t> bytes) : bytes_(bytes.data()), limit_(bytes.size() / 2) {}

  // Returns 0 at and after the end of the text.
  char16_t operator[](size_t i) const {
    char16_t c = 0;
    if (i < limit_) std::memcpy(&c, bytes_ + 2 * i, 2);
    return c;
  }
  size_t Length() const {
    size_t length = 0;
    while ((*this)[length] != 0) ++length;
    return length;
  }
  void AppendTo(std::u16string& text) const {
    const size_t length = Length(), before = text.size();
    text.resize(before + length);
    if (length) std::memcpy(text.data() + before, bytes_, 2 * length);
  }

private:
  const uint8_t* bytes_ = nullptr;
  size_t limit_ = 0;
};

// Where the letters of a word begin.
template <class Text>
size_t SkipDelimiters(const Text& text, size_t at = 0) {
  while (IsWordDelimiter(text[at])) ++at;
  return at;
}

// Calls visit(position) for each word. Any name has one, if only an empty one; "No.5" with the numero sign is found as
// "5", too. Text needs a zero at its end.
template <class Text, class Visit>
void ForEachWord(const Text& text, Visit visit) {
  size_t at = SkipDelimiters(text);
  do {
    visit(at);
    if (text[at] == kNumeroSign && text[at + 1] != 0 && !IsWordDelimiter(text[at + 1])) visit(at + 1);
    while (text[at] != 0 && !IsWordDelimiter(text[at])) ++at;
    at = SkipDelimiters(text, at);
  } while (text[at] != 0);
}

// Compares the word at a position with a text in capitals: -1 when the word sorts before the text, 0 when it begins
// with the text, and 1 otherwise.
template <class Text>
int CompareWord(const Text& name, size_t at, std::u16string_view capitals) {
  at = SkipDelimiters(name, at);
  for (size_t i = 0; i < capitals.size(); ++i) {
    const char16_t c = WcharToUpper(name[at + i]);
    if (c != capitals[i]) return c < capitals[i] ? -1 : 1;
  }
  return 0;
}

// Where a word goes on behind the text that it begins with; kNoMatch when it doesn't. The text may lack numero signs.
constexpr size_t kNoMatch = static_cast<size_t>(-1);
template <class Text>
size_t MatchWord(const Text& name, size_t at, std::u16string_view capitals) {
  at = SkipDelimiters(name, at);
  for (const char16_t wanted : capitals) {
    while (name[at] == kNumeroSign && wanted != kNumeroSign) ++at;
    if (WcharToUpper(name[at]) != wanted) return kNoMatch;
    ++at;
  }
  return at;
}

// The first word that begins with the text; kNoMatch when none does.
template <class Text>
size_t FindWord(const Text& name, std::u16string_view capitals) {
  size_t found = kNoMatch;
  ForEachWord(name, [&](size_t at) {
    if (found == kNoMatch && MatchWord(name, at, capitals) != kNoMatch) found = at;
  });
  return found;
}
