#include "LibMain/host/MainWindow.h"

#include "LibMain/host/DeviceServices.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Strings.h"
#include "core/CoreContext.h"
#include "platform/Services.h"

using enum SystemMessageId;
using platform::HighHalf;
using platform::LowHalf;

namespace {

constexpr uint32_t kKeepAliveTimer = 4659, kKeepAlivePeriodMs = 5000;
constexpr uint32_t kCommandTimer = 4660, kCommandPeriodMs = 30;
constexpr uint32_t kPowerTimer = 4662, kPowerPeriodMs = 10000;
// Sent by other programs to bring the navigation back to the front.
constexpr uint32_t kComeBack = 4663;

void PostKey(int key) {
  AddSystemMessage(kKeyDown, key);
  AddSystemMessage(kKeyUp, key);
}

// A file with "WindowSizeX=" and "WindowSizeY=" gives the window another size than the screen's.
void ApplyWindowSize(platform::Window& window) {
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(ProgramPath(u"WindowSize.ini"), bytes)) return;
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const auto read = [text](std::string_view name) {
    const size_t at = text.find(name);
    return at == text.npos ? 0 : StrToInt(text.substr(at + name.size()));
  };
  const platform::Size size = {read("WindowSizeX="), read("WindowSizeY=")};
  if (size.width > 0 && size.height > 0) window.Resize(size);
}

}  // namespace

bool MainWindow::Create() {
  if (!window_.Create(kTitle, [this](uint32_t message, intptr_t w, intptr_t l) { OnMessage(message, w, l); })) {
    return false;
  }
  ApplyWindowSize(window_);
  reported_ = window_.ClientSize();
  return true;
}

void MainWindow::Run() {
  window_.SetTimer(kKeepAliveTimer, kKeepAlivePeriodMs);
  window_.SetTimer(kCommandTimer, kCommandPeriodMs);
  window_.SetTimer(kPowerTimer, kPowerPeriodMs);
  window_.Run();
}

void MainWindow::Close() {
  coreEnded_ = true;
  coreEnded_.notify_all();
  window_.Post(platform::WM_CLOSE);
}

void MainWindow::OnMessage(uint32_t message, intptr_t w, intptr_t l) {
  entryProbe_.Step(message);
  static const uint32_t zoomBegin = platform::RegisterMessage("HTC_Zoom_Begin");
  static const uint32_t zooming = platform::RegisterMessage("HTC_Zooming");
  static const uint32_t zoomEnd = platform::RegisterMessage("HTC_Zoom_End");
  if (message == zoomBegin) return pinch_.Begin();
  if (message == zooming) return pinch_.Move({LowHalf(w), HighHalf(w)}, {LowHalf(l), HighHalf(l)});
  if (message == zoomEnd) return pinch_.End();

  switch (message) {
    case platform::WM_CLOSE:
      if (!coreEnded_) return AddSystemMessage(kShutdown);
      break;
    case platform::WM_ENDSESSION:
      AddSystemMessage(kShutdown);
      return coreEnded_.wait(false);
    case platform::WM_DESTROY:
      return window_.PostQuit();
    case platform::WM_ACTIVATE:
      if (w != 1 && w != 2) return;
      commands_.OnActivated();
      return hostProgram_.TellInFront(true);
    case kComeBack:
      if (w == 198 && l == 514) window_.Post(platform::WM_ACTIVATE, 1, 2);
      return;
    case platform::WM_PAINT:
      return OnPaint();
    case platform::WM_TIMER:
      return OnTimer(w);
    case platform::WM_KEYDOWN:
      if (w == platform::kKeyShift || w == platform::kKeyControl) return;
      return AddSystemMessage(l & platform::kKeyHeld ? kKeyRepeat : kKeyDown, w & 0xFFFF);
    case platform::WM_KEYUP:
      return AddSystemMessage(kKeyUp, w & 0xFFFF);
    case platform::WM_CHAR:
      return AddSystemMessage(kKeyPress, w & 0xFFFF);
    case platform::WM_MOUSEMOVE:
      if (w & 1) AddSystemMessage(kMouseMove, LowHalf(l), HighHalf(l), -1, -1);
      return;
    case platform::WM_LBUTTONDOWN:
      return AddSystemMessage(kMouseDown, LowHalf(l), HighHalf(l));
    case platform::WM_LBUTTONUP:
      return AddSystemMessage(kMouseUp, LowHalf(l), HighHalf(l));
    case platform::WM_RBUTTONUP:
      return PostKey(platform::kKeyMenu);
    case platform::WM_MOUSEWHEEL:
      return PostKey(HighHalf(w) < 1 ? platform::kKeyPageDown : platform::kKeyPageUp);
  }
  window_.DefaultProcedure(message, w, l);
  finishProbe_.Step(message);
}

void MainWindow::OnPaint() {
  const platform::Size size = window_.ClientSize();
  if (size != reported_) {
    reported_ = size;
    AddSystemMessage(kScreenSize, size.width, size.height);
  }
  AddSystemMessage(kRedraw);
}

void MainWindow::OnTimer(intptr_t id) {
  if (id == kKeepAliveTimer) window_.KeepAwake(commands_.IsGpsActive());
  if (id == kCommandTimer) commands_.RunAll();
  if (id == kPowerTimer) OnPower();
}

void MainWindow::OnPower() {
  platform::PowerStatus status;
  if (platform::GetPowerStatus(status)) {
    AddSystemMessage(kBatteryState, BatteryPercent(status), IsOnExternalPower(status));
  } else {
    AddSystemMessage(kBatteryState, -1, 0);
  }
  AddSystemMessage(kPhoneLineState, -1);  // Nothing here watches the phone line.
}
