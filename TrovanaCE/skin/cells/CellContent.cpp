#include "skin/cells/CellContent.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreUtils.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/LayoutCell.h"
#include "skin/cells/MapIndicators.h"
#include "skin/cells/SmoothImage.h"

namespace {

constexpr size_t kMaxTextLength = 2047;
constexpr std::u16string_view kNoAction = u"skip_invoke";
constexpr std::u16string_view kHiddenSuffix = u"_hidden";

uint32_t lookupCount = 0;

// The room around a text. On the smallest screens every pixel counts: the letters would become too small to read.
int32_t TextInset() { return ScaleToScreen(100) < 100 ? 1 : 2; }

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
  const bool isShrunk = size.width < image.GetWidth() && size.height < image.GetHeight();
  // An icon of just the right size is drawn sooner from kept pixels, too.
  const bool isIcon = size == TextSize{image.GetWidth(), image.GetHeight()} && image.HasAlpha() && opacity == 256;
  if (isShrunk || isIcon) return DrawImageShrunk(g, place, slot, opacity);
  DrawBitmapInRect(g, place, image, opacity);
}

int32_t WrappedHeight(jGraphics& g, std::u16string_view text, int32_t width) {
  const int32_t height = MeasureText(g, text).height;
  const size_t fitting = FitText(g, text, width);
  if (fitting < 1 || fitting >= text.size()) return height;
  static std::u16string wrapped;  // It keeps its room, since a distance changes in most frames of a drive.
  wrapped = text;
  const auto linesBefore = static_cast<int32_t>(std::ranges::count(text, u'\n')) + 1;
  return height / linesBefore * WrapText(g, wrapped, width, u' ', false);
}

// Keeps as many words as a box of this size shows.
std::u16string CutToRoom(jGraphics& g, std::u16string_view text, TextSize room) {
  const auto cut = [text](size_t length) {
    const size_t blank = text.find_last_of(u" \n", length);
    return std::u16string(text.substr(0, blank == text.npos ? length : blank)) + u" ...";
  };
  size_t shown = 0;
  for (size_t step = std::bit_floor(text.size()); step > 0; step /= 2) {
    if (shown + step < text.size() && WrappedHeight(g, cut(shown + step), room.width) <= room.height) shown += step;
  }
  return cut(shown);
}

int32_t WidestWord(jGraphics& g, std::u16string_view text) {
  int32_t widest = 0;
  for (size_t begin = 0, end; begin < text.size(); begin = end + 1) {
    end = std::min(text.find(u' ', begin), text.size());
    widest = std::max(widest, MeasureText(g, text.substr(begin, end - begin)).width);
  }
  return widest;
}

}  // namespace

MapRect TextBoxOf(const LayoutCell& cell) {
  const MapRect& rect = cell.GetContentRect();
  const int32_t inset = TextInset();
  return {rect.left + inset, rect.top + inset, rect.right - inset, rect.bottom - inset};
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
  kept_.styleChanges.reset();
  literal = false;
  kind = Kind::kNone;
  for (const auto& [type, itsKind] : kKinds) {
    if (SameWord(attributes.GetString(u"type"), type)) kind = itsKind;
  }
  ReloadText();
}

void CellContent::SetAttribute(std::u16string_view name, std::u16string_view value) {
  attributes.Set(name, value);
  kept_.styleChanges.reset();
  if (name == u"text") literal = false;
}

void CellContent::ReloadText() {
  const std::u16string_view source = attributes.GetString(u"text");
  text = (literal ? source : GetSkinResources().PeekPublished(source)).substr(0, kMaxTextLength);
}

std::u16string_view CellContent::GetInvoke() const {
  const std::u16string_view action = GetSkinResources().PeekPublished(attributes.GetString(u"invoke"));
  return action == kNoAction ? std::u16string_view() : action;
}

