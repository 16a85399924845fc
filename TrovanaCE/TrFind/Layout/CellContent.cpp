#include "TrFind/Layout/CellContent.h"

#include <algorithm>

#include "TrFind/Base/ImageContainer.h"
#include "TrFind/Base/ScreenPalette.h"
#include "TrFind/Base/TrResources.h"
#include "TrFind/Layout/LayoutCell.h"
#include "TrFind/Layout/MapIndicators.h"
#include "TrFind/Layout/SmoothImage.h"
#include "TrUtils/Format.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/WideString.h"
#include "VmJCore/Graphics/jGraphics.h"

namespace {

constexpr size_t kMaxTextLength = 2047;
constexpr int32_t kTextInset = 2;
constexpr std::u16string_view kNoAction = u"skip_invoke";
constexpr std::u16string_view kHiddenSuffix = u"_hidden";

TextSize SizeOf(const MapRect& rect) { return {rect.right - rect.left, rect.bottom - rect.top}; }

int32_t ParseExtCoord(std::u16string_view text, int32_t reference) {
  constexpr double kFarOffScreen = 1 << 15;
  text = Trimmed(text);
  const double number = WcsToDoubleEx(text);
  return RoundCast<int32_t>(
      std::clamp(text.ends_with(u'%') ? reference * number * 0.01 : number, -kFarOffScreen, kFarOffScreen));
}

TextSize ImageSize(ImageMode mode, TextSize image, TextSize room) {
  if (mode == ImageMode::kFill) return room;
  const bool fits = image.width <= room.width && image.height <= room.height;
  if (mode != ImageMode::kScale && (mode != ImageMode::kShrink || fits)) return image;
  const double scale = std::min(1.0 * room.width / image.width, 1.0 * room.height / image.height);
  return {RoundCast<int>(image.width * scale), RoundCast<int>(image.height * scale)};
}

// Returns the offset from the left or top edge that the alignment gives, when `spare` pixels are free.
int32_t AlignedOffset(int flags, int centred, int far, int32_t spare) {
  if ((flags & centred) == centred) return RoundCast<int32_t>(spare / 2.0);
  return (flags & centred) == far ? spare : 0;
}

void DrawImage(jGraphics& g, const MapRect& rect, const ImageSlot& slot, const CellStyle& look) {
  const jBitmap& image = *slot;
  if (image.IsEmpty()) return;
  const TextSize room = SizeOf(rect), size = ImageSize(look.bgMode, {image.GetWidth(), image.GetHeight()}, room);
  const int32_t x = rect.left + AlignedOffset(look.alignFlags, kAlignCenter, kAlignRight, room.width - size.width);
  const int32_t y = rect.top + AlignedOffset(look.alignFlags, kAlignMiddle, kAlignBottom, room.height - size.height);
  if (look.bgMode == ImageMode::kDirect) return DrawBitmap16(g, x, y, image);
  const int opacity = look.bgImageAlpha > 0 && look.bgImageAlpha < 256 ? look.bgImageAlpha : 256;
  const MapRect place{x, y, x + size.width, y + size.height};
  if (size.width < image.GetWidth() && size.height < image.GetHeight()) return DrawImageShrunk(g, place, slot, opacity);
  DrawBitmapInRect(g, place, image, opacity);
}

int32_t WrappedHeight(jGraphics& g, std::u16string_view text, int32_t width) {
  const int32_t height = MeasureText(g, text).height;
  const size_t fitting = FitText(g, text, width);
  if (fitting < 1 || fitting >= text.size()) return height;
  std::u16string wrapped(text);
  const auto linesBefore = static_cast<int32_t>(std::ranges::count(text, u'\n')) + 1;
  return height / linesBefore * WrapText(g, wrapped, width, u' ', false);
}

int32_t WidestWord(jGraphics& g, std::u16string_view text) {
  int32_t widest = 0;
  for (const std::u16string& word : WStringSplit(text, u" ")) widest = std::max(widest, MeasureText(g, word).width);
  return widest;
}

}  // namespace

