// The screens on which the user fills the quick menu. A choice is written to QM.dat at once. Core thread only.
#pragma once

#include <optional>

#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/TrMenuDialog.h"

// Shows the skin's catalogue of actions, and returns the one that the user picked.
std::optional<QuickMenuEntry> ChooseQuickMenuEntry(TrDialog* owner);
// Lets the user pick what the slot is to hold. False when they picked nothing.
bool EditQuickMenuSlot(int slot, TrDialog* owner);

// The list of the slots. Tapping an empty one, or the button "editQM", opens the catalogue; tapping a filled one ends the
// screen with the slot's key as its result text.
class TrQuickMenuDialog : public TrMenuDialog {
public:
  // The keys of the page's items name the slots, in their order.
  TrQuickMenuDialog(TrDialog* owner, std::u16string_view screenName, const SettingsList& page);

private:
  bool OnInit() override { return !slots_.IsEmpty() && TrMenuDialog::OnInit(); }
  void OnEdit() override;
  void OnActionButton() override { EditSelectedSlot(); }

  void EditSelectedSlot();

  SettingsList slots_;
};
