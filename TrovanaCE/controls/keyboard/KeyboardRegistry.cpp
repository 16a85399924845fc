#include "controls/keyboard/KeyboardRegistry.h"

#include <algorithm>

#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/lists/ScrollListElement.h"
#include "skin/ScreenPalette.h"

namespace {

std::map<std::u16string, std::shared_ptr<Keyboard>, std::less<>> g_keyboards;
MapRect g_layoutScreenRect;

}  // namespace

std::shared_ptr<Keyboard> KeyboardRegistry::Get(std::u16string_view layoutName) {
  if (const auto known = g_keyboards.find(layoutName); known != g_keyboards.end()) return known->second;
  const auto keyboard = std::make_shared<Keyboard>();
  if (!keyboard->Load(layoutName, GetScreenRect())) return nullptr;
  g_keyboards.emplace(layoutName, keyboard);
  return keyboard;
}

void KeyboardRegistry::Init() {
  g_keyboards.clear();
  ReleaseKeyboardTables();
}

void KeyboardRegistry::Shutdown() {
  Init();
  ResetCurrentKeyboard();
  CurrentEditBox() = nullptr;
  g_layoutScreenRect = {};
  ReleaseScrollBuffer();
}

void SetLayoutScreenRect(const MapRect& rect) { g_layoutScreenRect = rect; }

ScreenChange GetScreenChange() {
  const MapRect& before = g_layoutScreenRect;
  const MapRect now = GetScreenRect();
  if (before == MapRect{} || before == now) return ScreenChange::kNone;
  const bool sameSides = std::minmax(before.right, before.bottom) == std::minmax(now.right, now.bottom);
  return sameSides ? ScreenChange::kRotated : ScreenChange::kResized;
}
