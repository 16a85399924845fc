#include "screens/HotKeysDlg.h"

#include "TrUtils/text/Format.h"
#include "controls/dialogs/QuickMenuDialog.h"
#include "controls/dialogs/TrMessageBox.h"
#include "platform/Messages.h"
#include "screens/HotKeys.h"
#include "skin/TrResources.h"

namespace {

// A question that shows the last key that was pressed. Enter answers it, unless it is the first key: then it is the one
// that the user wants.
class HotKeyPromptBox : public TrMessageBox {
public:
  explicit HotKeyPromptBox(TrDialog* owner) : TrMessageBox(owner, u"@mess_set_hotkey", MessageButtons::kYesNo) {}

  uint32_t GetKey() const { return key_; }  // It is 0 until a key has been pressed.

private:
  void OnKeyDown(int key) override {
    if (key == kKeyEscape || (key == kKeyEnter && key_ != 0)) return TrMessageBox::OnKeyDown(key);
    if (!CanBeHotKey(key)) return;
    key_ = static_cast<uint32_t>(key);
    SetText(FormatWide(u"%s [%s]", Localize(u"@mess_set_hotkey"), HotKeyName(key_)));
    Paint();
  }

  uint32_t key_ = 0;
};

}  // namespace

std::u16string HotKeyName(uint32_t key) {
  constexpr std::pair<uint32_t, std::u16string_view> kNames[] = {{platform::kKeyEnter, u"@key_enter"},
                                                                 {platform::kKeyLeft, u"@key_left"},
                                                                 {platform::kKeyUp, u"@key_up"},
                                                                 {platform::kKeyRight, u"@key_right"},
                                                                 {platform::kKeyDown, u"@key_down"},
                                                                 {platform::kKeySpace, u"@key_blank"},
                                                                 {platform::kKeyBackspace, u"Backspace"},
                                                                 {platform::kKeyTab, u"Tab"},
                                                                 {platform::kKeyAlt, u"Alt"},
                                                                 {platform::kKeyEnd, u"End"},
                                                                 {platform::kKeyHome, u"Home"},
                                                                 {platform::kKeyInsert, u"Insert"},
                                                                 {platform::kKeyDelete, u"Delete"},
                                                                 {platform::kKeyMenu, u"Menu"},
                                                                 {platform::kKeyMultiply, u"*"},
                                                                 {platform::kKeyPlus, u"+"},
                                                                 {platform::kKeyMinus, u"-"},
                                                                 {platform::kKeyDecimal, u"Num ."},
                                                                 {platform::kKeyDivide, u"/"}};
  for (const auto& [code, name] : kNames) {
    if (code == key) return Localize(name, u"Space");  // Only its name may be missing from a skin.
  }
  const auto isIn = [key](uint32_t first, uint32_t count) { return key - first < count; };
  if (isIn('A', 26) || isIn('0', 10)) return {static_cast<char16_t>(key)};
  if (isIn(platform::kKeyPad0, 10)) return FormatWide(u"Num %u", key - platform::kKeyPad0);
  if (isIn(platform::kKeyF1, 24)) return FormatWide(u"F%u", key - platform::kKeyF1 + 1);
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
