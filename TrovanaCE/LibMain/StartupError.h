// Reports why the program can't start, with a dated line in Log\TrTrace.txt and a line on the terminal.
#pragma once

void ReportStartupError(const char* text);
