// Pictures of 800 x 480 from the core to the window, against SDL drawing them into a window of its own. On SDL's driver
// that shows nothing, so that only our part is measured.
#include <SDL2/SDL.h>

#include <cstdlib>

#include "Bench.h"
#include "platform/Window.h"
#include "support/TempDevice.h"

namespace {

constexpr int kWidth = 800, kHeight = 480, kFrames = 500;

// A picture that is new in every frame.
std::vector<uint16_t>& Draw(int frame) {
  static std::vector<uint16_t> pixels(kWidth * kHeight);
  pixels[static_cast<size_t>(frame) * 97 % pixels.size()] ^= 0xFFFF;
  return pixels;
}

// Each turn of the window's loop shows the frame that the one before has brought.
uint64_t ThroughTheWindow() {
  platform::Window window;
  int frame = 0;
  const bool open = window.Create("BENCH", [&](uint32_t message, intptr_t, intptr_t) {
    if (message != platform::WM_USER) return;
    if (++frame == kFrames) return window.PostQuit();
    window.Present(Draw(frame).data(), kWidth, {0, 0, kWidth, kHeight});
    window.Post(platform::WM_USER);
  });
  if (!open) std::abort();
  window.Resize({kWidth, kHeight});
  window.Post(platform::WM_USER);
  window.Run();
  return frame;
}

uint64_t ThroughSdl() {
  SDL_InitSubSystem(SDL_INIT_VIDEO);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, kWidth, kHeight, 0);
  int frame = 0;
  while (++frame < kFrames) {
    SDL_Surface* picture =
        SDL_CreateRGBSurfaceWithFormatFrom(Draw(frame).data(), kWidth, kHeight, 16, kWidth * 2, SDL_PIXELFORMAT_RGB565);
    SDL_BlitSurface(picture, nullptr, SDL_GetWindowSurface(window), nullptr);
    SDL_UpdateWindowSurface(window);
    SDL_FreeSurface(picture);
    SDL_Event event;
    while (SDL_PollEvent(&event)) {}
  }
  SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  return frame;
}

const Bench frames([] {
  setenv("DISPLAY", "none", 1);
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  TempDevice device;
  Compare("frames_500", ThroughTheWindow, ThroughSdl, 9);
});

}  // namespace
