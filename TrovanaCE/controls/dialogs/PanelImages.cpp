// Composes the pictures of panels from the skin's images, such as an arrow over a junction or the lanes of a road.
#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "controls/dialogs/TrPanel.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"

namespace {

jBitmap::MaskFlip TakeFlip(std::u16string_view& layer) {
  constexpr std::pair<std::u16string_view, jBitmap::MaskFlip> kFlips[] = {{u"_flip_hor", jBitmap::kRowsReversed},
                                                                          {u"_flip_ver", jBitmap::kColumnsReversed}};
  for (const auto& [suffix, flip] : kFlips) {
    if (layer.size() <= suffix.size() || !SameWord(layer.substr(layer.size() - suffix.size()), suffix)) continue;
    layer.remove_suffix(suffix.size());
    return flip;
  }
  return jBitmap::kAsStored;
}

ImageSlot FindLayer(std::u16string_view layer, bool allowFlips) {
  const jBitmap::MaskFlip flip = allowFlips ? TakeFlip(layer) : jBitmap::kAsStored;
  const size_t bar = layer.find(u'|');
  const std::u16string_view mask = bar == layer.npos ? std::u16string_view() : layer.substr(bar + 1);
  return GetImageContainer().GetImageMasked(BuildImageKey(layer.substr(0, bar)), mask, flip);
}

// Blends a pixel of an image over one that may itself be partly transparent.
void Cover(uint16_t& pixel, uint8_t& alpha, uint32_t color, uint32_t opacity) {
  const uint32_t below = PixelToColor(pixel), share = alpha * (255 - opacity) / 255, total = opacity + share;
  uint32_t mixed = 0;
  for (const int shift : {0, 8, 16}) {
    mixed |= ((color >> shift & 0xFF) * opacity + (below >> shift & 0xFF) * share) / total << shift;
  }
  pixel = ColorToPixel(mixed);
  alpha = static_cast<uint8_t>(total);
}

// Uncovered pixels stay transparent and soft edges keep their alpha, so the picture suits any background.
bool Compose(const std::vector<ImageSlot>& images, jBitmap& picture) {
  int width = 0, height = 0;
  for (const ImageSlot& image : images) {
    width = std::max(width, image->GetWidth());
    height = std::max(height, image->GetHeight());
  }
  if (width == 0 || height == 0) return true;
  const std::unique_ptr<jGraphics> surface = jGraphics::Create(nullptr, width, height);
  if (!surface) return false;
  std::vector<uint8_t> alpha(static_cast<size_t>(width) * height);
  for (const ImageSlot& image : images) {
    for (int y = 0; y < image->GetHeight(); ++y) {
      for (int x = 0; x < image->GetWidth(); ++x) {
        const uint8_t opacity = image->AlphaAt(x, y);
        if (opacity > 0) Cover(surface->GetRow(y)[x], alpha[y * width + x], image->ColorAt(x, y), opacity);
      }
    }
  }
  return picture.GrabFromContext(*surface, 0, 0, width, height) && picture.SetAlpha(alpha);
}

}  // namespace

std::u16string BuildImageKey(std::u16string_view name) {
  return FormatWide(u"%s:%s", GetPaletteForScreen(), Localize(u"@" + std::u16string(name)));
}

bool SetPanelImage(std::u16string_view key, std::u16string_view baseImage, std::span<const std::u16string> layers,
                   bool allowFlips) {
  ImageContainer& cache = GetImageContainer();
  const std::u16string cellKey = Localize(u"@" + std::u16string(key));
  const ImageSlot base = baseImage.empty() ? nullptr : cache.GetImage(BuildImageKey(baseImage));
  if (layers.empty()) {
    cache.SetSlot(cellKey, base);
    return true;
  }
  std::vector<ImageSlot> images = {base};
  for (const std::u16string& layer : layers) images.push_back(FindLayer(layer, allowFlips));
  std::erase(images, nullptr);
  jBitmap picture;
  if (!Compose(images, picture)) return false;
  cache.SetImage(cellKey, std::move(picture));
  return true;
}
