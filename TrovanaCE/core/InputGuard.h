// Keeps input from a screen that was meant for the one before it, and presses that no finger meant at all:
//
//   - the second half of a double tap whose first half has opened or closed a screen, or stopped a demo drive,
//   - a press or a key for what has come up by itself, such as a message, when the user meant something else,
//   - the letter and the repeats of a key that has opened one, until the key is let go,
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
  // A screen, a menu or a level of a list has taken the place of another one, or a button has gone with a demo drive.
  void OnNewScreen() { ++screens_; }
  // The same, when the new one lies over the old one.
  void OnOpened();
  // The same, when what lay over it has closed.
  void OnClosed();
  // The user hasn't asked for what shows now, in this part of the screen or, with an empty box, anywhere.
  void OnSurprise(const MapRect& where = {});
  // True for an event that nobody may see. Ask it about each event just before that is handled.
  bool IsStray(const SystemMessage& event);
  // What IsStray would answer for a press, and for a key that goes down. Nothing is remembered.
  bool IsStrayPress(ScreenPoint point, uint32_t tick) const;
  bool IsStrayKey(uint32_t tick) const;

private:
  struct Touch {
    uint32_t tick = 0;
    ScreenPoint point;
  };
  static bool IsRepeated(const std::optional<Touch>& before, const Touch& press, uint32_t withinMs);

  uint32_t screens_ = 0;                  // counts them
  std::optional<Touch> press_, lift_;     // the last ones that counted
  uint32_t pressScreen_ = 0;              // where that press was
  bool isUserActing_ = false;             // What happens now answers a tap or a key.
  std::optional<uint32_t> surpriseTick_;  // until the user has had the time to see it
  MapRect surpriseBox_;                   // empty for the whole screen
  bool isStrayTap_ = false;               // the present press doesn't count
  std::optional<uint32_t> keyScreen_;     // where the key that is held went down
  bool isKeySpent_ = false;               // It has opened a screen or was stray, and does nothing more.
};

InputGuard& GetInputGuard();
