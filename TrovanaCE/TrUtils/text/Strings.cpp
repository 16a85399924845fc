#include "TrUtils/text/Strings.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/CodePage.h"

namespace {

constexpr bool IsBlank(char32_t c) { return c == ' ' || c == '\t'; }

// These policies map a character to the value that it is compared by.
struct AsIs {
  uint8_t operator()(char c) const { return static_cast<uint8_t>(c); }
  char16_t operator()(char16_t c) const { return c; }
};
struct Upper {
  uint8_t operator()(char c) const {
    const uint8_t byte = static_cast<uint8_t>(c);
    const uint8_t folded = byte > 64 ? Cp1251FoldTable[byte] : byte;
    return folded == ' ' ? byte : folded;
  }
  char16_t operator()(char16_t c) const { return WcharToUpper(c); }
};
struct LowerBasic {
  uint8_t operator()(char c) const { return static_cast<uint8_t>(c >= 'A' && c <= 'Z' ? c + 0x20 : c); }
  char16_t operator()(char16_t c) const { return WcharToLowerBasic(c); }
};

template <class Char, class Fold>
int Compare(std::basic_string_view<Char> a, std::basic_string_view<Char> b, Fold fold, size_t* diffAt = nullptr) {
  const size_t shared = std::min(a.size(), b.size());
  size_t i = 0;
  while (i < shared && (a[i] == b[i] || fold(a[i]) == fold(b[i]))) ++i;
  if (diffAt) *diffAt = i;
  if (i < shared) return fold(a[i]) < fold(b[i]) ? -1 : 1;
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

template <class Char, class Fold>
size_t FindPast(std::basic_string_view<Char> s, std::basic_string_view<Char> t, Fold fold) {
  if (s.empty() || t.size() > s.size()) return kNotFound;
  if (t.empty()) return 0;
  const auto first = fold(t[0]);
  for (size_t at = 0; at + t.size() <= s.size(); ++at) {
    if (fold(s[at]) != first) continue;
    size_t i = 1;
    while (i < t.size() && fold(s[at + i]) == fold(t[i])) ++i;
    if (i == t.size()) return at + i;
  }
  return kNotFound;
}

template <class Char>
size_t FindPast(std::basic_string_view<Char> s, std::basic_string_view<Char> t, bool exact) {
  if (!exact) return FindPast(s, t, Upper());
  const size_t at = s.empty() ? kNotFound : s.find(t);
  return at == kNotFound ? kNotFound : at + t.size();
}

template <class Char>
std::basic_string_view<Char> FirstLine(std::basic_string_view<Char> s) {
  constexpr Char kBreaks[] = {'\r', '\n'};
  return s.substr(0, s.find_first_of(kBreaks, 0, 2));
}

// A '-' counts until the value is no longer zero, so "0-5" is -5. Blanks are passed over until the number has begun:
// in 8-bit text that is its first digit but 0, in UTF-16 text its first digit.
template <class Char>
int32_t ReadInt(std::basic_string_view<Char> s, size_t* used) {
  uint32_t value = 0;
  bool negative = false;
  bool begun = false;
  size_t i = 0;
  for (; i < s.size(); ++i) {
    const Char c = s[i];
    if (c >= '0' && c <= '9') {
      value = value * 10 + static_cast<uint32_t>(c - '0');
      begun = value != 0 || std::is_same_v<Char, char16_t>;
    } else if (c == '-' && value == 0) {
      negative = true;
    } else if (!IsBlank(c) || begun) {
      break;
    }
  }
  if (used) *used = i;
  return static_cast<int32_t>(negative ? 0u - value : value);
}

// A '-' anywhere makes the number negative and never ends it; a second point is passed over.
template <class Char>
double ReadDouble(std::basic_string_view<Char> s, size_t* used) {
  constexpr double kFinest = 1e100;  // digits beyond can't change the result, and the divisor has to stay finite
  double whole = 0;
  double fraction = 0;
  double divisor = 1;
  bool negative = false;
  bool point = false;
  size_t i = 0;
  for (; i < s.size(); ++i) {
    const Char c = s[i];
    if (c >= '0' && c <= '9') {
      if (!point) {
        whole = whole * 10 + (c - '0');
      } else if (divisor < kFinest) {
        fraction = fraction * 10 + (c - '0');
        divisor *= 10;
      }
    } else if (c == '-') {
      negative = true;
    } else if (c == '.') {
      point = true;
    } else if (!IsBlank(c) || whole != 0 || fraction != 0) {
      break;
    }
  }
  if (used) *used = i;
  const double value = (whole * divisor + fraction) / divisor;
  return negative ? -value : value;
}

// Reads a number after any blanks and a prefix such as "0x". A 0 that the letter doesn't follow is the whole number.
uint32_t ReadPrefixed(std::u16string_view s, uint32_t radix, char16_t letter, bool needsPrefix, size_t* used) {
  size_t i = 0;
  while (i < s.size() && IsBlank(s[i])) ++i;
  uint32_t value = 0;
  bool digits = !needsPrefix;
  if (i < s.size() && s[i] == '0') {
    ++i;
    digits = i < s.size() && WcharToUpperBasic(s[i]) == letter;
    if (digits) ++i;
  }
  for (; digits && i < s.size(); ++i) {
    const char16_t c = WcharToUpperBasic(s[i]);
    const uint32_t digit = c >= '0' && c <= '9' ? c - '0' : c >= 'A' && c <= 'F' ? c - 'A' + 10 : radix;
    if (digit >= radix) break;
    value = value * radix + digit;
  }
  if (used) *used = i;
  return value;
}

}  // namespace

int WcsCmpEx(std::u16string_view a, std::u16string_view b, bool exact, size_t* diffAt) {
  return exact ? Compare(a, b, AsIs(), diffAt) : Compare(a, b, Upper(), diffAt);
}

int StrCmpFold(std::string_view a, std::string_view b, bool exact, size_t* diffAt) {
  return exact ? Compare(a, b, AsIs(), diffAt) : Compare(a, b, Upper(), diffAt);
}

int WcsICmp(std::u16string_view a, std::u16string_view b) { return Compare(a, b, LowerBasic()); }
int StrICmp(std::string_view a, std::string_view b) { return Compare(a, b, LowerBasic()); }

int WcsCmpSkipping(std::u16string_view a, std::u16string_view b, std::u16string_view skip, size_t* diffAt) {
  size_t i = 0;
  size_t j = 0;
  int result = 0;
  while (result == 0 && j < b.size()) {
    if (i < a.size() && skip.find(a[i]) != kNotFound) {
      ++i;
      continue;
    }
    const char16_t left = i < a.size() ? WcharToUpper(a[i]) : u'\0';
    const char16_t right = WcharToUpper(b[j]);
    if (i == a.size() || left < right) {
      result = -1;
    } else if (left > right) {
      result = 1;
    } else {
      ++i;
      ++j;
    }
  }
  if (diffAt) *diffAt = j;
  return result == 0 && i < a.size() ? 1 : result;
}

int WcsCmpUpTo(std::u16string_view a, std::u16string_view b, bool exact, std::u16string_view delims) {
  for (size_t i = 0;; ++i) {
    const auto at = [&](std::u16string_view s) { return i == s.size() ? u'\0' : exact ? s[i] : WcharToUpper(s[i]); };
    const char16_t left = at(a);
    const char16_t right = at(b);
    const bool leftEnds = left == 0 || delims.find(left) != kNotFound;
    const bool rightEnds = right == 0 || delims.find(right) != kNotFound;
    if (leftEnds || rightEnds) return leftEnds == rightEnds ? 0 : leftEnds ? -1 : 1;
    if (left != right) return left < right ? -1 : 1;
  }
}

bool WcsHasPrefix(std::u16string_view s, std::u16string_view prefix, bool exact) {
  return !prefix.empty() && s.size() >= prefix.size() && WcsCmpEx(s.substr(0, prefix.size()), prefix, exact) == 0;
}

bool WcsHasPrefixSkipping(std::u16string_view s, std::u16string_view prefix, std::u16string_view skip) {
  size_t matched = 0;
  WcsCmpSkipping(s, prefix, skip, &matched);
  return !prefix.empty() && matched == prefix.size();
}

size_t WcsStrFold(std::u16string_view s, std::u16string_view t, bool exact) { return FindPast(s, t, exact); }
size_t StrStrFold(std::string_view s, std::string_view t, bool exact) { return FindPast(s, t, exact); }
size_t WcsFindInLine(std::u16string_view t, std::u16string_view s) { return FindPast(FirstLine(s), t, true); }
size_t StrFindInLine(std::string_view t, std::string_view s) { return FindPast(FirstLine(s), t, true); }

DelimRun WcsFindDelimRun(std::u16string_view set, std::u16string_view s, size_t from) {
  DelimRun run;
  run.begin = s.find_first_of(set, from);
  if (run.begin != kNotFound) run.end = s.find_first_not_of(set, run.begin);
  return run;
}

int32_t WcsToInt(std::u16string_view s, size_t* used) { return ReadInt(s, used); }
int32_t StrToInt(std::string_view s, size_t* used) { return ReadInt(s, used); }
uint32_t WcsHexToUInt(std::u16string_view s, size_t* used) { return ReadPrefixed(s, 16, u'X', false, used); }
uint32_t WcsBinToUInt(std::u16string_view s, size_t* used) { return ReadPrefixed(s, 2, u'B', true, used); }
double WcsToDouble(std::u16string_view s, size_t* used) { return ReadDouble(s, used); }
double StrToDouble(std::string_view s, size_t* used) { return ReadDouble(s, used); }

std::string UIntToDigits(uint32_t value, uint32_t radix) {
  char digits[32];
  char* first = std::end(digits);
  radix = std::clamp(radix, 2u, 36u);
  do {
    *--first = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[value % radix];
    value /= radix;
  } while (value != 0);
  return {first, std::end(digits)};
}

std::u16string UIntToWcs(uint32_t value, uint32_t radix) {
  const std::string digits = UIntToDigits(value, radix);
  return {digits.begin(), digits.end()};
}

std::string DoubleToFixed(double value, uint32_t digits) {
  double whole = 0;
  double fraction = std::modf(std::fabs(value), &whole);
  std::string text = value < 0 ? "-" : "";
  text += UIntToDigits(SaturateCast<uint32_t>(whole)) + '.';
  for (; digits > 0 && fraction > 0; --digits) {
    fraction = std::modf(fraction * 10, &whole);
    text += static_cast<char>('0' + static_cast<int>(whole));
  }
  while (text.back() == '0') text.pop_back();
  return text;
}

void WcsUpperInPlace(std::u16string& s) {
  for (char16_t& c : s) c = WcharToUpper(c);
}

void WcsToLowerInPlace(std::u16string& s) {
  for (char16_t& c : s) c = WcharToLower(c);
}
