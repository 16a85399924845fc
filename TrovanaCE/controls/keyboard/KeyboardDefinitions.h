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

#include "TrFind/Layout/KeyboardCells.h"

struct KeyboardDefinition {
  enum Flags : uint32_t {
    kNotInCycle = 1,   // "kbd_ChangeType" passes over it.
    kDigits = 2,       // Screens that ask for a number switch to it.
    kSystemPanel = 4,  // It needs the device's input engine, and is left out without one.
  };

  std::u16string type;
  std::u16string lang;
  std::u16string layout;  // Without the suffix of the orientation.
  uint32_t flags = 0;
  KeyMap items;
};

// Forgets the table, after the skin was loaded anew.
void ReleaseKeyboardTables();
// Returns to the type and language of the program's start.
void ResetCurrentKeyboard();

// ---- Looking up. These see only the definitions of the current language, and answer null when none fits.
const KeyboardDefinition* GetCurrentKeyboardDefinition();
// The definition after that of the type, and after the last one the first. No type stands for the first definition.
const KeyboardDefinition* GetNextKeyboardDefinition(std::optional<std::u16string_view> type);
// The first definition with one of the flags, from that of the type on, without wrapping.
const KeyboardDefinition* FindKeyboardDefinitionWithFlags(uint32_t mask, std::optional<std::u16string_view> type);
// The type that "kbd_ChangeType" goes on to; empty when there is none.
std::u16string GetNextKeyboardType();
// The types that the settings offer as the usual keyboard.
std::vector<std::u16string> GetOfferedKeyboardTypes();

// The definition to show: that of the current type and language; else one of the current type, or else the first of
// all, whose language becomes the current one. Null when the skin has no keyboard.
const KeyboardDefinition* ChooseKeyboardDefinition();

// ---- The current keyboard. Its language starts as that of the screens, and follows when the user changes that.
const std::u16string& GetKeyboardLanguage();
const std::u16string& GetKeyboardType();
const std::u16string& GetPreviousKeyboardType();
// Every keyboard that shows changes at once.
void SetKeyboardLanguage(std::u16string_view language);
// The same, and the listener is told afterwards.
void SetKeyboardTypeForAll(std::u16string_view type);

// Hears of each new keyboard type for as long as it lives. Of several only the youngest is told, which belongs to the
// innermost screen.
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
  std::optional<std::u16string> typeBefore_;  // Set when it has switched.
};
