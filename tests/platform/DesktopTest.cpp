// The window on SDL, with the driver that shows nothing; input comes as SDL would report it.
#include "platform/machine/Desktop.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "support/TempDevice.h"

using namespace platform;

namespace {

std::vector<Message> Translate(DesktopInput& input, SDL_Event event) {
  std::vector<Message> messages;
  input.Translate(event, {1000, 500}, messages);
  return messages;
}

SDL_Event KeyEvent(Uint32 type, SDL_Keycode sym, SDL_Scancode scancode = SDL_SCANCODE_UNKNOWN) {
  SDL_Event event = {};
  event.type = type;
  event.key.keysym.sym = sym;
  event.key.keysym.scancode = scancode;
  return event;
}

SDL_Event FingerEvent(Uint32 type, SDL_FingerID id, float x, float y) {
  SDL_Event event = {};
  event.type = type;
  event.tfinger.fingerId = id;
  event.tfinger.x = x;
  event.tfinger.y = y;
  return event;
}

SDL_Event ButtonEvent(Uint32 type, Uint8 button, int x, int y) {
  SDL_Event event = {};
  event.type = type;
  event.button.button = button;
  event.button.x = x;
  event.button.y = y;
  return event;
}

}  // namespace

TEST(DesktopInputTest, KeysHaveTheDevicesCodes) {
  constexpr auto kCyrillicF = static_cast<SDL_Keycode>(0x430);  // on the key of the Latin F
  const struct {
    SDL_Keycode sym;
    SDL_Scancode scancode;
    int key;
  } rows[] = {{SDLK_RETURN, SDL_SCANCODE_RETURN, 13},
              {SDLK_LSHIFT, SDL_SCANCODE_LSHIFT, 16},
              {SDLK_RCTRL, SDL_SCANCODE_RCTRL, 17},
              {SDLK_ESCAPE, SDL_SCANCODE_ESCAPE, 27},
              {SDLK_PAGEUP, SDL_SCANCODE_PAGEUP, 33},
              {SDLK_PAGEDOWN, SDL_SCANCODE_PAGEDOWN, 34},
              {SDLK_LEFT, SDL_SCANCODE_LEFT, 37},
              {SDLK_UP, SDL_SCANCODE_UP, 38},
              {SDLK_RIGHT, SDL_SCANCODE_RIGHT, 39},
              {SDLK_DOWN, SDL_SCANCODE_DOWN, 40},
              {SDLK_e, SDL_SCANCODE_E, 69},
              {kCyrillicF, SDL_SCANCODE_F, 70},
              {SDLK_7, SDL_SCANCODE_7, 55},
              {SDLK_APPLICATION, SDL_SCANCODE_APPLICATION, 93},
              {SDLK_KP_PLUS, SDL_SCANCODE_KP_PLUS, 107},
              {SDLK_EQUALS, SDL_SCANCODE_EQUALS, 107},
              {SDLK_KP_MINUS, SDL_SCANCODE_KP_MINUS, 109},
              {SDLK_F3, SDL_SCANCODE_F3, 114},
              {SDLK_KP_9, SDL_SCANCODE_KP_9, 105}};
  DesktopInput input;
  for (const auto& row : rows) {
    const auto down = Translate(input, KeyEvent(SDL_KEYDOWN, row.sym, row.scancode));
    ASSERT_FALSE(down.empty()) << row.key;
    EXPECT_EQ(down[0], (Message{WM_KEYDOWN, row.key, 0}));
    EXPECT_EQ(Translate(input, KeyEvent(SDL_KEYUP, row.sym, row.scancode)),
              (std::vector<Message>{{WM_KEYUP, row.key, 0}}));
  }
  SDL_Event held = KeyEvent(SDL_KEYDOWN, SDLK_LEFT);
  held.key.repeat = 1;
  EXPECT_EQ(Translate(input, held)[0], (Message{WM_KEYDOWN, 37, kKeyHeld}));
  EXPECT_EQ(Translate(input, KeyEvent(SDL_KEYDOWN, SDLK_BACKSPACE)),
            (std::vector<Message>{{WM_KEYDOWN, 8, 0}, {WM_CHAR, 8, 0}}));
  EXPECT_TRUE(Translate(input, KeyEvent(SDL_KEYDOWN, SDLK_VOLUMEUP, SDL_SCANCODE_VOLUMEUP)).empty());

  SDL_Event text = {};
  text.type = SDL_TEXTINPUT;
  SDL_strlcpy(text.text.text, "я😀", sizeof text.text.text);
  EXPECT_EQ(Translate(input, text),
            (std::vector<Message>{{WM_CHAR, 0x44F, 0}, {WM_CHAR, 0xD83D, 0}, {WM_CHAR, 0xDE00, 0}}));
}

