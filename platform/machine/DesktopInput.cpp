// What SDL hears from keyboard, mouse and fingers, as messages of the device.
#include <algorithm>
#include <iterator>

#include "platform/Text.h"
#include "platform/machine/Desktop.h"

namespace platform {

namespace {

struct KeyRow {
  SDL_Keycode sdl;
  int key;
};
constexpr KeyRow kKeys[] = {
    {SDLK_LSHIFT, kKeyShift},
    {SDLK_RSHIFT, kKeyShift},
    {SDLK_LCTRL, kKeyControl},
    {SDLK_RCTRL, kKeyControl},
    {SDLK_LALT, kKeyAlt},
    {SDLK_RALT, kKeyAlt},
    {SDLK_PAGEUP, kKeyPageUp},
    {SDLK_PAGEDOWN, kKeyPageDown},
    {SDLK_END, kKeyEnd},
    {SDLK_HOME, kKeyHome},
    {SDLK_LEFT, kKeyLeft},
    {SDLK_UP, kKeyUp},
    {SDLK_RIGHT, kKeyRight},
    {SDLK_DOWN, kKeyDown},
    {SDLK_INSERT, kKeyInsert},
    {SDLK_DELETE, kKeyDelete},
    {SDLK_APPLICATION, kKeyMenu},
    {SDLK_MENU, kKeyMenu},
    {SDLK_KP_ENTER, kKeyEnter},
    {SDLK_KP_MULTIPLY, kKeyMultiply},
    {SDLK_KP_PLUS, kKeyPlus},
    {SDLK_KP_MINUS, kKeyMinus},
    {SDLK_KP_PERIOD, kKeyDecimal},
    {SDLK_KP_DIVIDE, kKeyDivide},
    {SDLK_KP_0, kKeyPad0},
    // The device has one plus and one minus. Most keyboards have them in two places, and many only in this one.
    {SDLK_PLUS, kKeyPlus},
    {SDLK_EQUALS, kKeyPlus},
    {SDLK_MINUS, kKeyMinus},
};

// Returns 0 for a key that the device doesn't have.
int KeyOf(const SDL_Keysym& pressed) {
  const SDL_Keycode sym = pressed.sym;
  if (sym >= SDLK_a && sym <= SDLK_z) return 'A' + (sym - SDLK_a);
  if (sym >= SDLK_0 && sym <= SDLK_9) return sym;
  if (sym >= SDLK_F1 && sym <= SDLK_F12) return kKeyF1 + (sym - SDLK_F1);
  if (sym >= SDLK_KP_1 && sym <= SDLK_KP_9) return kKeyPad0 + 1 + (sym - SDLK_KP_1);
  if (sym == SDLK_BACKSPACE || sym == SDLK_TAB || sym == SDLK_RETURN || sym == SDLK_ESCAPE || sym == SDLK_SPACE) {
    return sym;
  }
  for (const KeyRow& row : kKeys) {
    if (row.sdl == sym) return row.key;
  }
  // Letters of other alphabets lie on the Latin ones: commands have to work with a Cyrillic keyboard too.
  if (pressed.scancode >= SDL_SCANCODE_A && pressed.scancode <= SDL_SCANCODE_Z) {
    return 'A' + (pressed.scancode - SDL_SCANCODE_A);
  }
  return 0;
}

// These keys also send a character. SDL reports only printable ones as text.
bool IsControlCharacter(int key) {
  return key == kKeyBackspace || key == kKeyTab || key == kKeyEnter || key == kKeyEscape;
}

}  // namespace

DesktopInput::DesktopInput()
    : zoomBegin_(RegisterMessage("HTC_Zoom_Begin")),
      zooming_(RegisterMessage("HTC_Zooming")),
      zoomEnd_(RegisterMessage("HTC_Zoom_End")) {}

void DesktopInput::Translate(const SDL_Event& event, Size window, std::vector<Message>& messages) {
  const auto add = [&](uint32_t number, intptr_t w, intptr_t l) { messages.push_back({number, w, l}); };
  switch (event.type) {
    case SDL_QUIT:
      add(WM_CLOSE, 0, 0);
      break;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_CLOSE) add(WM_CLOSE, 0, 0);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) add(WM_ACTIVATE, 1, 0);
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) add(WM_ACTIVATE, 0, 0);
      if (event.window.event == SDL_WINDOWEVENT_EXPOSED) add(WM_PAINT, 0, 0);
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
      const int key = KeyOf(event.key.keysym);
      if (key == 0) break;
      add(event.type == SDL_KEYDOWN ? WM_KEYDOWN : WM_KEYUP, key, event.key.repeat ? kKeyHeld : 0);
      if (event.type == SDL_KEYDOWN && IsControlCharacter(key)) add(WM_CHAR, key, 0);
      break;
    }
    case SDL_TEXTINPUT:
      for (const char16_t unit : FromUtf8(event.text.text)) add(WM_CHAR, unit, 0);
      break;
    case SDL_MOUSEMOTION:
      if (event.motion.which == SDL_TOUCH_MOUSEID && fingers_.size() > 1) break;
      add(WM_MOUSEMOVE, event.motion.state & SDL_BUTTON_LMASK ? 1 : 0, PackPoint(event.motion.x, event.motion.y));
      break;
    case SDL_MOUSEBUTTONDOWN:
      if (event.button.button == SDL_BUTTON_LEFT) add(WM_LBUTTONDOWN, 1, PackPoint(event.button.x, event.button.y));
      break;
    case SDL_MOUSEBUTTONUP:
      if (event.button.button == SDL_BUTTON_LEFT) add(WM_LBUTTONUP, 0, PackPoint(event.button.x, event.button.y));
      if (event.button.button == SDL_BUTTON_RIGHT) add(WM_RBUTTONUP, 0, PackPoint(event.button.x, event.button.y));
      break;
    case SDL_MOUSEWHEEL:
      // Tilting the wheel sideways gives y = 0, which the window would take for a notch towards the user.
      if (event.wheel.y != 0) {
        add(WM_MOUSEWHEEL, PackPoint(0, std::clamp(event.wheel.y, -100, 100) * 120),
            PackPoint(event.wheel.mouseX, event.wheel.mouseY));
      }
      break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP:
      TranslateFinger(event.tfinger, window, messages);
      break;
  }
}

