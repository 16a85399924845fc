#include "View/NightColors.h"

#include "VmJCore/Graphics/StyleRecords.h"
#include "style/ParamXml.h"

NightColors::NightColors(const ParamXml& catalog) {
  constexpr const char16_t* kSections[] = {u"hls_night_area",      u"hls_night_line", u"hls_night_text",
                                           u"hls_night_text_back", u"hls_night_road", u"hls_night_route"};
  for (size_t i = 0; i < changes_.size(); ++i) {
    const bool isText = static_cast<ColorFamily>(i) == ColorFamily::kText;
    changes_[i] = {catalog.ReadParamDouble(kSections[i], u"Hue", 0, -1, 1),
                   catalog.ReadParamDouble(kSections[i], u"Lum", isText ? 0.5 : -0.5, -1, 1),
                   catalog.ReadParamDouble(kSections[i], u"Sat", 0.5, 0, 1)};
  }
}

uint32_t NightColors::Of(ColorFamily family, uint32_t color) {
  if (color == kNoColor) return color;
  const auto index = static_cast<uint32_t>(family);
  const uint64_t key = uint64_t{index} << 32 | color;
  Known& known = known_[(color * 0x9E3779B1u >> 24) ^ index];
  if (known.key != key) {
    const auto [hue, lum, sat] = changes_[index];
    known = {key, HlsColor(color).ToRgbAdjusted(hue, lum, sat)};
  }
  return known.color;
}
