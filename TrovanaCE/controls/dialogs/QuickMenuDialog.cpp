#include "controls/dialogs/QuickMenuDialog.h"

#include "TrUtils/logs/ErrorLog.h"
#include "skin/TrResources.h"

namespace {

constexpr std::u16string_view kRowLayout = u"Action_QM";

// The row shows the slot's present text and image.
void ShowSlot(SettingsNode& row, const std::u16string& key) {
  const std::u16string text = Localize(u"@" + key + u"_txt", u""), image = Localize(u"@" + key + u"_img", u"");
  const bool isSet = !text.empty() && !image.empty();
  row.key = isSet ? text : kEmptySlotText;
  row.value = std::u16string(isSet ? image : kEmptySlotImage);
}

}  // namespace

std::optional<QuickMenuEntry> ChooseQuickMenuEntry(TrDialog* owner) {
  // The catalogue is copied, because the skin may be reloaded while the user chooses.
  const std::vector<QuickMenuEntry> catalog = GetQuickMenuCatalog();
  if (catalog.empty()) return {};
  SettingsList rows;
  for (const QuickMenuEntry& entry : catalog) {
    rows.AddAction(entry.tip, Localize(entry.image), true, kRowLayout, entry.info);
  }
  TrMenuDialog chooser(owner, u"QMEditDlg");
  chooser.SetItems(rows);
  chooser.DoModal();
  const int chosen = chooser.GetSelectedIndex();
  if (chooser.WasLeft() || chosen < 0 || static_cast<size_t>(chosen) >= catalog.size()) return {};
  return catalog[chosen];
}

bool EditQuickMenuSlot(int slot, TrDialog* owner) {
  const std::optional<QuickMenuEntry> entry = slot >= 1 ? ChooseQuickMenuEntry(owner) : std::nullopt;
  if (!entry) return false;
  SetQuickMenuSlot(slot, entry->tip, entry->image);
  GetQuickMenuActions()[QuickMenuKey(slot)] = entry->name;
  if (!SaveQuickMenu()) LogText("QM.dat could not be written");
  return true;
}

TrQuickMenuDialog::TrQuickMenuDialog(TrDialog* owner, std::u16string_view screenName, const SettingsList& page)
    : TrMenuDialog(owner, screenName) {
  for (const SettingsNode& item : page) {
    ShowSlot(slots_.AddAction({}, {}, true, item.layout.empty() ? kRowLayout : item.layout), item.key);
  }
  SetItems(slots_);
  SetActionHandler(u"editQM", [this] { EditSelectedSlot(); });
}

void TrQuickMenuDialog::OnEdit() {
  const SettingsNode* row = GetSelectedItem().item;
  if (row && row->Text() != kEmptySlotImage) return CloseWith(QuickMenuKey(GetSelectedIndex() + 1));
  EditSelectedSlot();
}

void TrQuickMenuDialog::EditSelectedSlot() {
  SettingsNode* row = GetSelectedItem().item;
  const int slot = GetSelectedIndex() + 1;
  if (!row || !EditQuickMenuSlot(slot, this)) return;
  ShowSlot(*row, QuickMenuKey(slot));
  row->changed = true;
  SetChanged();
  RefreshRows();
}
