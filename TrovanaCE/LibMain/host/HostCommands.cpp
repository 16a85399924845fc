#include "LibMain/host/HostCommands.h"

#include <string>

#include "TrUtils/text/Strings.h"
#include "core/CoreContext.h"
#include "core/HostCommandQueue.h"
#include "platform/DeviceIni.h"
#include "platform/Services.h"

namespace {

constexpr uint32_t kVibrateMs = 1000;
constexpr int kUpright = 0, kLying = 4;

// Removes the prefix from the text, and returns false when the text doesn't begin with it.
bool Skip(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

bool IsPrompt(std::string_view text) {
  if (text.ends_with('*')) text.remove_suffix(1);
  constexpr std::string_view kWave = ".wav";
  return text.size() > kWave.size() && StrICmp(text.substr(text.size() - kWave.size()), kWave) == 0;
}

}  // namespace

void HostCommands::RunAll() {
  while (const std::optional<std::string> text = PopHostCommand()) {
    platform::Journal("command " + *text);
    Run(*text);
  }
  gps_.RetryWhenDue();
}

void HostCommands::Run(std::string_view text) {
  if (text == "Minimize") return Minimize();
  if (text == "Maximize") return Maximize();
  if (text.starts_with("GPSOn")) return gps_.SwitchOn(text);
  if (text == "GPSOff") return gps_.SwitchOff();
  if (text == "vibrate") {
    platform::Vibrate(kVibrateMs);
  } else if (Skip(text, "Orientation-")) {
    if (userOrientation_ < 0) userOrientation_ = window_.Orientation();
    if (text == "User") window_.SetOrientation(userOrientation_);
    if (text == "Landscape") window_.SetOrientation(kLying);
    if (text == "Portrait") window_.SetOrientation(kUpright);
  } else if (Skip(text, "Volume")) {
    volumePercent_ = StrToInt(text);
  } else if (Skip(text, "WWW ")) {
    platform::OpenWebPage(std::string(text));
  } else if (Skip(text, "PHONE ")) {
    platform::MakeCall(std::string(text));
  } else if (text == "TurnMade") {
    sounds_.ForgetTurn();
  } else if (const bool isAboutTurn = Skip(text, "Turn "); IsPrompt(text)) {
    sounds_.Queue(std::string(text), volumePercent_, isAboutTurn);
  }
}

void HostCommands::Minimize() {
  gps_.Pause();
  GetCoreContext().minimized = true;
  window_.Minimize();
  AddSystemMessage(SystemMessageId::kSetSleepState, 1);
}

void HostCommands::Maximize() {
  window_.Maximize();
  OnActivated();
}

void HostCommands::OnActivated() {
  if (GetCoreContext().minimized.exchange(false)) AddSystemMessage(SystemMessageId::kSetSleepState, 0);
  gps_.Resume();
}
