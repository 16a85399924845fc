// The device speaks UTF-16, this machine UTF-8. What isn't valid on one side becomes U+FFFD on the other.
#pragma once

#include <string>
#include <string_view>

namespace platform {

std::string ToUtf8(std::u16string_view text);
std::u16string FromUtf8(std::string_view text);

// Without the blanks, tabs and carriage returns at both ends.
std::string_view Trimmed(std::string_view text);

// Folds case as file names and window titles are compared: ASCII, Latin-1 and Cyrillic letters.
char16_t FoldCase(char16_t c);
std::u16string FoldCase(std::u16string_view text);

}  // namespace platform
