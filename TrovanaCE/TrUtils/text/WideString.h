// Small operations on UTF-16 strings that the standard library lacks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Both compare after lower-casing by the full case table. The first returns -1, 0 or 1.
int WStringICmp(std::u16string_view a, std::u16string_view b);
inline bool SameWord(std::u16string_view a, std::u16string_view b) { return WStringICmp(a, b) == 0; }

void WStringTrim(std::u16string& s);  // blanks and tabs
std::u16string_view Trimmed(std::u16string_view s);

int WStringReplaceChar(std::u16string& s, char16_t from, char16_t to);
int WStringReplaceAll(std::u16string& s, std::u16string_view from, std::u16string_view to);

// Returns the next run of characters that aren't delimiters, from `position` on. When there is none, the result is
// empty and the position -1.
std::u16string WStringNextToken(std::u16string_view s, std::u16string_view delimiters, size_t& position);
// Keeps empty pieces between separators, drops an empty last one.
std::vector<std::u16string> WStringSplit(std::u16string_view s, std::u16string_view separator);
// Splitting "k=v=w" at "=" gives k and v. Without a separator the whole text goes into `after`.
void WStringSplitAt(std::u16string_view s, std::u16string_view separator, std::u16string& before,
                    std::u16string& after);

std::u16string_view WStringBetween(std::u16string_view s, char16_t first, char16_t second);
// Both give the whole text when the character doesn't occur.
std::u16string_view WStringAfterLast(std::u16string_view s, char16_t c);
std::u16string_view WStringBeforeLast(std::u16string_view s, char16_t c);

// Prepares a text to be a field of a line: separators, line breaks and NULs become blanks.
std::u16string CleanField(std::u16string_view text, std::u16string_view separators);

// These read and write whole UTF-16 files with a byte order mark.
bool ReadUtf16File(std::u16string& out, std::u16string_view path);
[[nodiscard]] bool WriteUtf16File(std::u16string_view text, std::u16string_view path);
