#include "app/AppScreens.h"

#include <algorithm>

#include "TrUtils/CodePage.h"
#include "TrUtils/WideString.h"
#include "core/CoreContext.h"

// Languages

void AppScreens::SetLanguage(int id) {
  languageId_ = id;
  SetSettingsChanged();
}

int AppScreens::GetSystemLanguageId() const {
  constexpr int kEnglish = 'e' << 8 | 'n';
  const std::string& codes = GetCoreContext().languageCode;  // one or more, separated by commas
  if (codes.empty()) return languageId_;
  const std::vector<SkinLanguage> languages = GetLanguages();
  for (const std::u16string& code : WStringSplit(MbToWcs(codes, kCpSystem), u",")) {
    const auto found = std::ranges::find(languages, code, &SkinLanguage::code);
    if (found != languages.end()) return found->id;
  }
  return languageId_ ? languageId_ : kEnglish;
}
