#include "LibMain/Services.h"

#include <algorithm>

#include "LibMain/StartupError.h"
#include "TrUtils/Format.h"
#include "TrUtils/Paths.h"
#include "TrUtils/XmlDoc.h"

Services::Services() {
  workSpace_.icons = &icons_;
  workSpace_.textures = &textures_;
  workSpace_.poiTags = &poiTags_;
  workSpace_.historyLayer = &history_;
  workSpace_.historyLogger = &historyLogger_;
  workSpace_.processManager = &processManager_;
}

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
  return true;
}

bool Services::LoadLanguagePack(int screenWidth, int screenHeight) {
  const auto [shorter, longer] = std::minmax(screenWidth, screenHeight);
  return langPack_.Open(ProgramPath(FormatWide(u"LangPack%dx%d.rsr", longer, shorter))) ||
         langPack_.Open(ProgramPath(u"LangPack.rsr"));
}