MapRect TextBoxOf(const LayoutCell& cell) {
  const MapRect& rect = cell.GetContentRect();
  return {rect.left + kTextInset, rect.top + kTextInset, rect.right - kTextInset, rect.bottom - kTextInset};
}

void SelectSkinFont(jGraphics& g, const CellStyle& look) {
  SetFont(g, u"Tahoma", look.font, std::clamp(FontPixels(look.fontSize), 3.0, 1500.0), 0, look.textColor);
}

int32_t FitFontSize(jGraphics& g, std::u16string_view text, const MapRect& box, int32_t fontSize) {
  if (text.empty()) return 0;
  const TextSize room = SizeOf(box);
  // A word is drawn a little smaller rather than broken between its letters.
  const int32_t smallestForWords = fontSize * 3 / 4;
  for (; fontSize > 1; --fontSize) {
    if (FontPixels(fontSize) > room.height + 1 || !SetFontSize(g, FontPixels(fontSize))) continue;
    if (fontSize > smallestForWords && WidestWord(g, text) > room.width) continue;
    if (WrappedHeight(g, text, room.width) <= room.height) break;
  }
  return fontSize;
}

std::u16string EllipsizeText(jGraphics& g, std::u16string_view text, int32_t width, std::u16string_view breakChars,
                             std::u16string_view suffix) {
  std::u16string shown(text);
  for (bool first = true; MeasureText(g, shown).width > width; first = false) {
    size_t cut = text.npos;
    for (size_t i = 0; i < breakChars.size() && cut == text.npos; ++i) cut = text.rfind(breakChars[i]);
    if (cut == text.npos) return first ? shown : shown.assign(text).append(suffix);
    shown.assign(text.substr(0, cut + 1)).append(suffix);
    text = text.substr(0, cut);
  }
  return shown;
}

// ---- Attributes

void CellContent::Load(AttrMap elementAttributes) {
  constexpr std::pair<std::u16string_view, Kind> kKinds[] = {
      {u"text", Kind::kText}, {u"ext", Kind::kIndicator}, {u"extRC", Kind::kIndicatorRect}};
  attributes = std::move(elementAttributes);
  literal = false;
  kind = Kind::kNone;
  for (const auto& [type, itsKind] : kKinds) {
    if (WStringICmp(attributes.GetString(u"type"), type) == 0) kind = itsKind;
  }
  ReloadText();
}

void CellContent::ReloadText() {
  const std::u16string_view source = attributes.GetString(u"text");
  text = (literal ? source : GetSkinResources().PeekPublished(source)).substr(0, kMaxTextLength);
}

std::u16string_view CellContent::GetInvoke() const {
  const std::u16string_view action = GetSkinResources().PeekPublished(attributes.GetString(u"invoke"));
  return action == kNoAction ? std::u16string_view() : action;
}

bool CellContent::HasInvoke() const {
  const std::u16string_view invoke = attributes.GetString(u"invoke");
  if (invoke.empty()) return false;
  const std::u16string action = Localize(u"@" + std::u16string(invoke));
  return action != kNoAction && !(action.size() > kHiddenSuffix.size() && action.ends_with(kHiddenSuffix));
}

MapRect CellContent::ExtRect() const {
  const MapRect screen = GetScreenRect();
  const int32_t x = ParseExtCoord(attributes.GetString(u"x"), screen.right);
  const int32_t y = ParseExtCoord(attributes.GetString(u"y"), screen.bottom);
  return {x, y, x + ParseExtCoord(attributes.GetString(u"cx"), screen.right),
          y + ParseExtCoord(attributes.GetString(u"cy"), screen.bottom)};
}

// ---- Appearance

bool CellContent::IsHighlighted(const LayoutCell& cell) const {
  return cell.IsSelected() || (cell.IsPressed() && !GetInvoke().empty());
}

const CellStyle* CellContent::StyleFor(const LayoutCell& cell) const {
  const CellStyle* variant = !cell.IsEnabled()     ? cell.GetDisabledStyle()
                             : IsHighlighted(cell) ? cell.GetSelectedStyle()
                                                   : nullptr;
  return variant ? variant : cell.GetStyleClass();
}

