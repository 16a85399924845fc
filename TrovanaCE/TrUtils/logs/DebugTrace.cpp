#include "TrUtils/logs/DebugTrace.h"

#include <cstdarg>
#include <cstdio>

void DebugTrace(const char* format, ...) {
  char line[4096];
  va_list args;
  va_start(args, format);
  const int length = std::vsnprintf(line, sizeof line, format, args);
  va_end(args);
  // A single call keeps the lines of different threads from mixing.
  if (length >= 0) std::fprintf(stderr, "%s\n", line);
}
