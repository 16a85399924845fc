#include "controls/lists/ListItem.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "TrUtils/UiDefaults.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "core/CoreUtils.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/cells/CellContent.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF;
// It applies above an image that has its caption below, and is scaled to the screen.
constexpr int kLeastTopMargin = 5;

int32_t Scaled(int32_t length, double scale) { return SaturateCast<int32_t>(std::round(length * scale)); }

// Returns the screen's scale, or half of it when the image would leave no room in the item.
double ImageScale(const jBitmap& image, const MapRect& rect, bool hasCaption) {
  const double scale = GetUiScale();
  const int32_t width = rect.right - rect.left;
  const bool fits = Scaled(image.GetWidth(), scale) < (hasCaption ? 3 * width / 4 : width) &&
                    Scaled(image.GetHeight(), scale) < 3 * (rect.bottom - rect.top) / 4;
  if (fits) return scale;
  return scale / 2 > 1 ? std::floor(scale / 2) : scale / 2;
}

// Returns where something of this length begins when it is aligned between the two edges. The flags are those of one
// axis.
int32_t Place(int32_t from, int32_t to, int32_t length, int flags, int centreFlags, int endFlag) {
  if ((flags & centreFlags) == centreFlags) return from + (to - from - length) / 2;
  return flags & endFlag ? to - length : from;
}

void DrawCaption(jGraphics& g, const MapRect& box, std::u16string_view caption, int align, const CellStyle& look) {
  DrawTextWrapped(g, box, caption, align, look.textColor, look.haloColor, look.font);
}

void DrawImageAndCaption(jGraphics& g, const MapRect& box, const jBitmap& image, std::u16string_view caption,
                         const CellStyle& look) {
  const double scale = ImageScale(image, box, !caption.empty());
  const int32_t width = Scaled(image.GetWidth(), scale);
  const int32_t height = Scaled(image.GetHeight(), scale);
  const int align = look.alignFlags;
  const TextSize text = MeasureText(g, caption);
  int32_t x = box.left + (box.right - box.left - width) / 2;
  int32_t y = box.top + (box.bottom - box.top - height) / 2;
  if (!caption.empty() && look.imageAlign == ImageAlign::kTop) {
    x = Place(box.left, box.right, width, align, kAlignCenter, kAlignRight);
    if ((align & kAlignMiddle) == kAlignMiddle) {
      y = box.top + std::max(Scaled(kLeastTopMargin, scale), (box.bottom - box.top - 2 * text.height - height) / 2);
    } else {
      y = align & kAlignBottom ? box.bottom - text.height - height : box.top;
    }
    DrawCaption(g, {box.left, y + height, box.right, box.bottom}, caption, align, look);
  } else if (!caption.empty() && look.imageAlign == ImageAlign::kLeft) {
    x = Place(box.left, box.right, width + text.width, align, kAlignCenter, kAlignRight);
    y = Place(box.top, box.bottom, height, align, kAlignMiddle, kAlignBottom);
    DrawCaption(g, {x + width, box.top, box.right, box.bottom}, caption, align & kAlignMiddle, look);
  }
  DrawBitmapInRect(g, {x, y, x + width, y + height}, image);
}

}  // namespace

double GetUiScale() {
  struct Step {
    double leastRatio;
    double scale;
  };
  constexpr Step kSteps[] = {{3.75, 4},          {2.75, 3},  {1.75, 2},          {1, 1},
                             {2.0 / 3, 2.0 / 3}, {0.5, 0.5}, {1.0 / 3, 1.0 / 3}, {0.25, 0.25}};
  const GraphicsDevice screen = GetGraphicsDevice();
  const double ratio = static_cast<double>(std::min(screen.width, screen.height)) / UiReferenceSize;
  for (const Step& step : kSteps) {
    if (ratio >= step.leastRatio) return step.scale;
  }
  return ratio;
}

void ListItem::SetColors(uint32_t normal, uint32_t selected) {
  textColor_ = normal ^ kWhite;
  selectedTextColor_ = selected ^ kWhite;
}

bool ListItem::Contains(ScreenPoint point) const { return rect.HasInside(point); }

const CellStyle* ListItem::FindStyle(bool selected, std::u16string_view prefix) const {
  const auto find = [&](std::u16string_view className) {
    const CellStyle* variant = LayoutStyles::Find(className, selected ? u"_sel" : disabled ? u"_dis" : u"");
    return variant ? variant : LayoutStyles::Find(className);
  };
  const CellStyle* style = prefix.empty() ? nullptr : find(std::u16string(prefix) + u'_' + styleClass);
  return style ? style : find(styleClass);
}

std::shared_ptr<jBitmap> ListItem::FindImage(bool selected) const {
  if (!images) return nullptr;
  const std::u16string key = u'@' + (image.empty() ? name : image);
  const ImageVariant variant{.folder = lang, .pressed = selected};
  const ImageSlot selectedImage = selected ? images->GetImage(key + u"_sel", variant) : nullptr;
  return selectedImage ? selectedImage : images->GetImage(key, variant);
}

void ListItem::Paint(bool selected, ScreenPoint offset, jGraphics& target, std::u16string_view stylePrefix) const {
  if (rect.IsEmpty()) return;
  const MapRect box{rect.left + offset.x, rect.top + offset.y, rect.right + offset.x, rect.bottom + offset.y};
  CellStyle plain;
  plain.textColor = selected ? selectedTextColor_ : textColor_;
  plain.fontSize = fontSize;
  plain.alignFlags = kAlignCenter | kAlignMiddle;
  const CellStyle* style = FindStyle(selected, stylePrefix);
  const CellStyle& look = style ? *style : plain;

  look.DrawBackground(box, target);
  SelectSkinFont(target, look);
  if (const auto picture = FindImage(selected)) {
    DrawImageAndCaption(target, box, *picture, text, look);
  } else {
    DrawCaption(target, box, text.empty() ? name : text, look.alignFlags, look);
  }
}
