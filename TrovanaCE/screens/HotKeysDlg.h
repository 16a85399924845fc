// The screen that lists the hot keys. "delete" removes the selected one; "add" asks for a key, and then for its action from
// the quick menu's catalogue. The caller saves the table. Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"

class HotKeys;

class HotKeysDlg : public TrMenuDialog {
public:
  HotKeysDlg(TrDialog* owner, HotKeys& hotKeys);

private:
  void OnEdit() override {}  // A tap only selects.
  void EnableButtons() override { EnableButton(u"delete", GetSelectedItem().item); }

  void Fill();
  void Add();
  void Delete();

  HotKeys& hotKeys_;
  SettingsList rows_;
};

// What stands on the key, in the skin's words where they differ between languages. A key that no keyboard of ours has
// shows its hexadecimal code.
std::u16string HotKeyName(uint32_t key);
