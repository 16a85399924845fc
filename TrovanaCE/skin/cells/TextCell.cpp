#include "skin/cells/TextCell.h"

#include "core/TrApp.h"

void TextCell::SetAttribute(std::u16string_view name, std::u16string_view value) {
  content_.SetAttribute(name, value);
  refreshed_ = false;
}

void TextCell::SetLiteralText(std::u16string_view text) {
  SetText(text);
  content_.literal = true;
}

void TextCell::SetImage(std::shared_ptr<jBitmap> image) {
  content_.image = std::move(image);
  refreshed_ = false;
}

void TextCell::SetToggled(bool on) {
  if (!toggle_) return;
  toggled_ = on;
  SetSelected(on);
}

bool TextCell::LoadFromXml(XmlDoc& doc) {
  if (!LayoutCell::LoadFromXml(doc)) return false;
  toggle_ = doc.GetAttrInt(u"toggle") == 1;
  content_.Load(doc.Attributes());
  hasAction_ = content_.HasInvoke();
  return true;
}

void TextCell::Refresh() {
  LayoutCell::Refresh();
  content_.ReloadText();  // It comes second, since the handler may set this cell's own text.
}

bool TextCell::Touches(const MapRect& clip) const {
  const MapRect& rect = GetContentRect();
  return rect.left < clip.right && rect.right > clip.left && rect.top < clip.bottom && rect.bottom > clip.top;
}

void TextCell::Draw(const MapRect& clip, jGraphics& g) {
  // An indicator has a rectangle of its own.
  const bool external =
      content_.kind == CellContent::Kind::kIndicator || content_.kind == CellContent::Kind::kIndicatorRect;
  if (external || Touches(clip)) content_.Draw(*this, g);
}

bool TextCell::OnPointerDown(ScreenPoint) {
  const CellPtr self = shared_from_this();
  if (toggle_) {
    toggled_ = !toggled_;
    SetSelected(true);
    if (!toggled_) return true;
  }
  if (!HasAction()) return false;
  Invalidate();
  if (!BubbleAction(CellEvent::kPress, *this)) return false;
  if (!content_.GetInvoke().empty()) GetApp().PlayTick();
  return true;
}

bool TextCell::OnPointerUp(ScreenPoint) {
  if (toggle_ && toggled_) return true;
  if (toggle_) SetSelected(false);
  return TextCell::OnRelease(CellEvent::kClick);
}

bool TextCell::OnRelease(CellEvent event) { return HasAction() && BubbleAction(event, *this); }
