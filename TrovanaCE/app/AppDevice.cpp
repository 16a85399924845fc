#include "app/AppDevice.h"

#include <algorithm>

#include "TrUtils/text/CodePage.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "core/HostCommandQueue.h"
#include "platform/DeviceIni.h"

namespace {

// Returns icon 1 for the best level, and the next icon for each limit that the value is below.
int IconByLevel(int percent, std::initializer_list<int> limits) {
  return 1 + static_cast<int>(std::ranges::count_if(limits, [percent](int limit) { return percent < limit; }));
}

}  // namespace

// The program among others

void AppDevice::Minimize() { PushHostCommand("Minimize"); }
bool AppDevice::IsMinimized() const { return GetCoreContext().minimized; }

void AppDevice::RequestScreenChange() {
  const GraphicsDevice screen = GetGraphicsDevice();
  PushHostCommand("ScreenCmdToChange " + std::to_string(screen.width) + " " + std::to_string(screen.height));
}

void AppDevice::SetSysIcon(bool on) {
  sysIcon_ = on;
  PushHostCommand(on ? "SYSICONAdd" : "SYSICONDelete");
}

bool AppDevice::IsMemoryIndicator() const { return GetCoreContext().memoryIndicatorMb != 0; }
void AppDevice::SetMemoryIndicator(int megabytes) { GetCoreContext().memoryIndicatorMb = megabytes; }

// Other programs

void AppDevice::OpenUrl(std::u16string_view url) { PushHostCommand("WWW " + WcsToMb(url)); }

void AppDevice::ShowHelp() {
  const std::string address = platform::DeviceSetting("help_url");
  if (!address.empty()) OpenUrl(MbToWcs(address, kCpUtf8));
}

// Of a place with many numbers the first ones are enough.
void AppDevice::CallPhone(std::u16string_view number) {
  PushHostCommand(("PHONE " + WcsToMb(number)).substr(0, kMaxHostCommandBytes));
}
void AppDevice::StartInetRadio() { PushHostCommand("InetRadio"); }
void AppDevice::StartSpeechRecognize() { PushHostCommand("SpeechRecognize"); }
void AppDevice::StartProgramUpdate() { PushHostCommand("ProgramUpdate"); }
void AppDevice::ShowExternalQuickMenu() { PushHostCommand("ExternalQMenu"); }

// Its parts

void AppDevice::Vibrate() { PushHostCommand("vibrate"); }
void AppDevice::SetBacklight(bool on) { PushHostCommand(on ? "BackLightOn" : "BackLightOff"); }
void AppDevice::OpenHwKeys() { PushHostCommand("OpenHWKeysInput"); }
void AppDevice::CloseHwKeys() { PushHostCommand("CloseHWKeysInput"); }

void AppDevice::OnBattery(int percent, bool charging) {
  batteryPercent_ = percent;
  charging_ = charging;
}

int AppDevice::GetBatteryIcon() const {
  constexpr int kFull = 1, kCharging = 6;
  return batteryPercent_ < 0 ? kFull : charging_ ? kCharging : IconByLevel(batteryPercent_, {10, 35, 55, 80});
}

int AppDevice::GetPhoneSignalIcon() const { return phonePercent_ < 0 ? 0 : IconByLevel(phonePercent_, {20, 50, 80}); }
