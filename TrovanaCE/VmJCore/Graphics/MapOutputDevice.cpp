#include "VmJCore/Graphics/MapOutputDevice.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "TrUtils/NumCast.h"
#include "core/CoreContext.h"
#include "platform/Clock.h"

namespace {

constexpr double kMmPerInch = 25.4;

double Diagonal(const jGraphics& g) { return std::hypot(g.GetWidth(), g.GetHeight()); }

// Finds the style's image, by its id once that is known. Returns null for an image that has proved missing.
ImageSlot FindImage(ImageSet* images, IconStyle& icon) {
  if (!images || icon.name.empty() || icon.imageId == IconStyle::kMissing) return nullptr;
  if (ImageSlot image = images->Find(icon.imageId)) return image;
  ImageSlot image = images->Load(icon.name, icon.imageId);
  if (!image) icon.imageId = IconStyle::kMissing;
  return image;
}

void SetSize(const jBitmap& image, IconStyle& icon) {
  icon.width = static_cast<int16_t>(std::min<int>(image.GetWidth(), INT16_MAX));
  icon.height = static_cast<int16_t>(std::min<int>(image.GetHeight(), INT16_MAX));
}

void PlaceImage(const ImageSlot& image, ScreenPoint anchor, IconStyle& icon) {
  if (!image) return;
  SetSize(*image, icon);
  icon.placed.anchor = anchor;
  icon.placed.shift = {icon.offset.x - icon.width / 2, icon.offset.y - icon.height};
  const int left = anchor.x + icon.placed.shift.x, top = anchor.y + icon.placed.shift.y;
  icon.placed.box = {left, top, left + icon.width, top + icon.height};
}

int AlignmentOf(const TextStyle& style) {
  switch (style.placement) {
    case kKeepAlignment:
      return style.alignment;
    case kAboveCentre:
      return kAlignBottom | kAlignCenter;
    case kAboveLeft:
      return kAlignBottom | kAlignRight;
    case kBelowCentre:
      return kAlignTop | kAlignCenter;
    default:
      return kAlignBottom | kAlignLeft;
  }
}

}  // namespace

MapOutputDevice::MapOutputDevice() : graphics_(jGraphics::Create(nullptr, 1, 1)) {
  if (!graphics_) throw std::bad_alloc();
}

bool MapOutputDevice::Init(const WorkSpace& workSpace, int width, int height, double pixelsPerMm) {
  auto graphics = jGraphics::Create(workSpace.GetFonts(), width, height);
  if (!graphics) return false;
  graphics_ = std::move(graphics);
  icons_ = workSpace.GetIcons();
  textures_ = workSpace.GetTextures();
  pixelsPerMm_ = pixelsPerMm;
  SetScreenDiagonal(diagonalInches_);
  return true;
}

bool MapOutputDevice::SetScreenDiagonal(double inches) {
  constexpr double kSmallest = 1.2, kLargest = 52;  // those of the settings
  if (!(inches >= kSmallest && inches <= kLargest)) return false;
  diagonalInches_ = inches;
  pixelsPerMm_ = Diagonal(*graphics_) / inches / kMmPerInch;
  return true;
}

double MapOutputDevice::GetScreenDiagonal() const { return Diagonal(*graphics_) / pixelsPerMm_ / kMmPerInch; }

void MapOutputDevice::MeasureLabel(ScreenPoint anchor, SymbolStyle& symbol) const {
  const int x = anchor.x + symbol.offset.x, y = anchor.y + symbol.offset.y;
  const int radius = symbol.margin + symbol.size / 2;
  symbol.placed = {anchor, symbol.offset, {x - radius, y - radius, x + radius, y + radius}};
}

void MapOutputDevice::DrawLabel(const SymbolStyle& symbol) {
  if (!SetFont(*graphics_, symbol.font, {}, symbol.size * unitScale_, symbol.angleDeg)) return;
  SetTextAlign(*graphics_, kAlignTop | kAlignLeft);
  const auto& [anchor, shift, box] = symbol.placed;
  DrawTextOutlined(*graphics_, anchor.x + shift.x, anchor.y + shift.y, {&symbol.symbol, 1}, symbol.colors.foreground,
                   symbol.colors.background);
}

void MapOutputDevice::MeasureIcon(ScreenPoint anchor, IconStyle& icon) const {
  PlaceImage(FindImage(icons_, icon), anchor, icon);
}

void MapOutputDevice::DrawIcon(const IconStyle& icon) {
  if (const ImageSlot image = icons_ ? icons_->Find(icon.imageId) : nullptr) DrawImageItem(icon, *image);
}

