// Why the program can't start: a dated line in Log\TrTrace.txt, and one on the terminal.
#pragma once

void ReportStartupError(const char* text);
