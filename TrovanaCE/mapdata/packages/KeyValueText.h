// A text of lines such as "Name = Anna Smith". A key ends at its first blank or '='; the value begins after the run of
// those and reaches to the end of the line. Keys are case sensitive, and of two equal ones the first counts.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

class KeyValueText {
public:
  // False for an empty text.
  bool Parse(std::u16string_view text);

  // An absent key gives null, -1 and the largest double.
  const std::u16string* GetText(std::u16string_view key) const;
  int32_t GetInt(std::u16string_view key) const;
  double GetDouble(std::u16string_view key) const;

private:
  std::map<std::u16string, std::u16string, std::less<>> values_;
};
