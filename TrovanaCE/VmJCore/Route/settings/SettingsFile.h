// Settings structs that can be read from a text file: lines "key=value" in UTF-16 with its byte-order mark, or in 8 bits;
// '#' begins a comment.
//
// A struct's own defaults are the defaults: a key that the file doesn't name keeps its value, and a text that is no value
// gives the default. Flags are 1 or 0.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

// A member and the name that files call it by.
template <class Settings>
struct SettingField {
  std::u16string_view key;
  std::variant<bool Settings::*, uint8_t Settings::*, uint32_t Settings::*, double Settings::*,
               std::u16string Settings::*>
      member;
};

// Each overload returns false, and leaves the value unchanged, when the text doesn't begin with a value of its type.
bool ReadSetting(std::u16string_view text, bool& value);
bool ReadSetting(std::u16string_view text, uint8_t& value);
bool ReadSetting(std::u16string_view text, uint32_t& value);
bool ReadSetting(std::u16string_view text, double& value);
bool ReadSetting(std::u16string_view text, std::u16string& value);

// Calls take for each line that has a key. False when the file can't be read.
bool ReadSettingLines(std::u16string_view path,
                      const std::function<void(std::u16string_view key, std::u16string_view value)>& take);

template <class Settings>
bool LoadSettings(std::u16string_view path, std::span<const SettingField<Settings>> fields, Settings& settings) {
  static const Settings kDefaults;
  return ReadSettingLines(path, [&](std::u16string_view key, std::u16string_view text) {
    for (const SettingField<Settings>& field : fields) {
      if (field.key != key) continue;
      std::visit(
          [&](auto member) {
            if (!ReadSetting(text, settings.*member)) settings.*member = kDefaults.*member;
          },
          field.member);
      return;
    }
  });
}
