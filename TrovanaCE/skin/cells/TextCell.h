// The cell that shows something: a background, an image, a text or an indicator. Its tag is "ImageLabel".
//
// With the attribute "invoke" it is a button, which sends its press and its click up the tree; with toggle="1" it stays
// switched on until the next press. Core thread only.
#pragma once

#include "skin/cells/CellContent.h"
#include "skin/cells/LayoutCell.h"

class TextCell : public LayoutCell {
public:
  using LayoutCell::LayoutCell;

  // The text may be a key. Like the other setters, it shows at the next paint.
  void SetText(std::u16string_view text) { SetAttribute(u"text", text); }
  // For what the user typed or a map holds: the text shows as it is, even when it begins with '@'.
  void SetLiteralText(std::u16string_view text);
  void SetAttribute(std::u16string_view name, std::u16string_view value);
  void SetImage(std::shared_ptr<jBitmap> image);
  // The localised text, as of the last refresh.
  const std::u16string& GetText() const { return content_.text; }
  CellContent& GetContent() { return content_; }

  // Empty when the cell has none.
  std::u16string GetAction() const { return std::u16string(content_.GetInvoke()); }
  // Makes the cell a tap target although it has no "invoke".
  void SetHasAction(bool on) { hasAction_ = on; }
  bool IsToggled() const { return toggled_; }
  void SetToggled(bool on);  // Only a toggle cell heeds it.

  bool LoadFromXml(XmlDoc& doc) override;
  TextCell* AsTextCell() override { return this; }
  void Refresh() override;
  void Draw(const MapRect& clip, jGraphics& g) override;
  // A button that has none at present leaves the tap to what lies under it, such as the map.
  bool HasAction() const override { return hasAction_ && !content_.SkipsInvoke(); }
  bool OnPointerDown(ScreenPoint point) override;
  bool OnPointerUp(ScreenPoint point) override;
  bool OnRelease(CellEvent event) override;

protected:
  bool Touches(const MapRect& clip) const;

  CellContent content_;

private:
  bool toggle_ = false;
  bool toggled_ = false;
  bool hasAction_ = false;
};

using TextCellPtr = std::shared_ptr<TextCell>;
