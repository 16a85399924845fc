#include "LibMain/ScreenSize.h"

#include "LibMain/StartupError.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "navi/TrNaviView.h"
#include "screens/SkinStartup.h"

namespace {

bool Fit(MapOutputDevice& device, const char* error) {
  const CoreContext& core = GetCoreContext();
  if (device.GetWidth() == core.screenWidth && device.GetHeight() == core.screenHeight) return true;
  if (device.Init(*core.workSpace, core.screenWidth, core.screenHeight, core.pixelsPerMm)) return true;
  ReportStartupError(error);
  return false;
}

}  // namespace

bool ApplyScreenSize() {
  const CoreContext& core = GetCoreContext();
  if (!Fit(*core.backDevice, "Cannot initialize back device recoder")) return false;
  if (!Fit(*core.bufferDevice, "Cannot initialize buff device recoder")) return false;
  FitSkinToScreen();
  if (!core.view) return true;
  core.view->OnResize(*core.bufferDevice);
  if (core.view->SetDevice(*core.backDevice)) return true;
  ReportStartupError("Incorrect map output device");
  return false;
}
