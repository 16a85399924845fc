// What a text cell shows and does: the attributes of its element, its text and its image, and how they are painted.
//
// The look comes from the cell's style class, in the variant for its state ("_sel", "_dis"), or without a class from
// the attributes. A repeated paint allocates nothing. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "TrFind/Layout/LayoutStyles.h"
#include "TrUtils/XmlDoc.h"

class LayoutCell;
class jBitmap;

class CellContent {
public:
  // By the attribute "type": none, "text", "ext" (an indicator is drawn), "extRC" (its rectangle is only recorded).
  enum class Kind { kNone, kText, kIndicator, kIndicatorRect };

  void Load(AttrMap elementAttributes);
  // Localises the attribute "text" again.
  void ReloadText();
  // The localised attribute "invoke"; empty for none and for "skip_invoke". The next change of a text ends the view.
  std::u16string_view GetInvoke() const;
  bool HasInvoke() const;

  void Draw(const LayoutCell& cell, jGraphics& g, bool withText = true);
  // The style for the cell's present state, or null.
  const CellStyle* StyleFor(const LayoutCell& cell) const;
  // The image for the cell's present state, or null.
  std::shared_ptr<jBitmap> ImageFor(const LayoutCell& cell) const;
  // False when the text, as it is drawn, doesn't fit into the cell or has to be broken inside a word.
  bool TextFits(const LayoutCell& cell, jGraphics& g);
  // The rectangle of an indicator on the screen, from the attributes "x", "y", "cx" and "cy".
  MapRect ExtRect() const;

  Kind kind = Kind::kText;
  AttrMap attributes;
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

  bool IsHighlighted(const LayoutCell& cell) const;
  const Fitted& Fit(jGraphics& g, const MapRect& box, const CellStyle& look);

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
