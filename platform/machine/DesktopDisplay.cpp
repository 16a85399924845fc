// A window on the machine's desktop as the device's screen.
#include <SDL_syswm.h>
#include <poll.h>
#include <sys/eventfd.h>

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <optional>

#include "platform/DeviceIni.h"
#include "platform/machine/Desktop.h"
#include "platform/machine/DeviceRoot.h"

#ifdef __SANITIZE_ADDRESS__
// SDL loads libdbus, which allocates one table that is never freed.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1\n"; }
#endif

namespace platform {

namespace {

std::timed_mutex sdlMutex;
int sdlUsers = 0;

// Wraps a picture in an SDL surface. The picture must outlive the surface.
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

// When its server dies, Xlib calls exit(), which would destroy the program's statics under the running core and save
// nothing. A handler can't prevent the end, but it can put it off.
class XServerWatch {
public:
  explicit XServerWatch(std::function<void()> onLost) : xlib_(SDL_LoadObject("libX11.so.6")) {
    setHandler_ = xlib_ ? reinterpret_cast<SetHandler>(SDL_LoadFunction(xlib_, "XSetIOErrorHandler")) : nullptr;
    onLost_ = std::move(onLost);
    if (setHandler_) before_ = setHandler_(OnError);
  }
  ~XServerWatch() {
    if (setHandler_) setHandler_(before_);
    if (xlib_) SDL_UnloadObject(xlib_);
    onLost_ = nullptr;
  }
  XServerWatch(const XServerWatch&) = delete;
  XServerWatch& operator=(const XServerWatch&) = delete;

private:
  using SetHandler = XIOErrorHandler (*)(XIOErrorHandler);

  static int OnError(::Display*) {
    std::fputs("The display is lost.\n", stderr);
    if (onLost_) onLost_();
    std::_Exit(EXIT_FAILURE);
  }

  static inline std::function<void()> onLost_;
  void* const xlib_;
  SetHandler setHandler_ = nullptr;
  XIOErrorHandler before_ = nullptr;
};

// Returns the socket to the X server, or -1 for a window that isn't X's.
int XConnectionOf(SDL_Window* window) {
  SDL_SysWMinfo info = {};
  SDL_VERSION(&info.version);
  return SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11 ? ConnectionNumber(info.info.x11.display)
                                                                               : -1;
}

class DesktopDisplay : public Display {
public:
  DesktopDisplay() : sdl_(SDL_INIT_VIDEO) {}
  ~DesktopDisplay() override {
    if (popup_) SDL_DestroyWindow(popup_);
    if (window_) SDL_DestroyWindow(window_);
  }

  bool Open(const std::string& title, std::function<void()> onLost) {
    SDL_DisplayMode mode;
    if (!sdl_ || SDL_GetDesktopDisplayMode(0, &mode) != 0) return false;
    const std::string driver = SDL_GetCurrentVideoDriver();
    if (driver == "offscreen") return false;  // SDL falls back to this driver when no display server answers.
    SetDisplaySize({mode.w, mode.h});
    // X takes pictures as they are. SDL would send them through OpenGL, which costs a small machine far more.
    if (driver == "x11") SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    const Size size = ScreenSize();
    const Uint32 cover = DeviceSetting("screen").empty() ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0;
    window_ = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height,
                               SDL_WINDOW_RESIZABLE | cover);
    SDL_SetHint(SDL_HINT_WINDOW_NO_ACTIVATION_WHEN_SHOWN, "1");  // The popup must not take the keyboard focus.
    if (!window_) return false;
    wakeEvent_ = SDL_RegisterEvents(1);
    xConnection_ = XConnectionOf(window_);
    if (xConnection_ >= 0) xWatch_.emplace(std::move(onLost));
    return true;
  }

  void Wait(uint32_t ms, std::vector<Message>& input) override {
    SDL_Event event;
    if (!WaitForEvent(event, static_cast<int>(ms))) return;
    do {
      if (event.type == SDL_WINDOWEVENT) {
        if (event.window.windowID != SDL_GetWindowID(window_)) continue;
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED && popup_) SDL_HideWindow(popup_);
      }
      input_.Translate(event, ClientSize(), input);
    } while (SDL_PollEvent(&event));
  }

  void Wake() override {
    // SDL would wake us through the X server. Only the host thread may talk to that, since only it can afford to lose it.
    if (xConnection_ >= 0) {
      eventfd_write(wake_.Get(), 1);
      return;
    }
    SDL_Event event = {};
    event.type = wakeEvent_;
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
  bool WaitForEvent(SDL_Event& event, int ms) {
    if (xConnection_ < 0) return SDL_WaitEventTimeout(&event, ms);
    if (SDL_PollEvent(&event)) return true;
    pollfd sources[] = {{wake_.Get(), POLLIN, 0}, {xConnection_, POLLIN, 0}};
    poll(sources, 2, ms);
    eventfd_t ignored;
    eventfd_read(wake_.Get(), &ignored);
    return SDL_PollEvent(&event);
  }

  const SdlUse sdl_;
  std::optional<XServerWatch> xWatch_;
  int xConnection_ = -1;
  const Descriptor wake_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
  SDL_Window* window_ = nullptr;
  SDL_Window* popup_ = nullptr;
  Uint32 wakeEvent_ = 0;
  DesktopInput input_;
};

}  // namespace

SdlUse::SdlUse(Uint32 part) : part_(part) {
  std::lock_guard lock(sdlMutex);
  if (sdlUsers == 0) {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // The window installs its own handlers.
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the first tap on the window counts
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  }
  started_ = SDL_InitSubSystem(part) == 0;
  ++sdlUsers;
}

SdlUse::~SdlUse() {
  // While a sound server hangs, the sound thread keeps the lock. The program then ends without shutting SDL down.
  const std::unique_lock lock(sdlMutex, std::chrono::seconds(2));
  if (!lock) return;
  if (started_) SDL_QuitSubSystem(part_);
  if (--sdlUsers == 0) SDL_Quit();
  SDL_TLSCleanup();  // This frees SDL's storage for this thread, which may be about to end.
}

std::unique_ptr<Display> OpenDesktop(const std::string& title, std::function<void()> onLost) {
  auto display = std::make_unique<DesktopDisplay>();
  if (!display->Open(title, std::move(onLost))) return nullptr;
  return display;
}

}  // namespace platform
