// The style classes of the skin's palette, which give layout cells their look. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Graphics/text/drawText.h"

class AttrMap;
class jGraphics;

// "#RRGGBB" as 0x00BBGGRR. Any other text is white, and a pair that is no number is 0xFF.
uint32_t ParseColorHex(std::u16string_view text);
// The TextAlign flags of the attributes "align" and "valign".
int ParseAlignment(const AttrMap& attributes);

constexpr int kAlignMiddle = kAlignBaseline;  // In a box, this flag centres vertically.

enum class ImageAlign { kTop, kLeft, kBottom, kRight, kDefault };
enum class ImageMode { kNatural, kScale, kFill, kDirect, kShrink };
enum class TextFit { kWrap, kOneLine, kEllipsis, kShrink, kShrinkAndCut };

struct CellStyle {
  enum class Fill { kNone, kSolid, kLeftToRight, kTopToBottom };
  static constexpr int32_t kNoAlpha = -1;

  // Reads a "class" element on top of the defaults. Its "ref" is looked up among the classes registered so far.
  void Load(const AttrMap& attributes);
  // Paints the fill, and the border inside the rectangle.
  void DrawBackground(const MapRect& rect, jGraphics& g) const;

  Fill fill = Fill::kNone;
  uint32_t bgColor = 0;
  uint32_t bgColor2 = 0;
  int32_t alpha = kNoAlpha;  // The fill's opacity, 0 to 256.
  int32_t alpha2 = kNoAlpha;
  int32_t roundRadius = 0;  // In pixels of this screen.
  uint32_t borderColor = 0;
  int32_t borderWidth = 0;
  int alignFlags = 0;                            // TextAlign flags, for image and text alike.
  ImageAlign imageAlign = ImageAlign::kDefault;  // Where a grid's item has its image.
  std::u16string bgImage;
  ImageMode bgMode = ImageMode::kNatural;
  int32_t bgImageAlpha = 256;
  FontStyle font;
  TextFit textFit = TextFit::kWrap;
  uint32_t textColor = 0xFFFFFF;
  uint32_t haloColor = 0;
  int32_t fontSize = 12;  // In the skin's units: see FontPixels.
  uint32_t selColor = 0xFB9728;
  int32_t padding = 0;  // In pixels, on every side.
  int32_t margins = 0;
};

// The look of a cell without a style class, from its attributes.
CellStyle LookOfAttributes(const AttrMap& attributes);
// The size of the font, as SetFontSize takes it, for a size of the skin on this screen.
double FontPixels(int32_t fontSize);

// The registry. Names are compared without regard to case; what Find answers is valid until the next Clear.
class LayoutStyles {
public:
  // The class of the name with the suffix behind it, or null. It allocates nothing.
  static const CellStyle* Find(std::u16string_view name, std::u16string_view suffix = {});
  // The first class of a name stays.
  static void Register(std::u16string_view name, const CellStyle& style);
  static void Clear();
  // While this count stays the same, Find answers as it did before.
  static uint32_t GetChangeCount();
};
