#include "app/AppDevice.h"

#include <algorithm>

#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "core/HostCommandQueue.h"
#include "platform/Window.h"

void AppDevice::Minimize() { PushHostCommand("Minimize"); }
bool AppDevice::IsMinimized() const { return GetCoreContext().minimized; }
void AppDevice::StartInetRadio() { PushHostCommand("InetRadio"); }
void AppDevice::StartSpeechRecognize() { PushHostCommand("SpeechRecognize"); }
void AppDevice::StartProgramUpdate() { PushHostCommand("ProgramUpdate"); }
void AppDevice::ShowExternalQuickMenu() { PushHostCommand("ExternalQMenu"); }

void AppDevice::RequestScreenChange() {
  const GraphicsDevice screen = GetGraphicsDevice();
  PushHostCommand("ScreenCmdToChange " + std::to_string(screen.width) + " " + std::to_string(screen.height));
}

bool AppDevice::ShowPopupWindow(jGraphics& picture, const MapRect& place) {
  platform::Window* window = GetCoreContext().window;
  MapRect shown = place;
  shown.Intersect({place.left, place.top, place.left + picture.GetWidth(), place.top + picture.GetHeight()});
  return window && !shown.IsEmpty() &&
         window->PresentPopup(picture.GetRow(0), picture.GetWidth(),
                              {shown.left, shown.top, shown.right, shown.bottom});
}

void AppDevice::SetVolume(int percent) {
  volume_ = std::clamp(percent, 0, 100);
  PushHostCommand("Volume " + std::to_string(volume_));
}

void AppDevice::SetSysIcon(bool on) {
  sysIcon_ = on;
  PushHostCommand(on ? "SYSICONAdd" : "SYSICONDelete");
}

bool AppDevice::IsMemoryIndicator() const { return GetCoreContext().memoryIndicatorMb != 0; }
void AppDevice::SetMemoryIndicator(int megabytes) { GetCoreContext().memoryIndicatorMb = megabytes; }
