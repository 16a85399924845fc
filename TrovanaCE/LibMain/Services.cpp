#include "LibMain/Services.h"

#include <algorithm>

#include "LibMain/StartupError.h"
#include "LibMain/host/GpsPort.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/xml/XmlDoc.h"
#include "core/TrApp.h"

Services::Services() : voicePrompts_([] { return GetApp().GetVolume(); }) {
  workSpace_.gpsState = &gpsState_;
  workSpace_.trackLog = &trackLog_;
  workSpace_.packages = &packages_;
  workSpace_.voicePrompts = &voicePrompts_;
  workSpace_.icons = &icons_;
  workSpace_.textures = &textures_;
  workSpace_.poiTags = &poiTags_;
  workSpace_.historyLayer = &history_;
  workSpace_.historyLogger = &historyLogger_;
  workSpace_.processManager = &processManager_;
  workSpace_.mapUpdateClient = &mapUpdateClient_;
}

Services::~Services() { SetFixSink({}); }

bool Services::Load(int screenWidth, int screenHeight) {
  const std::u16string folder = GetProgramDir();
  if (!resCatalog_.Load(ProgramPath(u"Resources.rsr"), folder, folder)) {
    ReportStartupError("Resources.rsr is missing or damaged");
    return false;
  }
  workSpace_.resCatalog = &resCatalog_;

  if (!LoadLanguagePack(screenWidth, screenHeight)) {
    ReportStartupError("Lang pack is not initialized");
    return false;
  }
  workSpace_.langPack = &langPack_;
  XmlDoc::SetArchive(&langPack_);

  fonts_ = jFontSet::Load(u"system.trf");
  if (!fonts_) {
    ReportStartupError("System.trf fonts are not initialized");
    return false;
  }
  workSpace_.fonts = fonts_.get();

  history_.SetFolder(WithSeparator(folder));
  history_.Load();
  poiTags_.Reset(resCatalog_.GetDictionary(u"GeneralPOI"));
  packages_.Refresh();
  SetFixSink([this, &app = GetApp()](const GpsFix& fix) {
    gpsState_.OnFix(fix);
    if (fix.status == kGpsOpenFailed) app.SetGpsOpenFailed(true);
  });
  return true;
}

bool Services::LoadLanguagePack(int screenWidth, int screenHeight) {
  const auto [shorter, longer] = std::minmax(screenWidth, screenHeight);
  return langPack_.Open(ProgramPath(FormatWide(u"LangPack%dx%d.rsr", longer, shorter))) ||
         langPack_.Open(ProgramPath(u"LangPack.rsr"));
}
