#include "screens/HotKeysDlg.h"

#include "TrUtils/text/Format.h"
#include "controls/dialogs/QuickMenuDialog.h"
#include "controls/dialogs/TrMessageBox.h"
#include "screens/HotKeys.h"
#include "skin/TrResources.h"

namespace {

// A question that shows the last key that was pressed.
class HotKeyPromptBox : public TrMessageBox {
public:
  explicit HotKeyPromptBox(TrDialog* owner) : TrMessageBox(owner, u"@mess_set_hotkey", MessageButtons::kYesNo) {}

  uint32_t GetKey() const { return key_; }  // It is 0 until a key has been pressed.

private:
  void OnKeyDown(int key) override {
    key_ = static_cast<uint32_t>(key);
    SetText(FormatWide(u"%s [%s]", Localize(u"@mess_set_hotkey"), HotKeyName(key_)));
    Paint();
    TrMessageBox::OnKeyDown(key);
  }

  uint32_t key_ = 0;
};

}  // namespace

std::u16string HotKeyName(uint32_t key) {
  constexpr std::pair<uint32_t, std::u16string_view> kNames[] = {{kKeyEnter, u"@key_enter"},
                                                                 {kKeyLeft, u"@key_left"},
                                                                 {kKeyUp, u"@key_up"},
                                                                 {kKeyRight, u"@key_right"},
                                                                 {kKeyDown, u"@key_down"}};
  for (const auto& [code, name] : kNames) {
    if (code == key) return Localize(name);
  }
  return FormatWide(u"%X", key);
}

HotKeysDlg::HotKeysDlg(TrDialog* owner, HotKeys& hotKeys) : TrMenuDialog(owner, u"hotkeys"), hotKeys_(hotKeys) {
  SetActionHandler(u"add", [this] { Add(); });
  SetActionHandler(u"delete", [this] { Delete(); });
  Fill();
}

void HotKeysDlg::Fill() {
  rows_.Clear();
  for (const auto& [key, hotKey] : hotKeys_.Keys()) {
    rows_.AddAction(FormatWide(u"[%s]", HotKeyName(key)), Localize(hotKey.second), false, u"Action_info_list",
                    hotKey.first);
  }
  SetItems(rows_);
}

void HotKeysDlg::Add() {
  HotKeyPromptBox prompt(this);
  if (prompt.DoModal() != kDialogOk || prompt.GetAnswer() != MessageAnswer::kYes || prompt.GetKey() == 0) return;
  const std::optional<QuickMenuEntry> entry = ChooseQuickMenuEntry(this);
  if (!entry) return;
  // The file's reader skips texts that are too short, and would then take the command for one of them.
  const auto orName = [&entry](const std::u16string& text) { return text.size() < 2 ? entry->name : text; };
  hotKeys_.Keys()[prompt.GetKey()] = {
      .first = orName(entry->tip), .second = orName(entry->image), .command = entry->name};
  SetChanged();
  Fill();
}

void HotKeysDlg::Delete() {
  const int row = GetSelectedIndex();
  if (row < 0 || static_cast<size_t>(row) >= hotKeys_.Keys().size()) return;
  hotKeys_.Keys().erase(std::next(hotKeys_.Keys().begin(), row));
  SetChanged();
  Fill();
}
