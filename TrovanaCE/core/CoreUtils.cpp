#include "core/CoreUtils.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"

GraphicsDevice GetGraphicsDevice() {
  const CoreContext& core = GetCoreContext();
  return {core.screenWidth, core.screenHeight, core.pixelsPerMm};
}

int32_t ScaleToScreen(int32_t length) {
  const GraphicsDevice screen = GetGraphicsDevice();
  return length * screen.width / (screen.width > screen.height ? 350 : 260);
}

void RequestExit() {
  GetApp().SetExitMessage(u"@mess_exit");
  GetCoreContext().quit = true;
}

std::u16string FormatDateTime(double date, bool timeOnly) {
  const int64_t seconds = OleToUnix(date);
  const TimeParts time = seconds < 0 ? TimeParts{} : UnixToLocal(seconds);
  if (timeOnly) return FormatWide(u"%02d:%02d", time.hour, time.minute);
  return FormatWide(u"%02d.%02d.%02d %02d:%02d:%02d", time.day, time.month, time.year, time.hour, time.minute,
                    time.second);
}
