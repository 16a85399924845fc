#include "controls/keyboard/TrInputDialog.h"

#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/lists/CellFactory.h"
#include "skin/TrResources.h"
#include "skin/cells/EditBoxCell.h"

TrInputDialog::TrInputDialog(std::u16string_view screenName, TrDialog* owner, std::u16string_view title,
                             std::u16string_view initialText, bool switchKeyboard)
    : TrSkinDialog(owner, screenName), text(initialText), title_(title), switchKeyboard_(switchKeyboard) {
  list_.SetOwner(this);
  list_.SetItemFactory(std::make_shared<CellFactory>(u"SearchListElement"));
  for (const auto* action : {u"StdButtonClose", u"StdButtonBack"}) SetActionHandler(action, [this] { OnCancel(); });
  for (const auto* action : {u"StdButtonNext", u"Button_Done", u"StdButtonOk", u"StdButtonReturn"}) {
    SetActionHandler(action, [this] { OnAccept(); });
  }
  SetActionHandler(u"kbd_ChangeType", [this] { OnChangeKeyboardType(); });
  SetActionHandler(u"kbd_ChangeLang", [this] { NextKeyboardLanguage(); });
  SetActionHandler(u"kbd_hide", [this] {
    list_.HideKeyboard();
    OnAccept();
  });
}

DialogResult TrInputDialog::DoModal() {
  const std::shared_ptr<EditBoxCell> outerEditBox = CurrentEditBox();
  const KeyboardListener listener([this] { EnableAllKeys(); });
  const std::u16string outerLanguage(GetKeyboardLanguage());
  if (!keyboardLanguage.empty()) SetKeyboardLanguage(keyboardLanguage);
  std::optional<DigitsKeyboard> digits;
  if (switchKeyboard_) digits.emplace();

  const DialogResult result = TrSkinDialog::DoModal();

  digits.reset();
  if (!keyboardLanguage.empty()) SetKeyboardLanguage(outerLanguage);
  // The layout is cached for the next screen, so the text is cleared from it.
  list_.SetQueryText({});
  list_.SetKeyboard(nullptr);
  CurrentEditBox() = outerEditBox;
  return result;
}

void TrInputDialog::PublishTexts() { GetSkinResources().SetString(u"EditKbd_title", title_); }

void TrInputDialog::OnLayoutBound() {
  const std::u16string typed = list_.GetEditBox() ? list_.GetQueryText() : text;
  const bool isSuggested = list_.GetEditBox() ? list_.GetEditBox()->IsSuggested() : replaces;
  list_.SetQueryText({});
  list_.SetKeyboard(GetKeyboard());
  list_.Attach(GetClientRect(), 0);
  if (EditBoxCell* line = list_.GetEditBox()) line->SetMasked(masked);
  list_.SetQueryText(typed);
  if (EditBoxCell* line = list_.GetEditBox()) line->SetSuggested(isSuggested);
  list_.SetEditHint(ListControl::kNone, 0);
  EnableAllKeys();
  SetDialogClientArea(GetRect());
}

void TrInputDialog::EnableAllKeys() {
  list_.UpdateKeyboardKeys(u"*", 0);
  list_.SetResultCount(ListControl::kNone, ListControl::kNone, false);
}

void TrInputDialog::OnEnter() {
  const auto keyboard = GetKeyboard();
  if (keyboard && keyboard->TapFocusedKey()) return;
  if (keyboard && keyboard->FindFocusedCell()) return TrSkinDialog::OnEnter();
  OnAccept();
}

void TrInputDialog::OnAccept() {
  // A layout without an edit line can't have changed the text.
  const std::u16string typed = list_.GetEditBox() ? list_.GetQueryText() : text;
  accepted = typed != text;
  text = typed;
  EndOk();
}

void TrInputDialog::OnCancel() {
  accepted = false;
  EndCancel();
}

void TrInputDialog::OnChangeKeyboardType() { SetKeyboardTypeForAll(GetNextKeyboardType()); }
