// Comparing, searching and reading numbers in text, the way the program's files were sorted and written.
//
// The 8-bit and the UTF-16 form of an operation behave alike. Positions are indices, kNotFound when there is none.
// "exact" compares units as they are; otherwise case is folded by CodePage.h's tables. The standard library does the
// rest: length, copy, append, plain search.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

constexpr size_t kNotFound = static_cast<size_t>(-1);

// These three-way comparisons return -1, 0 or 1. `diffAt` receives the index in b of the first difference.
int WcsCmpEx(std::u16string_view a, std::u16string_view b, bool exact = false, size_t* diffAt = nullptr);
int StrCmpFold(std::string_view a, std::string_view b, bool exact = false, size_t* diffAt = nullptr);
// These ignore case by the basic table. In 8-bit text only A to Z are folded.
int WcsICmp(std::u16string_view a, std::u16string_view b);
int StrICmp(std::string_view a, std::string_view b);
// Passes over those characters of a that are in skip.
int WcsCmpSkipping(std::u16string_view a, std::u16string_view b, std::u16string_view skip, size_t* diffAt = nullptr);
// Compares each text only up to its first character from `delims`.
int WcsCmpUpTo(std::u16string_view a, std::u16string_view b, bool exact, std::u16string_view delims);

// An empty prefix never matches here.
bool WcsHasPrefix(std::u16string_view s, std::u16string_view prefix, bool exact = false);
bool WcsHasPrefixSkipping(std::u16string_view s, std::u16string_view prefix, std::u16string_view skip);

// Returns the position just past the first occurrence of t in s.
size_t WcsStrFold(std::u16string_view s, std::u16string_view t, bool exact = false);
size_t StrStrFold(std::string_view s, std::string_view t, bool exact = false);
// Works like WcsStrFold, but searches only up to the first line break.
size_t WcsFindInLine(std::u16string_view t, std::u16string_view s);
size_t StrFindInLine(std::string_view t, std::string_view s);

// The first run of characters of the set, from a position on: begin and end of the run.
struct DelimRun {
  size_t begin = kNotFound;
  size_t end = kNotFound;  // kNotFound also when the run reaches the end of the text
};
DelimRun WcsFindDelimRun(std::u16string_view set, std::u16string_view s, size_t from = 0);

// These read a number as far as it goes and never fail; `used` receives the count of characters read. They are lenient
// in ways that files rely on; see the .cpp.
int32_t WcsToInt(std::u16string_view s, size_t* used = nullptr);
int32_t StrToInt(std::string_view s, size_t* used = nullptr);
uint32_t WcsHexToUInt(std::u16string_view s, size_t* used = nullptr);  // 0x1F, 1F; 0 alone ends it
uint32_t WcsBinToUInt(std::u16string_view s, size_t* used = nullptr);  // 0b101
double WcsToDouble(std::u16string_view s, size_t* used = nullptr);     // no exponent
double StrToDouble(std::string_view s, size_t* used = nullptr);

std::string UIntToDigits(uint32_t value, uint32_t radix = 10);
std::u16string UIntToWcs(uint32_t value, uint32_t radix = 10);
// Truncates to so many decimals, drops trailing zeros and always keeps the point: "12.5", "3.".
std::string DoubleToFixed(double value, uint32_t digits);

void WcsUpperInPlace(std::u16string& s);
void WcsToLowerInPlace(std::u16string& s);
