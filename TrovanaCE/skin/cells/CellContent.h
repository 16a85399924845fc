// What a text cell shows and does: the attributes of its element, its text and its image, and how they are painted.
//
// The look comes from the cell's style class, in the variant for its state ("_sel", "_dis"), or without a class from
// the attributes. Style and image are looked up again only when the cell or the skin has changed, since the panels are
// painted over every frame of the map. A repeated paint allocates nothing. Core thread only.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "TrUtils/xml/XmlDoc.h"
#include "skin/cells/LayoutStyles.h"

class LayoutCell;
class jBitmap;

class CellContent {
public:
  // By the attribute "type": none, "text", "ext" (an indicator is drawn), "extRC" (its rectangle is only recorded).
  enum class Kind { kNone, kText, kIndicator, kIndicatorRect };

  void Load(AttrMap elementAttributes);
  void SetAttribute(std::u16string_view name, std::u16string_view value);
  // Localises the attribute "text" again.
  void ReloadText();
  // The localised attribute "invoke"; empty for none and for "skip_invoke". The next change of a text ends the view.
  std::u16string_view GetInvoke() const;
  bool HasInvoke() const;
  bool SkipsInvoke() const;  // True while the attribute says "skip_invoke".

  void Draw(const LayoutCell& cell, jGraphics& g, bool withText = true);
  // The style for the cell's present state, or null.
  const CellStyle* StyleFor(const LayoutCell& cell) const;
  // The image for the cell's present state, or null.
  std::shared_ptr<jBitmap> ImageFor(const LayoutCell& cell) const;
  // False when the text, as it is drawn, doesn't fit into the cell or has to be broken inside a word.
  bool TextFits(const LayoutCell& cell, jGraphics& g);
  // The rectangle of an indicator on the screen, from the attributes "x", "y", "cx" and "cy".
  MapRect ExtRect() const;

  // How often any cell has looked up its style or its image so far.
  static uint32_t GetLookupCount();

  Kind kind = Kind::kText;
  AttrMap attributes;              // Only Load and SetAttribute change them.
  bool literal = false;            // The attribute "text" is no key, whatever it begins with.
  std::u16string text;             // It is localised.
  std::shared_ptr<jBitmap> image;  // It shows when the cell names no image, or one that is missing.

private:
  // The text as it was last made to fit, and what that depended on.
  struct Fitted {
    std::u16string source;
    TextSize room;
    double fontPixels = 0;
    bool bold = false;
    TextFit mode = TextFit::kWrap;
    std::u16string text;
    int32_t fontSize = 0;
  };

  // The look that was found last, and what it depended on besides the attributes.
  struct KeptLook {
    std::u16string className;
    bool isEnabled = true;
    bool isHighlighted = false;
    std::optional<uint32_t> styleChanges;  // It is empty until the style has been looked up.
    const CellStyle* style = nullptr;      // Without one the look is `own`.
    CellStyle own;
    std::u16string_view imageName;         // It lies in the style or in the attributes.
    std::optional<uint32_t> imageChanges;  // of the skin's texts and images
    std::weak_ptr<jBitmap> image;
  };

  bool IsHighlighted(const LayoutCell& cell) const;
  const CellStyle& UpdateLook(const LayoutCell& cell);
  std::shared_ptr<jBitmap> UpdateImage(const LayoutCell& cell);
  std::u16string_view ImageNameFor(const CellStyle* style) const;
  std::shared_ptr<jBitmap> FindImage(const LayoutCell& cell, std::u16string_view name) const;
  const Fitted& Fit(jGraphics& g, const MapRect& box, const CellStyle& look);

  KeptLook kept_;
  Fitted fitted_;
};

// The box that a cell's text is drawn in.
MapRect TextBoxOf(const LayoutCell& cell);
// Selects the skin's font in the look's style and size.
void SelectSkinFont(jGraphics& g, const CellStyle& look);

// With the font selected: the largest size up to the given one at which the wrapped text is no higher than the box and,
// within reason, no word is broken.
int32_t FitFontSize(jGraphics& g, std::u16string_view text, const MapRect& box, int32_t fontSize);
// With the font selected: drops the parts behind the last break characters until the text and the suffix fit.
std::u16string EllipsizeText(jGraphics& g, std::u16string_view text, int32_t width, std::u16string_view breakChars,
                             std::u16string_view suffix);
