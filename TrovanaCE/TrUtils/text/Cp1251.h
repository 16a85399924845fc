// The 8-bit text of the community's messages: the short table of code page 1251, which holds the Russian letters, the
// numero sign and the ellipsis. Every other byte is the character of the same number. Any thread may call these.
#pragma once

#include <string>
#include <string_view>

std::u16string Cp1251ToWcs(std::string_view text);
// A character without a byte becomes a question mark: as any other letter, it would make one user's login another's.
std::string WcsToCp1251(std::u16string_view text);
// True when every character has a byte.
bool IsCp1251(std::u16string_view text);
