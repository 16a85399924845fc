#include "online/screens/ItemsScreen.h"

#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"
#include "skin/cells/LayoutCell.h"

ItemsScreen::ItemsScreen(TrDialog* owner, std::u16string_view screenName, std::u16string_view titleKey)
    : TrMenuDialog(owner, screenName),
      titleKey_(titleKey.empty() ? std::u16string(screenName) + u"_title" : std::u16string(titleKey)) {}

std::u16string ItemsScreen::Run() { return DoModal() == kDialogOk ? GetResultText() : std::u16string(kCloseAll); }

std::u16string ItemsScreen::TextOf(std::u16string_view key) const {
  const SettingsNode* item = items.FindByKey(key);
  return item ? item->Text() : std::u16string();
}

bool ItemsScreen::IsChecked(std::u16string_view key) const {
  const SettingsNode* item = items.FindByKey(key);
  return item && item->IsChecked();
}

int32_t ItemsScreen::SelectedId() const {
  const SettingsNode* item = GetSelectedItem().item;
  return item ? item->index : -1;
}

bool ItemsScreen::Refill() {
  const bool isFilled = FillItems();
  SetItems(items);
  return isFilled;
}

bool ItemsScreen::OnInit() {
  isConfirmed_ = false;
  return Refill() && TrMenuDialog::OnInit();
}

void ItemsScreen::OnLayoutBound() {
  TrMenuDialog::OnLayoutBound();
  if (const auto next = GetKeyboard()->Find<LayoutCell>(u"next")) next->SetVisible(offersNext);
  EnableButtons();
}

void ItemsScreen::OnNext() {
  isConfirmed_ = IsComplete();
  if (isConfirmed_) CloseWith({});
}

void ItemsScreen::PublishTexts() { GetSkinResources().SetString(titleKey_, title); }

bool HandOn(std::u16string_view action, std::u16string* next) {
  if (next && action != kGoBack) *next = action;
  return action.empty();
}

bool CheckQueued(bool isQueued) {
  TrApp& app = GetApp();
  if (isQueued) return true;
  if (app.IsReceiveUpdates() && app.IsPagingActive()) {
    app.ShowMessage(u"@say_server_connection_off");
  } else {
    const std::u16string name = Localize(app.IsReceiveUpdates() ? u"@paging_active" : u"@subset_receive_upd");
    app.ShowMessage(FillName(Localize(u"@say_switched_off", u"\"%s\" is off, so nothing was sent."), name));
  }
  return false;
}
