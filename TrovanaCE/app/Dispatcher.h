// The words that TrApp::ExecuteCommand knows.
#pragma once

#include <string_view>
#include <vector>

// True when the dispatcher has a row for the word, in any letter case.
bool IsCommandWord(std::u16string_view word);
// The words of all its rows.
std::vector<std::u16string_view> GetCommandWords();