void DesktopInput::TranslateFinger(const SDL_TouchFingerEvent& event, Size window, std::vector<Message>& messages) {
  const auto known =
      std::find_if(fingers_.begin(), fingers_.end(), [&](const Finger& finger) { return finger.id == event.fingerId; });
  const bool isPart = std::distance(fingers_.begin(), known) < 2;  // Only the first two fingers make up a pinch.
  const Finger finger{event.fingerId, static_cast<int>(event.x * window.width),
                      static_cast<int>(event.y * window.height)};
  if (event.type == SDL_FINGERDOWN && known == fingers_.end()) {
    fingers_.push_back(finger);
    if (fingers_.size() == 2) messages.push_back({zoomBegin_, 0, 0});
  } else if (event.type == SDL_FINGERMOTION && known != fingers_.end()) {
    *known = finger;
    if (fingers_.size() < 2 || !isPart) return;
    messages.push_back({zooming_, PackPoint(fingers_[0].x, fingers_[0].y), PackPoint(fingers_[1].x, fingers_[1].y)});
  } else if (event.type == SDL_FINGERUP && known != fingers_.end()) {
    const bool wasPinch = fingers_.size() >= 2 && isPart;
    fingers_.erase(known);
    if (wasPinch) messages.push_back({zoomEnd_, 0, 0});
    if (wasPinch && fingers_.size() >= 2) messages.push_back({zoomBegin_, 0, 0});  // a third finger takes over
  }
}

}  // namespace platform
