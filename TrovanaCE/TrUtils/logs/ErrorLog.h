// The program's log of what went wrong: Log\errors.txt, 8-bit lines, started afresh past 64 KB.
//
// Any thread may write. Nothing here fails or allocates from jMem: an unwritable log loses its line.
#pragma once

#include <string_view>

void LogPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
// These log the text literally; a '%' has no special meaning.
void LogText(std::string_view text);
void LogText(std::u16string_view text);
