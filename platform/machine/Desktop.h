// SDL, which shows the window on the machine's desktop and plays sounds. For the platform's own use.
#pragma once

#include <SDL2/SDL.h>

#include <vector>

#include "platform/machine/Display.h"

namespace platform {

// Keeps a part of SDL (SDL_INIT_VIDEO, SDL_INIT_AUDIO) running. Threads may take turns; the last one to leave shuts
// everything down.
class SdlUse {
public:
  explicit SdlUse(Uint32 part);
  ~SdlUse();
  SdlUse(const SdlUse&) = delete;
  SdlUse& operator=(const SdlUse&) = delete;
  explicit operator bool() const { return started_; }

private:
  const Uint32 part_;
  bool started_ = false;
};

// Turns SDL's input into window messages.
//
// A finger works as the mouse does. Two fingers are a pinch: HTC_Zoom_Begin, then HTC_Zooming with the first finger in w
// and the second in l, then HTC_Zoom_End; the first finger moves no pointer meanwhile.
class DesktopInput {
public:
  DesktopInput();
  // `window` is the size that fingers are measured by.
  void Translate(const SDL_Event& event, Size window, std::vector<Message>& messages);

private:
  struct Finger {
    SDL_FingerID id;
    int x, y;
  };
  void TranslateFinger(const SDL_TouchFingerEvent& event, Size window, std::vector<Message>& messages);

  const uint32_t zoomBegin_, zooming_, zoomEnd_;
  std::vector<Finger> fingers_;
};

}  // namespace platform
