#include "guidance/panels/PanelImage.h"

#include <algorithm>
#include <utility>

#include "TrUtils/text/Format.h"
#include "controls/dialogs/TrPanel.h"
#include "skin/ImageContainer.h"

namespace {

// In a layer with a mask both names get the prefix.
std::u16string WithPrefix(std::u16string_view prefix, std::u16string name) {
  if (name.empty()) return name;
  if (const size_t bar = name.find(u'|'); bar != name.npos) name.insert(bar + 1, prefix);
  return name.insert(0, prefix);
}

}  // namespace

void PanelImage::Set(std::u16string_view base, std::span<const std::u16string> layers, bool allowFlips) {
  if (base == base_ && std::ranges::equal(layers, layers_)) return;
  base_ = base;
  layers_.assign(layers.begin(), layers.end());
  allowFlips_ = allowFlips;
  flushes_.reset();
}

void PanelImage::SetNumbered(std::u16string_view stem, int number) {
  const std::u16string digits = FormatWide(u"%d", number);  // It is short enough to need no allocation.
  const std::u16string_view base = base_;
  if (base.starts_with(stem) && base.substr(stem.size()) == digits) return;
  Set(std::u16string(stem) + digits);
}

void PanelImage::Publish(std::u16string_view prefix) {
  const uint32_t flushes = GetImageContainer().GetFlushCount();
  if (std::exchange(flushes_, flushes) == flushes) return;
  ImageLayers layers;
  for (const std::u16string& layer : layers_) layers.push_back(WithPrefix(prefix, layer));
  SetPanelImage(WithPrefix(prefix, key_), WithPrefix(prefix, base_), layers, allowFlips_);
}
