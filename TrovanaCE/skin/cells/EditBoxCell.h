// The line that is typed into, tag "EditBox". It can show the rest of a name that the typed text begins.
// Core thread only.
#pragma once

#include <functional>

#include "skin/cells/TextCell.h"

constexpr char16_t kBackspaceChar = 8;
constexpr char16_t kEnterChar = 13;

class EditBoxCell : public TextCell {
public:
  struct Completion {
    std::u16string text;  // This is the whole name that is offered, or empty.
    int32_t start = 0;    // The typed text begins at this position in it.
    int32_t prefix = 0;   // So many of its first characters show as accepted.
  };
  using Listener = std::function<void(EditBoxCell&)>;

  using TextCell::TextCell;

  const std::u16string& GetEditText() const { return editText_; }
  // Puts the caret at the end and tells the listener.
  void SetEditText(std::u16string_view text);
  // The text shows as a suggestion: it counts as it stands, and the first character that is typed takes its place.
  bool IsSuggested() const { return suggested_; }
  void SetSuggested(bool suggested);
  const Completion& GetCompletion() const { return completion_; }
  void SetCompletion(Completion completion) { completion_ = std::move(completion); }
  // The listener is called after every change. It may be empty.
  void SetListener(Listener listener) { listener_ = std::move(listener); }
  // A masked line shows a star for each character, and no completion.
  bool IsMasked() const { return masked_; }
  void SetMasked(bool masked);

  void OnChar(char16_t code, bool replace) override;
  void Draw(const MapRect& clip, jGraphics& g) override;

private:
  void TextChanged();
  void ShowText();
  bool DrawSuggestion(jGraphics& g);
  bool DrawEnd(jGraphics& g);
  bool DrawCompletion(jGraphics& g);

  std::u16string editText_;
  size_t caret_ = 0;
  Completion completion_;
  Listener listener_;
  bool masked_ = false;
  bool suggested_ = false;
};
