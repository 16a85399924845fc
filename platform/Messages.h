// What windows tell each other: the numbers of messages and keys that every program on the device goes by.
#pragma once

#include <cstdint>

namespace platform {

enum WindowMessage : uint32_t {
  WM_DESTROY = 2,        // the window is gone; its procedure ends the message loop
  WM_SIZE = 5,           // a request from outside: l is the new size, packed like a point
  WM_ACTIVATE = 6,       // w: 0 another window took over, 1 active, 2 active by a click
  WM_PAINT = 15,         // after a change of size or when the picture has to be drawn again
  WM_CLOSE = 16,         // a wish to end: the close button, a polite signal, the program itself, another program
  WM_ERASEBKGND = 20,    // never sent by this platform: the picture covers all
  WM_ENDSESSION = 22,    // the display is lost, and the process ends as soon as the procedure returns
  WM_KEYDOWN = 256,      // w: Key; comes again while the key is held, then with kKeyHeld in l
  WM_KEYUP = 257,        // w: Key
  WM_CHAR = 258,         // w: one UTF-16 unit
  WM_TIMER = 275,        // w: the timer's id
  WM_MOUSEMOVE = 512,    // w: bit 0 while the left button is down; l: point
  WM_LBUTTONDOWN = 513,  // l: point
  WM_LBUTTONUP = 514,    // l: point, which may lie outside the window
  WM_RBUTTONUP = 517,    // l: point
  WM_MOUSEWHEEL = 522,   // high half of w: 120 for each notch away from the user, negative towards the user
  WM_USER = 1024,        // from here on each program's own
  kFirstNamed = 0xC000,  // from here to 0xFFFF: messages known by name, see RegisterMessage
};

// Virtual key codes. Letters and digits are their upper-case ASCII codes; F1 to F12 follow each other.
enum Key : int {
  kKeyBackspace = 8,
  kKeyTab = 9,
  kKeyEnter = 13,
  kKeyShift = 16,
  kKeyControl = 17,
  kKeyAlt = 18,
  kKeyEscape = 27,
  kKeySpace = 32,
  kKeyPageUp = 33,
  kKeyPageDown = 34,
  kKeyEnd = 35,
  kKeyHome = 36,
  kKeyLeft = 37,
  kKeyUp = 38,
  kKeyRight = 39,
  kKeyDown = 40,
  kKeyInsert = 45,
  kKeyDelete = 46,
  kKeyMenu = 93,
  kKeyPad0 = 96,
  kKeyMultiply = 106,
  kKeyPlus = 107,
  kKeyMinus = 109,
  kKeyDecimal = 110,
  kKeyDivide = 111,
  kKeyF1 = 112,
};

constexpr intptr_t kKeyHeld = 1 << 30;

// A point travels in 32 bits, x in the low half; both are signed.
constexpr intptr_t PackPoint(int x, int y) {
  return static_cast<int32_t>(static_cast<uint32_t>(y) << 16 | (static_cast<uint32_t>(x) & 0xFFFF));
}
constexpr int LowHalf(intptr_t packed) { return static_cast<int16_t>(packed); }
constexpr int HighHalf(intptr_t packed) { return static_cast<int16_t>(packed >> 16); }

}  // namespace platform
