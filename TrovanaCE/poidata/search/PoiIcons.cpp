#include "poidata/search/PoiIcons.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/xml/XmlDoc.h"
#include "core/CoreUtils.h"
#include "skin/TrResources.h"

namespace {

constexpr int64_t kSizeClassLimits[] = {108101, 296101, 466101};
constexpr std::u16string_view kIconFolders[] = {u"poi_24", u"poi_32", u"poi_48", u"poi_64"};
// An image's name is an acronym of this length, which may be followed by the number of a mask.
constexpr size_t kAcronymLength = 6;

PoiIconTable icons;

PoiIconTable LoadPoiIconTable() {
  PoiIconTable table;
  const std::shared_ptr<XmlDoc> menu = GetSkinResources().OpenNode(u"menu", u"marker");
  if (!menu || !(menu->Find(u"itemlist:name=POI") || menu->Find(u"\\\\itemlist:name=POI"))) return table;
  for (int32_t i = 0; menu->Find(u"item", i); ++i, menu->Leave()) {
    const std::u16string_view name = menu->GetAttr(u"name"), image = menu->GetAttr(u"image");
    if (!name.empty()) table[std::u16string(name)] = image.empty() ? name : image;
  }
  return table;
}

}  // namespace

int GetPictureSizeClass() {
  const GraphicsDevice screen = GetGraphicsDevice();
  return static_cast<int>(std::ranges::upper_bound(kSizeClassLimits, int64_t{screen.width} * screen.height) -
                          std::begin(kSizeClassLimits));
}

const PoiIconTable& GetPoiIconTable() {
  if (icons.empty()) icons = LoadPoiIconTable();
  return icons;
}

void ForgetPoiIconTable() { icons.clear(); }

std::u16string GetPoiIconKey(std::u16string_view acronym) {
  const PoiIconTable& table = GetPoiIconTable();
  const auto found = table.find(acronym);
  if (found == table.end()) return {};
  const std::u16string& image = found->second;
  const std::u16string key = FormatWide(u"%s:%s", kIconFolders[GetPictureSizeClass()], image);
  const int32_t mask = image.size() > kAcronymLength ? WcsParseInt(image.substr(kAcronymLength)) : 0;
  return mask > 0 ? FormatWide(u"%s|mask%d", key, mask) : key;
}
