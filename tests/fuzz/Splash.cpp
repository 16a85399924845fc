// Any text as splash.cfg: the splash screen is drawn, and soon.
#include "TrFind/Dlg/SplashScreen.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "support/TempDevice.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const WorkSpace workSpace;
  static MapOutputDevice screen;
  CoreContext& core = GetCoreContext();
  const auto path = [](const char16_t* file) { return ProgramPath(std::u16string(u"splash\\uni\\") + file); };
  if (!core.bufferDevice) {
    core.screenWidth = 64, core.screenHeight = 48;
    core.bufferDevice = &screen;
    MakeDirTree(path(u""));
    jBitmap picture;
    if (!screen.Init(workSpace, 64, 48, 4) || !picture.GrabFromContext(screen.Graphics(), 0, 0, 9, 7) ||
        !picture.SaveToFile(path(u"bg.bmp")) || !picture.SaveToFile(path(u"button.bmp"))) {
      __builtin_trap();
    }
  }
  std::u16string config = AsciiToWcs({reinterpret_cast<const char*>(data), size});
  WStringReplaceAll(config, u" ", u"\r\n");  // Line ends are then easy to come by.
  if (!WriteUtf16File(config, path(u"splash.cfg"))) return 0;
  cSplashScreen splash;
  for (int step = 0; step < 3; ++step) splash.ShowProgress(u"Loading");
  return 0;
}
