// Where a window's picture goes and where its input comes from: a window of the machine's desktop, or a file.
// For the platform's own use, on the host thread; only Wake may come from others.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/Window.h"
#include "platform/machine/Frame.h"

namespace platform {

struct Message {
  uint32_t number = 0;
  intptr_t w = 0;
  intptr_t l = 0;
  bool operator==(const Message&) const = default;
};

constexpr int kMaxSide = 8192;  // of a window; pictures of any larger one would only eat the memory

class Display {
public:
  virtual ~Display() = default;

  // Waits for input or Wake, at most that long, and appends what has come.
  virtual void Wait(uint32_t ms, std::vector<Message>& input) = 0;
  virtual void Wake() = 0;

  virtual Size ClientSize() const = 0;
  virtual bool CanResize() const = 0;
  virtual void Resize(Size size) = 0;
  virtual void Minimize() = 0;
  virtual void Restore() = 0;  // to the front
  virtual void KeepAwake(bool on) = 0;

  virtual void Show(const Picture& picture, PixelRect changed) = 0;
  virtual void ShowPopup(const Picture& picture, int left, int top) = 0;
};

// Sets the size that ScreenSize returns when device.ini names none.
void SetDisplaySize(Size size);

// True when there is a desktop to open a window on. Without one the picture goes to a file.
bool HasDisplay();
// Opens a display that is a picture in a file. Its waits end when something arrives on the descriptor `mailbox`.
std::unique_ptr<Display> OpenOffscreen(int mailbox);
// Null when the display refuses. When the display server dies later, `onLost` is called on the host thread, from within
// one of the display's functions, and the process ends when it returns.
std::unique_ptr<Display> OpenDesktop(const std::string& title, std::function<void()> onLost);

}  // namespace platform
