// What things on the map look like: the records that the map's styles are made of and that MapOutputDevice draws with.
//
// style/TrPresentation.h fills them from the style files, painters make others for themselves, and copies are cheap.
// They are plain values. Texts are views: of the presentation's own texts, which live as long as the program, or of
// whatever the painter keeps alive while it draws.
//
// Colours are 0x00BBGGRR, kNoColor meaning none. Sizes of letters and symbols are size units, which the device turns
// into pixels; all other lengths are pixels.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Graphics/text/drawText.h"

class jBitmap;

constexpr uint32_t kNoColor = 0xFFFFFFFF;

// The background of a letter is its halo; that of a road is the road itself, and the foreground its casing.
struct StyleColors {
  uint32_t background = kNoColor;
  uint32_t foreground = 0;

  bool operator==(const StyleColors&) const = default;
};

// Where the device placed something: its anchor, the offset from there to where drawing starts, and the bounding box,
// which is tested for overlap with other things on the map.
struct PlacedBox {
  ScreenPoint anchor = {};
  ScreenPoint shift = {};
  MapRect box = {};
};

// One character of a symbol font, at the middle of its box.
struct SymbolStyle {
  std::u16string_view font = {};
  int32_t size = 0;
  int32_t angleDeg = 0;
  char16_t symbol = 0;
  ScreenPoint offset = {};
  StyleColors colors = {};
  StyleColors nightColors = {};
  int32_t margin = 0;  // The symbol's box is this much larger on each side.

  PlacedBox placed = {};  // MeasureLabel fills this in.
};

// A bitmap that stands on its point.
struct IconStyle {
  static constexpr int32_t kNotLookedUp = -1;
  static constexpr int32_t kMissing = -2;  // An image with this id is never looked for again.

  std::u16string_view name = {};
  int32_t imageId = kNotLookedUp;  // The device caches the image's id here.
  ScreenPoint offset = {};
  int32_t margin = 0;
  uint8_t opacity = 0;  // 0 counts as opaque too.

  // MeasureIcon fills these fields.
  PlacedBox placed = {};
  int16_t width = 0;
  int16_t height = 0;

  // The part of a texture that is drawn.
  ScreenPoint partOrigin = {};
  int32_t partWidth = 0;
  int32_t partHeight = 0;
};

// A texture of the 3D scene, with what its painter needs of it.
struct TextureRef : IconStyle {
  const jBitmap* bitmap = nullptr;
  int32_t pixelCount = 0;
  uint32_t sampleColor = kNoColor;  // This is the colour of the bottom left pixel.
  uint16_t samplePixel = 0;
};

// Where a text lies from its point. Any other number means kAboveRight.
enum TextPlacement : int32_t {
  kKeepAlignment = -1,
  kAboveCentre = 1,
  kAboveLeft = 2,
  kAboveRight = 3,
  kBelowCentre = 4,
};

struct TextStyle {
  std::u16string_view font = u"Tahoma";
  FontStyle fontStyle = {};
  int32_t size = 10;
  double angleDeg = 0;
  ScreenPoint offset = {};
  StyleColors colors = {};
  StyleColors nightColors = {};
  int32_t placement = kKeepAlignment;
  int alignment = 0;  // These TextAlign flags follow from the placement, unless the placement keeps them.
  int32_t margin = 0;

  // The label is this text or, when it is empty, the object's attribute with the code below.
  std::u16string_view text = {};
  int32_t attribute = 0;

  // PlaceText fills these fields.
  PlacedBox placed = {};
  ScreenPoint textOffset = {};  // The offset leaves room for the halo and for slanted letters.
};

struct LineStyle {
  int32_t type = 1;
  int32_t width = 0;  // in the renderer's width units
  StyleColors colors = {};
  StyleColors nightColors = {};  // When these are 0, they are derived from the day's colours.
  int32_t drawPriority = 0;
  int32_t overviewScale = 0;  // The overview shows the road up to this scale.
  double speedColorFactor = 1;

  // These name the bitmaps of the line and of its underlay, followed by the same two for smaller scales.
  std::u16string_view texture = {};
  std::u16string_view textureMip = {};
  std::u16string_view textureBackground = {};
  std::u16string_view textureMipBackground = {};
};

struct FillStyle {
  uint32_t color = 0;
  std::u16string_view texture = {};
  std::u16string_view textureMip = {};
};

// A character repeated over an area, such as the trees of a wood. Steps that aren't given are the character's size.
struct AreaStyle {
  std::u16string_view font = {};
  double size = 0;  // points
  char16_t symbol = 0;
  uint32_t color = 0;
  std::optional<int32_t> columnStep = {};
  std::optional<int32_t> rowStep = {};
  ScreenPoint offset = {};
};

// A box of one or two colours around a point.
struct ShapeStyle {
  enum Shape { kFill, kFrame, kNothing, kGradientH, kGradientV, kGradientHAlpha, kGradientVAlpha };

  ScreenPoint anchor = {};
  MapRect rect = {};  // The rectangle is relative to the anchor.
  Shape shape = kFill;
  uint32_t firstColor = 0;
  uint32_t secondColor = 0;
  uint16_t firstOpacity = 0;
  uint16_t secondOpacity = 0;
};

// Lines and areas in pixels. Their parts or rings follow each other in the points; without sizes all points are one.
// kNoColor takes the context's current colour.
struct ScreenPolyline {
  std::span<const ScreenPoint> points = {};
  std::span<const uint32_t> partSizes = {};
  uint32_t color = kNoColor;
  int32_t width = 1;
};

struct ScreenPolygon {
  std::span<const ScreenPoint> points = {};
  std::span<const uint32_t> ringSizes = {};
  uint32_t color = kNoColor;
  uint8_t fillLevel = 0;  // 0 opaque, 1..15 ever more translucent
};
