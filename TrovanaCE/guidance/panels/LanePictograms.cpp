#include "guidance/panels/LanePictograms.h"

#include "TrUtils/text/Format.h"

namespace {

// The arrows are listed in the order of drawing.
constexpr struct {
  uint32_t direction;
  std::u16string_view shape;
} kArrows[] = {{lane::kUturnLeft, u"l_4"},  {lane::kSharpLeft, u"l_3"},   {lane::kLeft, u"l_2"},
               {lane::kSlightLeft, u"l_1"}, {lane::kUturnRight, u"r_4"},  {lane::kSharpRight, u"r_3"},
               {lane::kRight, u"r_2"},      {lane::kSlightRight, u"r_1"}, {lane::kStraight, u"c"}};

void AddArrows(uint32_t directions, std::u16string_view fill, ImageLayers& layers) {
  for (const auto& [direction, shape] : kArrows) {
    if (directions & direction)
      layers.push_back(FormatWide(u"navPanel_trlane_%s|navPanel_trlane_%s_mask", fill, shape));
  }
}

}  // namespace

ImageLayers LaneLayers(const LaneEntry& entry) {
  ImageLayers layers;
  AddArrows(entry.allowed & ~entry.recommended, u"dir", layers);
  AddArrows(entry.recommended, u"pref", layers);
  return layers;
}