bool CellContent::SkipsInvoke() const {
  return GetSkinResources().PeekPublished(attributes.GetString(u"invoke")) == kNoAction;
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

std::u16string_view CellContent::ImageNameFor(const CellStyle* style) const {
  return style && !style->bgImage.empty() ? style->bgImage : attributes.GetString(u"bgimage");
}

ImageSlot CellContent::FindImage(const LayoutCell& cell, std::u16string_view name) const {
  if (name.empty()) return nullptr;
  ImageContainer& images = GetImageContainer();
  if (!cell.IsEnabled() || IsHighlighted(cell)) {
    // The variant may have a key of its own. Otherwise the suffix belongs to the image's name, not to its key.
    static std::u16string variant;  // It is static so that paints reuse its buffer.
    for (const std::u16string_view plain : {name, GetSkinResources().Peek(name)}) {
      variant.assign(plain).append(cell.IsEnabled() ? u"_sel" : u"_dis");
      if (ImageSlot found = images.GetImage(variant)) return found;
    }
  }
  return images.GetImage(name);
}

ImageSlot CellContent::ImageFor(const LayoutCell& cell) const {
  const ImageSlot found = FindImage(cell, ImageNameFor(StyleFor(cell)));
  return found ? found : image;
}

const CellStyle& CellContent::UpdateLook(const LayoutCell& cell) {
  if (kept_.styleChanges != LayoutStyles::GetChangeCount() || kept_.isEnabled != cell.IsEnabled() ||
      kept_.isHighlighted != IsHighlighted(cell) || kept_.className != cell.GetClassName()) {
    ++lookupCount;
    kept_.styleChanges = LayoutStyles::GetChangeCount();
    kept_.isEnabled = cell.IsEnabled();
    kept_.isHighlighted = IsHighlighted(cell);
    kept_.className = cell.GetClassName();
    kept_.style = StyleFor(cell);
    if (!kept_.style) kept_.own = LookOfAttributes(attributes);
    kept_.imageName = ImageNameFor(kept_.style);
    kept_.imageChanges.reset();
  }
  return kept_.style ? *kept_.style : kept_.own;
}

// The look must be up to date.
ImageSlot CellContent::UpdateImage(const LayoutCell& cell) {
  if (kept_.imageName.empty()) return image;
  const uint32_t changes = GetSkinResources().GetChangeCount() + GetImageContainer().GetChangeCount();
  if (std::exchange(kept_.imageChanges, changes) != changes) {
    ++lookupCount;
    kept_.image = FindImage(cell, kept_.imageName);
  }
  const ImageSlot found = kept_.image.lock();
  return found ? found : image;
}

uint32_t CellContent::GetLookupCount() { return lookupCount; }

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
    const bool isCut = look.textFit == TextFit::kShrinkAndCut;
    fitted_.fontSize =
        look.textFit == TextFit::kShrink || isCut ? FitFontSize(g, text, box, look.fontSize) : look.fontSize;
    if (look.textFit == TextFit::kEllipsis) fitted_.text = EllipsizeText(g, text, fitted_.room.width, u",\\", u" ...");
    if (const int32_t readable = look.fontSize * 2 / 3; isCut && fitted_.fontSize < readable) {
      fitted_.fontSize = readable;
      SetFontSize(g, FontPixels(readable));
      fitted_.text = CutToRoom(g, text, fitted_.room);
    }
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
  const CellStyle& look = UpdateLook(cell);
  look.DrawBackground(cell.GetContentRect(), g);
  if (const ImageSlot shown = UpdateImage(cell)) DrawImage(g, cell.GetContentRect(), shown, look);

  const MapRect box = TextBoxOf(cell);
  if (!withText || kind != Kind::kText || text.empty() || box.IsEmpty()) return;
  const bool wraps = look.textFit != TextFit::kOneLine && look.textFit != TextFit::kEllipsis;
  const auto drawText = wraps ? DrawTextWrapped : DrawTextAligned;
  drawText(g, box, Fit(g, box, look).text, look.alignFlags, look.textColor, look.haloColor, look.font);
}

bool CellContent::TextFits(const LayoutCell& cell, jGraphics& g) {
  if (kind != Kind::kText || text.empty()) return true;
  const CellStyle& look = UpdateLook(cell);
  const Fitted& fitted = Fit(g, TextBoxOf(cell), look);
  if (look.textFit == TextFit::kOneLine || look.textFit == TextFit::kEllipsis) {
    return MeasureText(g, fitted.text).width <= fitted.room.width;
  }
  return WidestWord(g, text) <= fitted.room.width &&
         WrappedHeight(g, text, fitted.room.width) <= fitted.room.height + 2 * TextInset();
}
