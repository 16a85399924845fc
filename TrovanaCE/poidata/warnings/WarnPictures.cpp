#include "poidata/warnings/WarnPictures.h"

#include <utility>

#include "TrUtils/text/Format.h"
#include "poidata/search/PoiIcons.h"
#include "skin/TrResources.h"

// The texts are set every time, since the skin forgets them when it is loaded again.
void WarnPictures::Publish(const DinPoiStore::ActiveWarnings& warnings) {
  bool isChanged = std::exchange(sizeClass_, GetPictureSizeClass()) != GetPictureSizeClass();
  for (size_t kind = 0; kind < warnings.size(); ++kind) {
    const std::u16string_view acronym = warnings[kind] ? warnings[kind]->acronym : u"";
    isChanged |= std::exchange(acronyms_[kind], acronym) != acronym;
  }
  if (isChanged) Compose();
  for (const auto& [key, text] : texts_) GetSkinResources().SetString(key, text);
}

void WarnPictures::Compose() {
  for (auto& [key, text] : texts_) text.clear();
  int count = 0;
  std::map<std::u16string, std::u16string> others;
  for (size_t kind = 0; kind < acronyms_.size(); ++kind) {
    const std::u16string picture = GetPoiIconKey(acronyms_[kind]);
    if (picture.empty()) continue;
    if (kind == DinPoiStore::kSpeedLimit) {
      texts_[u"warn_SPD"] = texts_[FormatWide(u"warn_PICT%d", ++count)] = picture;
    } else {
      others[FormatWide(u"warn_%s", acronyms_[kind])] = picture;
    }
  }
  for (const auto& [key, picture] : others) texts_[key] = texts_[FormatWide(u"warn_PICT%d", ++count)] = picture;
}
