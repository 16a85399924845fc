// The ways in which rows of the settings catalogue reach the application, and fill in the choices of a group.
//
// Getters and setters may be member functions or free functions. The list exchanges only booleans, numbers and texts
// with them. Only SettingsCatalogue.cpp includes this.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <type_traits>

#include "TrUtils/text/Format.h"
#include "app/settings/AppSettings.h"

namespace settings {

using App = TrAppSettings;

template <auto Get>
using ValueType = std::decay_t<std::invoke_result_t<decltype(Get), App&>>;

template <class T>
constexpr bool kIsNumber = std::is_enum_v<T> || (std::is_integral_v<T> && !std::is_same_v<T, bool>);

template <class T>
SettingsValue ToSetting(const T& value) {
  if constexpr (kIsNumber<T>) {
    return static_cast<int32_t>(value);
  } else {
    return value;
  }
}

template <class T>
T FromSetting(const SettingsValue& value) {
  if constexpr (kIsNumber<T>) {
    return static_cast<T>(std::get<int32_t>(value));
  } else {
    return std::get<T>(value);
  }
}

// Makes the access from a getter, a conversion of its result to the list's value, and a setter.
template <auto Get, auto ToList>
constexpr SettingAccess MakeAccess(void (*set)(App&, const SettingsValue&)) {
  SettingAccess access = {[](App& app) -> SettingsValue { return ToList(std::invoke(Get, app)); }, set};
  if constexpr (std::is_invocable_v<decltype(Get), PlainSettings>) {
    access.declared = []() -> SettingsValue { return ToList(std::invoke(Get, PlainSettings())); };
  }
  return access;
}

// Passes the value through unchanged.
template <auto Get, auto Set>
constexpr SettingAccess kPlain = MakeAccess<Get, &ToSetting<ValueType<Get>>>([](App& app, const SettingsValue& value) {
  std::invoke(Set, app, FromSetting<ValueType<Get>>(value));
});

// Presents one bit of a word as a boolean.
template <auto Get, auto Set, uint32_t Bit>
constexpr SettingAccess kBit = {[](App& app) -> SettingsValue { return (std::invoke(Get, app) & Bit) != 0; },
                                [](App& app, const SettingsValue& value) {
                                  const uint32_t others = std::invoke(Get, app) & ~Bit;
                                  std::invoke(Set, app, others | (std::get<bool>(value) ? Bit : 0));
                                }};

template <const auto& Bits>
int32_t CheckedChoices(uint32_t word) {
  int32_t checked = 0;
  for (size_t i = 0; i < std::size(Bits); ++i) checked |= (word & Bits[i]) ? 1 << i : 0;
  return checked;
}

// Maps each choice of a check list to a bit of a word. Of the word's other bits only those in `Kept` stay.
template <auto Get, auto Set, const auto& Bits, uint32_t Kept = 0>
constexpr SettingAccess kBits = MakeAccess<Get, &CheckedChoices<Bits>>([](App& app, const SettingsValue& value) {
  uint32_t word = std::invoke(Get, app) & Kept;
  for (size_t i = 0; i < std::size(Bits); ++i) word |= std::get<int32_t>(value) >> i & 1 ? Bits[i] : 0;
  std::invoke(Set, app, word);
});

// Maps each choice of a radio group to a number.
struct Steps {
  std::span<const int> numbers;
  int32_t other = -1;  // This choice is shown for a number that isn't in the table.
  std::u16string_view format = {};
  std::u16string_view none = {};  // the choice for 0
};

template <const Steps& Table>
int32_t StepOf(int number) {
  const auto found = std::ranges::find(Table.numbers, number);
  return found == Table.numbers.end() ? Table.other : static_cast<int32_t>(found - Table.numbers.begin());
}

template <auto Get, auto Set, const Steps& Table>
constexpr SettingAccess kStep = MakeAccess<Get, &StepOf<Table>>([](App& app, const SettingsValue& value) {
  const auto position = static_cast<size_t>(std::get<int32_t>(value));
  if (position < Table.numbers.size()) std::invoke(Set, app, Table.numbers[position]);
});

template <const Steps& Table>
void AddSteps(App&, SettingsList& choices) {
  for (const int number : Table.numbers) {
    const bool isNone = number == 0 && !Table.none.empty();
    choices.AddOption(isNone ? std::u16string(Table.none) : FormatWide(Table.format, number), false);
  }
}

// Maps each choice of a radio group to a name. The first choice is shown for a name that isn't in the list.
template <auto List, auto Get, auto Set>
constexpr SettingAccess kName = {[](App& app) -> SettingsValue {
                                   const auto names = std::invoke(List, app);
                                   const auto found = std::ranges::find(names, std::invoke(Get, app));
                                   return found == names.end() ? 0 : static_cast<int32_t>(found - names.begin());
                                 },
                                 [](App& app, const SettingsValue& value) {
                                   const auto names = std::invoke(List, app);
                                   const auto position = static_cast<size_t>(std::get<int32_t>(value));
                                   if (position < names.size()) std::invoke(Set, app, names[position]);
                                 }};

template <auto List>
void AddNames(App& app, SettingsList& choices) {
  for (const auto& name : std::invoke(List, app)) choices.AddOption(name, false);
}

template <const auto& Texts>
void AddTexts(App&, SettingsList& choices) {
  for (const std::u16string_view text : Texts) choices.AddOption(text, false);
}

// Accesses one field of the on-screen keyboard's saved state.
template <auto Field>
auto GetKeyboard(App& app) {
  return app.GetKeyboardState().*Field;
}

template <auto Field>
void SetKeyboard(App& app, const std::decay_t<decltype(KeyboardState().*Field)>& value) {
  KeyboardState state = app.GetKeyboardState();
  state.*Field = value;
  app.SetKeyboardState(state);
}

template <auto Field>
constexpr SettingAccess kKeyboard = kPlain<&GetKeyboard<Field>, &SetKeyboard<Field>>;

}  // namespace settings
