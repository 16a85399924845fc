#include "LibMain/WinMain.h"

#include <cstdlib>
#include <numbers>
#include <system_error>
#include <thread>

#include "LibMain/CoreStartup.h"
#include "LibMain/Provisioning.h"
#include "LibMain/StartupError.h"
#include "LibMain/host/MainWindow.h"
#include "TrUtils/text/Strings.h"
#include "core/CoreScope.h"

namespace {

// How long a prompt may play on when the program ends.
constexpr uint32_t kLastWordsMs = 2000;

struct Options {
  std::string language;
  bool mute = false;
};

Options ReadOptions(const std::vector<std::string_view>& words) {
  constexpr std::string_view kLanguage = "-Language";
  Options options;
  for (const std::string_view word : words) {
    if (StrICmp(word, "-mute") == 0) options.mute = true;
    if (!word.starts_with(kLanguage) || word.size() <= kLanguage.size()) continue;
    const int32_t number = StrToInt(word.substr(kLanguage.size() + 1));
    if (number == 419) options.language = "ru";
    if (number == 409) options.language = "en";
  }
  return options;
}

void PrepareCore(platform::Window& window, const Options& options) {
  CoreContext& core = GetCoreContext();
  core.window = &window;
  core.screenWidth = window.ClientSize().width;
  core.screenHeight = window.ClientSize().height;
  core.pixelsPerMm = platform::ScreenDpi() * std::numbers::sqrt2 / 25.4;  // The core counts along the diagonal.
  core.languageCode = options.language;
  AddSystemMessage(SystemMessageId::kSetTimerInt, kCoreTickMs);
  if (options.mute) AddSystemMessage(SystemMessageId::kMute, 1);
}

int Run(const Options& options) {
  if (platform::ActivateWindow(MainWindow::kTitle)) return 0;
  const CoreScope scope;
  const HostProgram hostProgram;
  SoundQueue sounds(hostProgram);
  MainWindow window(hostProgram, sounds);
  if (!window.Create()) {
    if (platform::ActivateWindow(MainWindow::kTitle)) return 0;  // Another instance has started in the meantime.
    ReportStartupError("A program of another user has taken this window's name, and has to end first");
    return -1;
  }
  PrepareCore(window.Get(), options);
  ProvisionSettings();

  bool started = false;
  std::thread core([&] {
    started = CoreRun([&](const uint16_t* pixels, int stride, platform::PixelRect rect) {
      window.Get().Present(pixels, stride, rect);
    });
    window.Close();
  });
  hostProgram.TellStarted();

  window.Run();

  AddSystemMessage(SystemMessageId::kShutdown);  // The window may have been destroyed while the core still runs.
  core.join();
  hostProgram.TellInFront(false);
  const int code = started ? 0 : -1;
  // A sound server that hangs would keep the process, and with it the receiver's port. All is saved by now.
  if (!sounds.Finish(kLastWordsMs)) std::_Exit(code);
  return code;
}

}  // namespace

int WinMain(const std::vector<std::string_view>& words) {
  try {
    return Run(ReadOptions(words));
  } catch (const std::system_error&) {  // no thread to be had
    return -1;
  }
}
