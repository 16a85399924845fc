// What the map is drawn on: a picture of the screen's size that knows how large a millimetre is, with the images, fonts
// and drawing operations that the map's styles need.
//
// The program has two: the view draws into one, and the other keeps a copy of the last complete map. Styles are drawn
// in two steps, since labels make room for each other: measuring places a style at its point and gives its box, and
// drawing draws it there. Both store what they find out in the style, so a style that is used again finds its image by
// id, and a missing image is looked for only once.
//
// Core thread only. A device always has a surface, and drawing allocates nothing once its buffers have grown.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "VmJCore/Graphics/ImageSet.h"
#include "VmJCore/Graphics/StyleRecords.h"
#include "VmJCore/Graphics/jGraphics.h"

class WorkSpace;

class MapOutputDevice {
public:
  MapOutputDevice();

  // Makes a new surface when the screen's size is known or has changed. When memory runs out it returns false and keeps
  // the old one. The work space must outlive the device.
  bool Init(const WorkSpace& workSpace, int width, int height, double pixelsPerMm);
  // Overrides the measured density with a diagonal of 1.2 to 52 inches. Any other size is refused.
  bool SetScreenDiagonal(double inches);
  double GetScreenDiagonal() const;  // inches

  jGraphics& Graphics() { return *graphics_; }
  int GetWidth() const { return graphics_->GetWidth(); }
  int GetHeight() const { return graphics_->GetHeight(); }
  double MmToPixels(double mm) const { return mm * pixelsPerMm_; }
  double GetPixelsPerMm() const { return pixelsPerMm_; }
  // Sets the length in millimetres of the unit in which letters and symbols are sized.
  void SetUnitScale(double mm) { unitScale_ = mm * pixelsPerMm_; }
  int GetIconLevel() const { return icons_ ? icons_->GetLevel() : -1; }

  const MapRect& GetClip() const { return graphics_->GetClip(); }
  void SetClip(const MapRect& clip) { graphics_->SetClip(clip); }
  void ResetClip() { SetClip({0, 0, GetWidth(), GetHeight()}); }
  void CopyFrom(const MapOutputDevice& source) { graphics_->CopySurface(*source.graphics_); }
  void CopyFrom(const MapOutputDevice& source, const MapRect& rect) {
    graphics_->Blit(*source.graphics_, rect, rect.left, rect.top);
  }

  // ---- Symbols, icons and texts, each placed first and then drawn
  void MeasureLabel(ScreenPoint anchor, SymbolStyle& symbol) const;
  void DrawLabel(const SymbolStyle& symbol);
  // The middle of the icon's lower edge lies on the anchor.
  void MeasureIcon(ScreenPoint anchor, IconStyle& icon) const;
  void DrawIcon(const IconStyle& icon);
  void DrawImageItem(const IconStyle& icon, const jBitmap& bitmap);  // Draws another bitmap in the icon's place.
  // The shift moves the text from its anchor, in addition to the style's own offset. The text keeps clear of an icon of
  // the given size at the anchor.
  void PlaceText(ScreenPoint anchor, ScreenPoint shift, TextStyle& style, std::u16string_view text, TextSize icon = {});
  void DrawText(const TextStyle& style, std::u16string_view text);

  // ---- Textures: of the sky, and of the walls of the 3D scene
  void MeasureTextureIcon(ScreenPoint anchor, IconStyle& texture) const;
  void DrawTexture(const IconStyle& texture);  // Draws the part of the texture that the style selects.
  bool PrepareTexture(TextureRef& texture) const;
  std::optional<uint32_t> GetTextureColorTop(IconStyle& texture) const;  // The colour is sampled at the left edge.
  std::optional<uint32_t> GetTextureColorBottom(IconStyle& texture) const;

  // ---- Lines and areas. The first three leave anti-aliasing off.
  void StrokeOutline(const ScreenPolyline& line);  // each part as a closed ring of three points or more
  void FillPolygon(const ScreenPolygon& polygon);
  // Repeats the character over the area. Gives up after a tenth of a second.
  void DrawAreaLabels(const AreaStyle& area, const ScreenPolygon& polygon);
  // Draws with smooth edges in the context's colour and line width, at least 2 pixels. Both ends reach a pixel further.
  void DrawWideSegment(double x1, double y1, double x2, double y2);

  // ---- Plain shapes
  void DrawShape(const ShapeStyle& shape);
  void FillRectAlpha(const MapRect& rect, uint32_t color, int opacity) {
    graphics_->FillRectAlpha(rect, color, opacity);
  }
  void FillRoundRectAlpha(const MapRect& rect, int radius, uint32_t color, int opacity) {
    graphics_->FillRoundRectAlpha(rect, radius, color, opacity);
  }
  void FillCircle(ScreenPoint centre, int radius, uint32_t color, int level = 0) {
    graphics_->FillCircle(centre.x, centre.y, radius, color, level & 0xFF);
  }
  void DrawFrame(const MapRect& rect, int lineWidth, uint32_t color);
  void DrawRoundFrameAlpha(const MapRect& rect, int lineWidth, int radius, uint32_t color, int opacity);

private:
  bool SelectFont(const TextStyle& style);
  void BuildPath(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes);

  std::unique_ptr<jGraphics> graphics_;
  ImageSet* icons_ = nullptr;
  ImageSet* textures_ = nullptr;
  double pixelsPerMm_ = 3;
  double unitScale_ = 25.4 / 72;  // This many pixels make one size unit.
  double diagonalInches_ = 0;     // The diagonal is 0 unless SetScreenDiagonal has set it.
};
