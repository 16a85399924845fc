// Writes a line for the developer to the program's error stream. Any thread may call it.
#pragma once

void DebugTrace(const char* format, ...) __attribute__((format(printf, 1, 2)));
