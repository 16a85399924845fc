// The words that TrApp::ExecuteCommand knows.
#pragma once

#include <string_view>

// True when the dispatcher has a row for the word, in any letter case.
bool IsCommandWord(std::u16string_view word);