std::shared_ptr<jBitmap> CellContent::ImageFor(const LayoutCell& cell) const {
  const CellStyle* style = StyleFor(cell);
  const std::u16string_view name = style && !style->bgImage.empty() ? style->bgImage : attributes.GetString(u"bgimage");
  if (name.empty()) return image;
  ImageContainer& images = GetImageContainer();
  ImageSlot found;
  if (!cell.IsEnabled() || IsHighlighted(cell)) {
    // The suffix belongs to the image's name, not to the key that stands for it.
    static std::u16string variant;  // It is static so that paints reuse its buffer.
    variant.assign(GetSkinResources().Peek(name)).append(cell.IsEnabled() ? u"_sel" : u"_dis");
    found = images.GetImage(variant);
  }
  if (!found) found = images.GetImage(name);
  return found ? found : image;
}

// Shrinking and cutting measure the text many times, so their result is kept until something that it depends on changes.
const CellContent::Fitted& CellContent::Fit(jGraphics& g, const MapRect& box, const CellStyle& look) {
  SelectSkinFont(g, look);
  const double pixels = FontPixels(look.fontSize);
  if (fitted_.source != text || fitted_.room != SizeOf(box) || fitted_.fontPixels != pixels ||
      fitted_.bold != look.font.bold || fitted_.mode != look.textFit) {
    fitted_.source = fitted_.text = text;
    fitted_.room = SizeOf(box);
    fitted_.fontPixels = pixels;
    fitted_.bold = look.font.bold;
    fitted_.mode = look.textFit;
    fitted_.fontSize = look.textFit == TextFit::kShrink ? FitFontSize(g, text, box, look.fontSize) : look.fontSize;
    if (look.textFit == TextFit::kEllipsis) fitted_.text = EllipsizeText(g, text, fitted_.room.width, u",\\", u" ...");
  }
  SetFontSize(g, FontPixels(fitted_.fontSize));
  return fitted_;
}

void CellContent::Draw(const LayoutCell& cell, jGraphics& g, bool withText) {
  if (kind == Kind::kIndicatorRect) return MapIndicators::SetState(attributes.GetString(u"class"), ExtRect());
  if (kind == Kind::kIndicator) {
    MapIndicators::Draw(g, ExtRect(), attributes.GetString(u"class"));
    return cell.Invalidate();  // Its value may change at any time.
  }
  const CellStyle* style = StyleFor(cell);
  const CellStyle own = style ? CellStyle() : LookOfAttributes(attributes);
  const CellStyle& look = style ? *style : own;
  look.DrawBackground(cell.GetContentRect(), g);
  if (const ImageSlot shown = ImageFor(cell)) DrawImage(g, cell.GetContentRect(), shown, look);

  const MapRect box = TextBoxOf(cell);
  if (!withText || kind != Kind::kText || text.empty() || box.IsEmpty()) return;
  const bool wraps = look.textFit == TextFit::kWrap || look.textFit == TextFit::kShrink;
  const auto drawText = wraps ? DrawTextWrapped : DrawTextAligned;
  drawText(g, box, Fit(g, box, look).text, look.alignFlags, look.textColor, look.haloColor, look.font);
}

bool CellContent::TextFits(const LayoutCell& cell, jGraphics& g) {
  if (kind != Kind::kText || text.empty()) return true;
  const CellStyle* style = StyleFor(cell);
  const CellStyle look = style ? *style : LookOfAttributes(attributes);
  const Fitted& fitted = Fit(g, TextBoxOf(cell), look);
  if (look.textFit == TextFit::kOneLine || look.textFit == TextFit::kEllipsis) {
    return MeasureText(g, fitted.text).width <= fitted.room.width;
  }
  return WidestWord(g, text) <= fitted.room.width &&
         WrappedHeight(g, text, fitted.room.width) <= fitted.room.height + 2 * kTextInset;
}
