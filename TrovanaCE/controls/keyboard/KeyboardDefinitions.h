// The on-screen keyboards that the skin defines, and which type and language is the current one.
//
// The table is read from the skin when it is first needed, in the order of the elements' names. Pointers into it hold
// until ReleaseKeyboardTables. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "skin/cells/KeyboardCells.h"

struct KeyboardDefinition {
  enum Flags : uint32_t {
    kNotInCycle = 1,   // "kbd_ChangeType" skips it.
    kDigits = 2,       // Screens that ask for a number switch to it.
    kSystemPanel = 4,  // It needs the device's input engine, and is left out without one.
  };

  std::u16string type;
  std::u16string lang;
  std::u16string layout;  // The name lacks the suffix of the orientation.
  uint32_t flags = 0;
  KeyMap items;
};

// Forgets the table. Call it after the skin was reloaded.
void ReleaseKeyboardTables();
// Returns to the type and language of the program's start.
void ResetCurrentKeyboard();

// ---- Lookups. These see only the definitions of the current language, and return null when none fits.
const KeyboardDefinition* GetCurrentKeyboardDefinition();
// Returns the definition after that of the type, wrapping around. An empty optional stands for the first definition.
const KeyboardDefinition* GetNextKeyboardDefinition(std::optional<std::u16string_view> type);
// Returns the first definition with one of the flags, starting at that of the type, without wrapping.
const KeyboardDefinition* FindKeyboardDefinitionWithFlags(uint32_t mask, std::optional<std::u16string_view> type);
// Returns the type that "kbd_ChangeType" switches to, or an empty string.
std::u16string GetNextKeyboardType();
// Returns the types that the settings offer as the default keyboard.
std::vector<std::u16string> GetOfferedKeyboardTypes();

// Returns the definition of the current type and language. Failing that, it takes one of the current type, or the first
// of all, and makes its language the current one. Returns null when the skin has no keyboard.
const KeyboardDefinition* ChooseKeyboardDefinition();

// ---- The current keyboard. Its language starts as that of the screens, and follows when the user changes that.
const std::u16string& GetKeyboardLanguage();
const std::u16string& GetKeyboardType();
const std::u16string& GetPreviousKeyboardType();
// Every keyboard that shows changes at once.
void SetKeyboardLanguage(std::u16string_view language);
// Changes every visible keyboard at once, and then notifies the listener.
void SetKeyboardTypeForAll(std::u16string_view type);

// Is notified of each change of the keyboard type for as long as it lives. Only the newest listener is notified, which
// belongs to the innermost screen.
class KeyboardListener {
public:
  explicit KeyboardListener(std::function<void()> onTypeChanged);
  ~KeyboardListener();
  KeyboardListener(const KeyboardListener&) = delete;
  KeyboardListener& operator=(const KeyboardListener&) = delete;

private:
  friend void SetKeyboardTypeForAll(std::u16string_view type);
  std::function<void()> onTypeChanged_;
};

// Shows the keyboard of digits, if the skin has one, for as long as it lives.
class DigitsKeyboard {
public:
  DigitsKeyboard();
  ~DigitsKeyboard();
  DigitsKeyboard(const DigitsKeyboard&) = delete;
  DigitsKeyboard& operator=(const DigitsKeyboard&) = delete;

private:
  std::optional<std::u16string> typeBefore_;  // It is set only when the keyboard was switched.
};
