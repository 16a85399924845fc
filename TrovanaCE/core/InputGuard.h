// Keeps input from a screen that was meant for the one before it, and presses that no finger meant at all:
//
//   - the second half of a double tap whose first half has opened or closed a screen,
//   - the letter of a key that has opened one, until the key is let go,
//   - the bounces of a resistive screen.
//
// All other input counts, however quickly it follows: people type and flick several times a second. Core thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "TrUtils/MapTypes.h"

struct SystemMessage;

class InputGuard {
public:
  // A screen, a menu or a level of a list has taken the place of another one.
  void OnNewScreen() { ++screens_; }
  // True for an event that nobody may see. Ask it about each event just before that is handled.
  bool IsStray(const SystemMessage& event);
  // What it would say of a press.
  bool IsStrayPress(ScreenPoint point, uint32_t tick) const;

private:
  struct Touch {
    uint32_t tick = 0;
    ScreenPoint point;
  };
  static bool IsRepeated(const std::optional<Touch>& before, const Touch& press, uint32_t withinMs);

  uint32_t screens_ = 0;               // counts them
  std::optional<Touch> press_, lift_;  // the last ones that counted
  uint32_t pressScreen_ = 0;           // where that press was
  bool isStrayTap_ = false;            // the present press doesn't count
  std::optional<uint32_t> keyScreen_;  // where the key that is held went down
};

InputGuard& GetInputGuard();