void MapOutputDevice::DrawImageItem(const IconStyle& icon, const jBitmap& bitmap) {
  const auto& [anchor, shift, box] = icon.placed;
  DrawBitmap(*graphics_, anchor.x + shift.x, anchor.y + shift.y, bitmap, icon.opacity == 0 ? 256 : icon.opacity);
}

bool MapOutputDevice::SelectFont(const TextStyle& style) {
  return SetFont(*graphics_, style.font, style.fontStyle, style.size * unitScale_, style.angleDeg);
}

void MapOutputDevice::PlaceText(ScreenPoint anchor, ScreenPoint shift, TextStyle& style, std::u16string_view text,
                                TextSize icon) {
  TextBox measured;
  if (SelectFont(style)) measured = MeasureTextBox(*graphics_, text);
  const auto [width, height] = measured.size;
  style.textOffset = measured.offset;
  style.alignment = AlignmentOf(style);

  // The text moves clear of the icon, towards the side on which it is placed.
  const int across = style.alignment & kAlignCenter, along = style.alignment & kAlignBaseline;
  const int side = style.offset.x > 0 ? icon.width / 2 : -(icon.width / 2);
  shift = {shift.x + style.offset.x, shift.y + style.offset.y};
  if (across == kAlignCenter) {
    if (along != kAlignTop) shift.y += style.offset.y > 0 ? height : -icon.height;
  } else {
    shift.x += across == kAlignRight ? side : -side;
  }

  const int left = anchor.x + shift.x - (across == kAlignCenter ? width / 2 : across == kAlignRight ? width : 0);
  int top = anchor.y + shift.y;
  if (along == kAlignBottom) top -= height;
  if (along == kAlignBaseline) top -= GetFontMetrics(*graphics_).ascent;
  const int margin = style.margin;
  style.placed = {anchor, shift, {left - margin, top - margin, left + width + margin, top + height + margin}};
}

void MapOutputDevice::DrawText(const TextStyle& style, std::u16string_view text) {
  if (text.empty() || !SelectFont(style)) return;
  SetTextAlign(*graphics_, style.alignment);
  FontStyle font = style.fontStyle;
  font.halo |= style.colors.background != kNoColor;
  const auto& [anchor, shift, box] = style.placed;
  DrawTextHalo(*graphics_, anchor.x + shift.x + style.textOffset.x, anchor.y + shift.y + style.textOffset.y, text,
               style.colors.foreground, style.colors.background, font);
}

void MapOutputDevice::MeasureTextureIcon(ScreenPoint anchor, IconStyle& texture) const {
  PlaceImage(FindImage(textures_, texture), anchor, texture);
}

void MapOutputDevice::DrawTexture(const IconStyle& texture) {
  const ImageSlot image = textures_ ? textures_->Find(texture.imageId) : nullptr;
  if (!image) return;
  const ScreenPoint at = texture.placed.anchor;
  DrawBitmap16Part(*graphics_, at.x, at.y, texture.partWidth, texture.partHeight, *image, texture.partOrigin);
}

bool MapOutputDevice::PrepareTexture(TextureRef& texture) const {
  texture.bitmap = nullptr;
  texture.sampleColor = kNoColor;
  const ImageSlot image = FindImage(textures_, texture);
  if (!image) return false;
  SetSize(*image, texture);
  texture.bitmap = image.get();
  texture.pixelCount = image->GetWidth() * image->GetHeight();
  texture.samplePixel = image->PixelAt(0, image->GetHeight() - 1);
  texture.sampleColor = PixelToColor(texture.samplePixel);
  return true;
}

std::optional<uint32_t> MapOutputDevice::GetTextureColorTop(IconStyle& texture) const {
  const ImageSlot image = FindImage(textures_, texture);
  return image ? std::optional(image->ColorAt(0, 0)) : std::nullopt;
}

std::optional<uint32_t> MapOutputDevice::GetTextureColorBottom(IconStyle& texture) const {
  const ImageSlot image = FindImage(textures_, texture);
  return image ? std::optional(image->ColorAt(0, image->GetHeight() - 1)) : std::nullopt;
}

void MapOutputDevice::BuildPath(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes) {
  graphics_->BeginPath();
  const auto add = [this](std::span<const ScreenPoint> ring) {
    graphics_->PathAddPoints(ring);
    graphics_->PathClose();
  };
  if (sizes.empty()) return add(points);
  for (const uint32_t size : sizes) {
    add(points.first(size));
    points = points.subspan(size);
  }
}

void MapOutputDevice::StrokeOutline(const ScreenPolyline& line) {
  BuildPath(line.points, line.partSizes);
  graphics_->SetAntiAlias(false);
  graphics_->StrokePath(line.width, line.color);
}

void MapOutputDevice::FillPolygon(const ScreenPolygon& polygon) {
  BuildPath(polygon.points, polygon.ringSizes);
  graphics_->SetAntiAlias(false);
  graphics_->FillPath(polygon.color, polygon.fillLevel);
}

