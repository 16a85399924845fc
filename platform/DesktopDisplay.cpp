#include <mutex>

#include "platform/Desktop.h"
#include "platform/DeviceIni.h"

#ifdef __SANITIZE_ADDRESS__
// SDL loads libdbus and leaves it a table of its own, once.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1\n"; }
#endif

namespace platform {

namespace {

std::mutex sdlMutex;
int sdlUsers = 0;

// SDL's view of a picture, which has to outlive it.
SDL_Surface* SurfaceOver(const Picture& picture) {
  return SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint16_t*>(picture.pixels.data()), picture.size.width,
                                            picture.size.height, 16, picture.size.width * 2, SDL_PIXELFORMAT_RGB565);
}

void ShowIn(SDL_Window* window, const Picture& picture, PixelRect changed) {
  SDL_Surface* target = SDL_GetWindowSurface(window);
  SDL_Surface* source = SurfaceOver(picture);
  if (target && source) {
    SDL_Rect rect = {changed.left, changed.top, changed.right - changed.left, changed.bottom - changed.top};
    SDL_BlitSurface(source, &rect, target, &rect);
    SDL_UpdateWindowSurfaceRects(window, &rect, 1);
  }
  SDL_FreeSurface(source);
}

class DesktopDisplay : public Display {
public:
  DesktopDisplay() : sdl_(SDL_INIT_VIDEO) {}
  ~DesktopDisplay() override {
    if (popup_) SDL_DestroyWindow(popup_);
    if (window_) SDL_DestroyWindow(window_);
  }

  bool Open(const std::string& title) {
    SDL_DisplayMode mode;
    if (!sdl_ || SDL_GetDesktopDisplayMode(0, &mode) != 0) return false;
    const std::string driver = SDL_GetCurrentVideoDriver();
    if (driver == "offscreen") return false;  // what SDL takes when nobody answers at the display
    SetDisplaySize({mode.w, mode.h});
    // X takes pictures as they are. SDL would send them through OpenGL, which costs a small machine far more.
    if (driver == "x11") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    const Size size = ScreenSize();
    const Uint32 cover = DeviceSetting("screen").empty() ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0;
    window_ = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height,
                               SDL_WINDOW_RESIZABLE | cover);
    SDL_SetHint(SDL_HINT_WINDOW_NO_ACTIVATION_WHEN_SHOWN, "1");  // the popup leaves the keys to whoever has them
    wake_ = SDL_RegisterEvents(1);
    return window_ != nullptr;
  }

  void Wait(uint32_t ms, std::vector<Message>& input) override {
    SDL_Event event;
    if (!SDL_WaitEventTimeout(&event, static_cast<int>(ms))) return;
    do {
      if (event.type == SDL_WINDOWEVENT) {
        if (event.window.windowID != SDL_GetWindowID(window_)) continue;
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED && popup_) SDL_HideWindow(popup_);
      }
      input_.Translate(event, ClientSize(), input);
    } while (SDL_PollEvent(&event));
  }

  void Wake() override {
    SDL_Event event = {};
    event.type = wake_;
    SDL_PushEvent(&event);
  }

  Size ClientSize() const override {
    Size size;
    SDL_GetWindowSize(window_, &size.width, &size.height);
    return size;
  }
  bool CanResize() const override { return !(SDL_GetWindowFlags(window_) & SDL_WINDOW_FULLSCREEN_DESKTOP); }
  void Resize(Size size) override { SDL_SetWindowSize(window_, size.width, size.height); }
  void Minimize() override { SDL_MinimizeWindow(window_); }
  void Restore() override {
    SDL_RestoreWindow(window_);
    SDL_RaiseWindow(window_);
  }
  void KeepAwake(bool on) override { on ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver(); }

  void Show(const Picture& picture, PixelRect changed) override { ShowIn(window_, picture, changed); }

  void ShowPopup(const Picture& picture, int left, int top) override {
    if (!popup_) {
      popup_ = SDL_CreateWindow("", left, top, picture.size.width, picture.size.height,
                                SDL_WINDOW_ALWAYS_ON_TOP | SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR);
    }
    if (!popup_) return;
    SDL_ShowWindow(popup_);
    ShowIn(popup_, picture, {0, 0, picture.size.width, picture.size.height});
  }

private:
  const SdlUse sdl_;
  SDL_Window* window_ = nullptr;
  SDL_Window* popup_ = nullptr;
  Uint32 wake_ = 0;
  DesktopInput input_;
};

}  // namespace

SdlUse::SdlUse(Uint32 part) : part_(part) {
  std::lock_guard lock(sdlMutex);
  if (sdlUsers == 0) {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // the window has its own
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the first tap on the window counts
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  }
  started_ = SDL_InitSubSystem(part) == 0;
  ++sdlUsers;
}

SdlUse::~SdlUse() {
  std::lock_guard lock(sdlMutex);
  if (started_) SDL_QuitSubSystem(part_);
  if (--sdlUsers == 0) SDL_Quit();
  SDL_TLSCleanup();  // what SDL keeps for this thread, which may be about to end
}

std::unique_ptr<Display> OpenDesktop(const std::string& title) {
  auto display = std::make_unique<DesktopDisplay>();
  if (!display->Open(title)) return nullptr;
  return display;
}

}  // namespace platform
