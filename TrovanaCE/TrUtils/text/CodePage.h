// Converts between the program's UTF-16 and the 8-bit text of files, protocols and the machine.
//
// Code page 1251 is converted by tables of our own; 0 is the machine's own code page, which is UTF-8 here; 65001 is
// UTF-8. Other pages go through the system; an unknown one gives an empty text. Bytes that mean nothing become U+FFFD,
// characters without a byte '?'. Any thread may call these.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

constexpr uint32_t kCpSystem = 0;
constexpr uint32_t kCpCyrillic = 1251;
constexpr uint32_t kCpUtf8 = 65001;

std::u16string MbToWcs(std::string_view text, uint32_t codePage = kCpUtf8);
std::string WcsToMb(std::u16string_view text, uint32_t codePage = kCpUtf8);
// The text that lies as UTF-16 in the bytes, without its byte order mark. Half a character at the end is left out.
std::u16string Utf16Text(std::span<const uint8_t> bytes);

// These convert a character or a whole text by the wider Cyrillic table, which formatting and scanning use.
char16_t CyrByteToWide(uint8_t byte);
uint8_t WcharToCyrByte(char16_t c);
std::u16string AsciiToWcs(std::string_view text);
std::string WcsToAscii(std::u16string_view text);

// All characters that have a case lie within this table.
using CaseTable = std::array<char16_t, 0x500>;
extern const CaseTable kLowerCase;
extern const CaseTable kUpperCase;
extern const CaseTable kLowerCaseBasic;

// These change case by our own tables, which cover Latin, Turkish, Azerbaijani and Cyrillic letters. The basic pair
// knows only A to Z and Cyrillic. The sorted tables in files were written with them.
inline char16_t WcharToLower(char16_t c) { return c < kLowerCase.size() ? kLowerCase[c] : c; }
inline char16_t WcharToUpper(char16_t c) { return c < kUpperCase.size() ? kUpperCase[c] : c; }
inline char16_t WcharToLowerBasic(char16_t c) { return c < kLowerCaseBasic.size() ? kLowerCaseBasic[c] : c; }
char16_t WcharToUpperBasic(char16_t c);

// Case-blind 8-bit comparisons look up bytes above 64 in this table. A blank marks a byte that is no letter.
extern const std::array<uint8_t, 256> Cp1251FoldTable;
