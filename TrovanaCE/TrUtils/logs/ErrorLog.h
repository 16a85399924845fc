// The program's log of what went wrong: Log\errors.txt, 8-bit lines, started afresh past 64 KB.
//
// Any thread may write. Nothing here fails or allocates from jMem: an unwritable log loses its line.
#pragma once

#include <string>
#include <string_view>

void LogPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
// These log the text literally; a '%' has no special meaning.
void LogText(std::string_view text);
void LogText(std::u16string_view text);

// Makes one line of a text in UTF-8: control characters become blanks. A name from a server could otherwise begin a line
// of its own, or command the terminal that shows the log.
std::string LogLine(std::string_view text);