TEST(DesktopInputTest, PointerAndWheel) {
  DesktopInput input;
  EXPECT_EQ(Translate(input, ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 5, 6)),
            (std::vector<Message>{{WM_LBUTTONDOWN, 1, PackPoint(5, 6)}}));
  const auto up = Translate(input, ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, -7, 600));  // held by the capture
  ASSERT_EQ(up.size(), 1u);
  EXPECT_EQ(LowHalf(up[0].l), -7);
  EXPECT_EQ(HighHalf(up[0].l), 600);
  EXPECT_TRUE(Translate(input, ButtonEvent(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 5, 6)).empty());
  EXPECT_EQ(Translate(input, ButtonEvent(SDL_MOUSEBUTTONUP, SDL_BUTTON_RIGHT, 5, 6))[0].number, WM_RBUTTONUP);

  SDL_Event event = {};
  event.type = SDL_MOUSEMOTION;
  event.motion.x = 8;
  EXPECT_EQ(Translate(input, event)[0], (Message{WM_MOUSEMOVE, 0, 8}));
  event.motion.state = SDL_BUTTON_LMASK;
  EXPECT_EQ(Translate(input, event)[0], (Message{WM_MOUSEMOVE, 1, 8}));

  event = {};
  event.type = SDL_MOUSEWHEEL;
  EXPECT_TRUE(Translate(input, event).empty());  // sideways
  event.wheel.y = -1;
  EXPECT_EQ(HighHalf(Translate(input, event)[0].w), -120);
}

TEST(DesktopInputTest, TwoFingersZoom) {
  const intptr_t first = PackPoint(100, 100), second = PackPoint(500, 250);
  const uint32_t begin = RegisterMessage("HTC_Zoom_Begin"), zooming = RegisterMessage("HTC_Zooming"),
                 end = RegisterMessage("HTC_Zoom_End");
  SDL_Event pointer = {};  // what SDL makes of the first finger
  pointer.type = SDL_MOUSEMOTION;
  pointer.motion.which = SDL_TOUCH_MOUSEID;

  DesktopInput input;
  EXPECT_TRUE(Translate(input, FingerEvent(SDL_FINGERDOWN, 1, 0.1f, 0.2f)).empty());
  EXPECT_TRUE(Translate(input, FingerEvent(SDL_FINGERMOTION, 1, 0.1f, 0.2f)).empty());
  EXPECT_EQ(Translate(input, pointer).size(), 1u);
  EXPECT_EQ(Translate(input, FingerEvent(SDL_FINGERDOWN, 2, 0.3f, 0.5f))[0].number, begin);
  EXPECT_EQ(Translate(input, FingerEvent(SDL_FINGERMOTION, 2, 0.5f, 0.5f)),
            (std::vector<Message>{{zooming, first, second}}));
  EXPECT_TRUE(Translate(input, pointer).empty());
  EXPECT_EQ(Translate(input, FingerEvent(SDL_FINGERUP, 2, 0.5f, 0.5f)), (std::vector<Message>{{end, 0, 0}}));
  EXPECT_EQ(Translate(input, pointer).size(), 1u);
  EXPECT_EQ(Translate(input, FingerEvent(SDL_FINGERDOWN, 3, 0.3f, 0.5f))[0].number, begin);
  EXPECT_EQ(Translate(input, FingerEvent(SDL_FINGERUP, 1, 0.5f, 0.5f))[0].number, end);
  EXPECT_TRUE(Translate(input, FingerEvent(SDL_FINGERUP, 3, 0.5f, 0.5f)).empty());
}

TEST(DesktopWindowTest, OpensShowsAndLeavesNothingBehind) {
  TempDevice device;
  std::ofstream(device.Root() + "/device.ini") << "screen=320x240\n";
  setenv("DISPLAY", ":none", 1);
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  for (int round = 0; round < 3; ++round) {
    Window window;
    std::vector<uint32_t> numbers;
    ASSERT_TRUE(window.Create("TEST", [&](uint32_t number, intptr_t w, intptr_t l) {
      numbers.push_back(number);
      window.DefaultProcedure(number, w, l);
    }));
    EXPECT_EQ(window.ClientSize(), (Size{320, 240}));
    const std::vector<uint16_t> picture(320 * 240, 0x1234);
    window.Present(picture.data(), 320, {0, 0, 320, 240});
    EXPECT_TRUE(window.PresentPopup(picture.data(), 320, {100, 150, 166, 248}));
    SDL_Event close = {};
    close.type = SDL_WINDOWEVENT;
    close.window.windowID = 1;
    close.window.event = SDL_WINDOWEVENT_CLOSE;
    SDL_PushEvent(&close);
    window.Run();
    ASSERT_GE(numbers.size(), 2u);
    EXPECT_EQ(numbers[numbers.size() - 2], WM_CLOSE);
    EXPECT_EQ(numbers.back(), WM_DESTROY);
    EXPECT_EQ(SDL_WasInit(0), 0u);
  }
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  {
    // No display server answers, and SDL would paint where nobody sees it.
    Window window;
    ASSERT_TRUE(window.Create("TEST", [](uint32_t, intptr_t, intptr_t) {}));
    const uint16_t pixel = 0x1234;
    window.Present(&pixel, 1, {0, 0, 1, 1});
  }
  EXPECT_TRUE(std::filesystem::exists(device.Root() + "/screen.bmp"));
  unsetenv("DISPLAY");
  unsetenv("SDL_VIDEODRIVER");
}
