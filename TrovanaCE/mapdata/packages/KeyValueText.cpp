#include "mapdata/packages/KeyValueText.h"

#include <algorithm>
#include <cfloat>

#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"

bool KeyValueText::Parse(std::u16string_view text) {
  for (size_t position = 0; position < text.size();) {
    const std::u16string line = WStringNextToken(text, u"\r\n", position);
    const size_t keyEnd = line.find_first_of(u" =");
    if (keyEnd == line.npos) continue;
    values_.emplace(line.substr(0, keyEnd), line.substr(std::min(line.find_first_not_of(u" =", keyEnd), line.size())));
  }
  return !text.empty();
}

const std::u16string* KeyValueText::GetText(std::u16string_view key) const {
  const auto found = values_.find(key);
  return found != values_.end() ? &found->second : nullptr;
}

int32_t KeyValueText::GetInt(std::u16string_view key) const {
  const std::u16string* text = GetText(key);
  return text ? WcsToInt(*text) : -1;
}

double KeyValueText::GetDouble(std::u16string_view key) const {
  const std::u16string* text = GetText(key);
  return text ? WcsToDouble(*text) : DBL_MAX;
}
