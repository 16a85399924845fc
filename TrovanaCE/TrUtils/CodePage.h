// Between the program's UTF-16 and the 8-bit text of files, wires and the machine.
//
// Code page 1251 is converted by tables of our own; 0 is the machine's own code page, which is UTF-8 here; 65001 is
// UTF-8. Other pages go through the system. Bytes that mean nothing become U+FFFD, characters without a byte '?'.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

constexpr uint32_t kCpSystem = 0;
constexpr uint32_t kCpCyrillic = 1251;
constexpr uint32_t kCpUtf8 = 65001;

std::u16string MbToWcs(std::string_view text, uint32_t codePage = kCpUtf8);
std::string WcsToMb(std::u16string_view text, uint32_t codePage = kCpUtf8);

// One character, by the wider Cyrillic table that formats and scans use.
char16_t CyrByteToWide(uint8_t byte);
uint8_t WcharToCyrByte(char16_t c);

// Case by tables of our own: Latin, Turkish, Azerbaijani and Cyrillic letters. The basic pair knows only A to Z and
// Cyrillic. Sorted tables in files were written with them.
char16_t WcharToLower(char16_t c);
char16_t WcharToUpper(char16_t c);
char16_t WcharToLowerBasic(char16_t c);
char16_t WcharToUpperBasic(char16_t c);

// What 8-bit comparisons without regard to case look up for bytes above 64; a blank marks a byte that is no letter.
extern const uint8_t Cp1251FoldTable[256];