void MapOutputDevice::DrawAreaLabels(const AreaStyle& area, const ScreenPolygon& polygon) {
  constexpr int kMaxColumns = 2000, kMaxRows = 1000, kRowsBetweenChecks = 20;
  constexpr uint32_t kMaxMs = 100;
  const uint32_t start = platform::TickCount();
  MapRect box = kNoBounds;
  for (const ScreenPoint& point : polygon.points) box.Extend(point.x, point.y);
  box.Intersect(GetClip());
  if (box.IsEmpty()) return;

  jGraphics& g = *graphics_;
  const std::u16string_view symbol(&area.symbol, 1);
  SetTextAlign(g, kAlignBaseline);
  if (!SetFontEx(g, area.font, {}, area.size + 1.5, 100, 0, 0, area.color)) return;
  const TextSize letter = MeasureText(g, symbol);
  const int columnStep = area.columnStep.value_or(letter.width), rowStep = area.rowStep.value_or(letter.height);
  if (columnStep <= 0 || rowStep <= 0) return;
  if (box.right / columnStep >= kMaxColumns || (box.bottom + rowStep) / rowStep >= kMaxRows) return;

  g.ClearMask(false);
  BuildPath(polygon.points, polygon.ringSizes);
  g.PathToMask(true);
  g.SetMaskMode(true);
  int rows = 0;
  for (int y = box.top; y < box.bottom + rowStep; y += rowStep) {
    for (int x = box.left; x < box.right; x += columnStep) {
      ::DrawText(g, x + area.offset.x, y + area.offset.y, symbol);
    }
    if (++rows % kRowsBetweenChecks == 0 && platform::TickCount() - start > kMaxMs) break;
  }
  g.SetMaskMode(false);
}

void MapOutputDevice::DrawWideSegment(double x1, double y1, double x2, double y2) {
  constexpr double kThinnest = 2;
  constexpr double kRise = 0.25;  // Fills come out a quarter of a pixel low, which would blur horizontal lines.
  const double length = std::hypot(x2 - x1, y2 - y1);
  if (!(length > 0)) return;
  const double x = (x2 - x1) / length, y = (y2 - y1) / length;  // This is the segment's unit vector.
  const double half = std::max(std::trunc(graphics_->GetLineWidth()), kThinnest) / 2;
  const auto corner = [](double cornerX, double cornerY, PathStep step = PathStep::kLineTo) {
    const auto quarters = [](double v) {
      return std::clamp(SaturateCast<int32_t>(v * 4 + 0.5), -kPathLimit, kPathLimit);
    };
    return PathPoint{quarters(cornerX), quarters(cornerY - kRise), step};
  };
  const PathPoint ring[] = {corner(x1 - x + y * half, y1 - y - x * half, PathStep::kMoveTo),
                            corner(x1 - x - y * half, y1 - y + x * half), corner(x2 + x - y * half, y2 + y + x * half),
                            corner(x2 + x + y * half, y2 + y - x * half), corner(x1 - x + y * half, y1 - y - x * half)};
  graphics_->FillRing(ring, kCurrentColor);
}

void MapOutputDevice::DrawShape(const ShapeStyle& shape) {
  const auto [anchor, from, kind, first, second, firstOpacity, secondOpacity] = shape;
  const MapRect rect{anchor.x + from.left, anchor.y + from.top, anchor.x + from.right, anchor.y + from.bottom};
  jGraphics& g = *graphics_;
  switch (kind) {
    case ShapeStyle::kFill:
      return g.FillRect(rect, first);
    case ShapeStyle::kFrame:
      return g.DrawRect(rect, first);
    case ShapeStyle::kNothing:
      return;
    case ShapeStyle::kGradientH:
      return g.FillGradientH(rect, first, second);
    case ShapeStyle::kGradientV:
      return g.FillGradientV(rect, first, second);
    case ShapeStyle::kGradientHAlpha:
      return g.FillGradientHAlpha(rect, first, second, firstOpacity, secondOpacity);
    case ShapeStyle::kGradientVAlpha:
      return g.FillGradientVAlpha(rect, first, second, firstOpacity, secondOpacity);
  }
}

void MapOutputDevice::DrawFrame(const MapRect& rect, int lineWidth, uint32_t color) {
  graphics_->SetLineWidth(lineWidth);
  graphics_->DrawRect(rect, color);
}

void MapOutputDevice::DrawRoundFrameAlpha(const MapRect& rect, int lineWidth, int radius, uint32_t color, int opacity) {
  graphics_->SetLineWidth(lineWidth);
  graphics_->DrawRoundRectAlpha(rect, radius, color, opacity);
}
