// A line for the developer, to the program's error stream. Any thread.
#pragma once

void DebugTrace(const char* format, ...) __attribute__((format(printf, 1, 2)));
