// The program's window: its messages, timers, input and picture.
//
// A window belongs to the thread that creates it, the host thread. There its procedure is called, for one message at a
// time, and nothing else may be called from other threads than what says so below. Messages arrive in the order in which
// they were posted; timers fire between them, and a timer that is late fires once.
//
// Without a display (neither DISPLAY nor WAYLAND_DISPLAY is set, or nothing answers there) the window works off-screen:
// the picture is kept in screen.bmp in the device's root, and input comes as messages from other processes.
//
// Every other program of the same user on the same device can find a window by its title and send it messages. What
// comes from outside is a message like any other, so a procedure must not trust its numbers.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/Messages.h"

namespace platform {

struct Size {
  int width = 0;
  int height = 0;
  bool operator==(const Size&) const = default;
};

enum : int { kUpright = 0, kLying = 4 };  // orientations, as the device's display settings number them

// Right and bottom are exclusive.
struct PixelRect {
  int left = 0, top = 0, right = 0, bottom = 0;
};

class Window {
public:
  using Procedure = std::function<void(uint32_t message, intptr_t w, intptr_t l)>;

  Window();
  ~Window();  // takes the window away without another call of its procedure
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  // Covers the device's screen. False when another window has this title already. If that is another user's, nothing
  // below finds it.
  bool Create(const std::string& title, Procedure procedure);
  // Calls the procedure with WM_DESTROY and takes the window away. Harmless when there is none.
  void Destroy();
  // What the procedure doesn't want to handle itself: WM_CLOSE destroys the window, WM_SIZE resizes it.
  void DefaultProcedure(uint32_t message, intptr_t w, intptr_t l);

  // Any thread may post. Nothing happens before Create and after Destroy.
  void Post(uint32_t message, intptr_t w = 0, intptr_t l = 0);

  // Sends WM_TIMER with this id once every period from now on.
  void SetTimer(uint32_t id, uint32_t periodMs);

  // Handles messages until PostQuit.
  void Run();
  void PostQuit();

  // Returns the size of the window's picture. Both sides are even and at least 2, so it may be a pixel larger than the
  // window. Any thread may call it.
  Size ClientSize() const;
  void Resize(Size size);
  void Minimize();
  // Brings a minimised window back to the front, as it was.
  void Maximize();
  // While this is on, the screen doesn't go dark when nobody touches it.
  void KeepAwake(bool on);

  // The orientation is the way the device is held. Turning it swaps the window's sides, and fails where that isn't
  // possible.
  int Orientation() const;
  bool SetOrientation(int code);

  // Copies the rectangle out of a picture of 5-6-5 pixels, to the same place in the window. `stride` is the length of a
  // row in pixels; the rectangle lies inside the picture. Any thread; never waits for the display.
  void Present(const uint16_t* pixels, int stride, PixelRect rect);
  // Shows a small window above all others, until this one comes back to the front. The first call's `place` fixes its
  // position on the screen; `pixels` begin at its upper left corner. Returns false without a display. Any thread may
  // call it.
  bool PresentPopup(const uint16_t* pixels, int stride, PixelRect place);

private:
  struct State;
  std::unique_ptr<State> state_;
};

// The device's screen: "screen=800x480" and "dpi=96" in device.ini. Without "screen" it is the whole display.
Size ScreenSize();
int ScreenDpi();

// These reach the windows of other programs by title, from any thread. A sender doesn't wait for its message to be
// handled. It waits only when the other's queue is full, and then for a second at most.
bool FindWindow(const std::string& title);
// Brings it to the front and sends it WM_ACTIVATE. False when there is no such window.
bool ActivateWindow(const std::string& title);
bool SendToWindow(const std::string& title, uint32_t message, intptr_t w, intptr_t l);
// Sends the message to every window on the device, our own included.
void Broadcast(uint32_t message, intptr_t w, intptr_t l);

// The number of a message that programs know by name, the same in all of them. Letter case doesn't matter.
uint32_t RegisterMessage(const char* name);

}  // namespace platform
