// The layout controls that screens share, one for each layout name, and the screen size for which the skin was laid
// out. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "TrUtils/MapTypes.h"

class Keyboard;

class KeyboardRegistry {
public:
  // Returns the control of that layout, which is loaded at the size of the screen on first use. Returns null when the
  // skin has no such layout.
  static std::shared_ptr<Keyboard> Get(std::u16string_view layoutName);
  // Forgets all controls. Call it after the skin, the palette or the menus were reloaded. A control lives on for as
  // long as a screen holds it or one of its own input operations runs.
  static void Init();
  // Also forgets the current keyboard, the edit line and the screen's size, at the program's end.
  static void Shutdown();
};

enum class ScreenChange : uint8_t { kNone, kRotated, kResized };

void SetLayoutScreenRect(const MapRect& rect);
// Tells how the screen differs from the stored rectangle. Returns kNone when no rectangle is stored.
ScreenChange GetScreenChange();
