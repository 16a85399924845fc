#include "skin/cells/EditBoxCell.h"

#include <utility>

#include "TrUtils/text/WideString.h"

namespace {

// The colours of an edit box without a style class.
constexpr uint32_t kCompletionColor = 0xC0C0C0;
constexpr uint32_t kAcceptedColor = 0xFFB12F;

}  // namespace

void EditBoxCell::SetEditText(std::u16string_view text) {
  editText_ = text;
  caret_ = editText_.size();
  suggested_ = false;
  TextChanged();
}

void EditBoxCell::SetSuggested(bool suggested) {
  suggested_ = suggested;
  Invalidate();
}

void EditBoxCell::SetMasked(bool masked) {
  masked_ = masked;
  ShowText();
}

void EditBoxCell::OnChar(char16_t code, bool replace) {
  if (code == kEnterChar) return;
  if (std::exchange(suggested_, false) && code != kBackspaceChar) {
    editText_.clear();
    caret_ = 0;
  }
  if (code == kBackspaceChar) {
    if (caret_ > 0) editText_.erase(--caret_, 1);
  } else if (replace) {
    if (caret_ > 0) editText_[caret_ - 1] = code;
  } else {
    editText_.insert(caret_++, 1, code);
  }
  TextChanged();
}

void EditBoxCell::TextChanged() {
  const CellPtr self = shared_from_this();
  ShowText();
  // The listener may replace itself while it runs.
  if (const Listener listener = listener_) listener(*this);
}

void EditBoxCell::ShowText() {
  SetLiteralText(masked_ ? std::u16string(editText_.size(), u'*') : editText_);
  Invalidate();
}

void EditBoxCell::Draw(const MapRect& clip, jGraphics& g) {
  if (!Touches(clip) || !(DrawSuggestion(g) || DrawEnd(g) || DrawCompletion(g))) TextCell::Draw(clip, g);
}

bool EditBoxCell::DrawSuggestion(jGraphics& g) {
  const CellStyle* style = suggested_ ? content_.StyleFor(*this) : nullptr;
  if (!style) return false;
  SelectSkinFont(g, *style);
  content_.Draw(*this, g, false);
  DrawTextAligned(g, TextBoxOf(*this), GetText(), style->alignFlags, style->selColor, style->haloColor, style->font);
  return true;
}

// Draws the end of a text that is longer than its line, since the user types there. Returns false and draws nothing
// when the whole text fits.
bool EditBoxCell::DrawEnd(jGraphics& g) {
  const CellStyle* style = content_.StyleFor(*this);
  if (!style || style->textFit != TextFit::kOneLine) return false;
  SelectSkinFont(g, *style);
  const MapRect box = TextBoxOf(*this);
  const std::u16string_view text = GetText();
  const auto fits = [&](size_t from) { return MeasureText(g, text.substr(from)).width <= box.right - box.left; };
  if (fits(0)) return false;
  size_t first = text.size();
  while (first > 0 && fits(first - 1)) --first;
  content_.Draw(*this, g, false);
  DrawTextAligned(g, box, text.substr(first), style->alignFlags, style->textColor, style->haloColor, style->font);
  return true;
}

// The completion is cut off at the end of the line. Returns false and draws nothing when the typed text lies outside
// the part that fits.
bool EditBoxCell::DrawCompletion(jGraphics& g) {
  std::u16string_view whole = completion_.text;
  if (masked_ || editText_.empty() || completion_.start < 0 || completion_.prefix < 0) return false;
  size_t position = static_cast<size_t>(completion_.start);
  if (position + editText_.size() > whole.size()) return false;

  const auto accepted = static_cast<size_t>(completion_.prefix);
  const bool typingOn = accepted < editText_.size();
  const std::u16string_view typed = std::u16string_view(editText_).substr(typingOn ? accepted : 0);
  position = typingOn ? position + accepted : 0;
  if (!SameWord(typed, whole.substr(position, typed.size()))) return false;

  const CellStyle* style = GetStyleClass();
  CellStyle look = style ? *style : LookOfAttributes(content_.attributes);
  if (!style) {
    look.alignFlags = kAlignMiddle;
    look.selColor = kCompletionColor;
    look.borderColor = kAcceptedColor;
  }
  SelectSkinFont(g, look);
  MapRect box = TextBoxOf(*this);
  while (!whole.empty() && MeasureText(g, whole).width > box.right - box.left) whole.remove_suffix(1);
  if (position + typed.size() > whole.size()) return false;

  content_.Draw(*this, g, false);
  const auto draw = [&](std::u16string_view text, uint32_t color) {
    DrawTextAligned(g, box, text, look.alignFlags, color, look.haloColor, look.font);
  };
  draw(whole, look.selColor);
  draw(whole.substr(0, accepted), typingOn ? look.textColor : look.borderColor);
  box.left += MeasureText(g, whole.substr(0, position)).width;
  // The letters are the completion's own: typed in another case, they would not cover those below them.
  draw(whole.substr(position, typed.size()), look.textColor);
  return true;
}
