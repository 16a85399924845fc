// The screen on which the user types one text.
//
//   TrInputDialog dialog(u"EditKbd_Dlg", owner, u"@Name", name);
//   dialog.DoModal();
//   if (dialog.accepted) name = dialog.text;
//
// DoModal returns kDialogOk when the user confirmed, whether the text has changed or not. Core thread only.
#pragma once

#include <optional>
#include <string>

#include "controls/dialogs/TrSkinDialog.h"
#include "controls/lists/ListControl.h"

class TrInputDialog : public TrSkinDialog {
public:
  // The title is a text or a key. With switchKeyboard the keyboard of digits shows while the screen is open.
  TrInputDialog(std::u16string_view screenName, TrDialog* owner, std::u16string_view title,
                std::u16string_view initialText = {}, bool switchKeyboard = false);

  DialogResult DoModal() override;

  // ---- Set before DoModal
  std::u16string keyboardLanguage;  // A login wants "en", for example. Empty keeps the current language.
  bool masked = false;              // The line shows a star for each character.
  bool replaces = false;            // The first character takes the place of the initial text.

  // ---- Read after DoModal
  std::u16string text;    // It stays the initial text unless another was accepted.
  bool accepted = false;  // The user confirmed a text that differs from the initial one.

protected:
  void PublishTexts() override;
  void OnLayoutBound() override;
  void OnEnter() override;

  virtual void OnAccept();
  virtual void OnCancel();
  virtual void OnChangeKeyboardType();

private:
  void EnableAllKeys();

  ListControl list_;
  std::u16string title_;
  bool switchKeyboard_;
};
