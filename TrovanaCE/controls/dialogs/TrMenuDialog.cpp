#include "controls/dialogs/TrMenuDialog.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "TrUtils/text/Cp1251.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/TrInputDialog.h"
#include "controls/lists/ListItem.h"
#include "controls/lists/ScrollListElement.h"
#include "controls/settings/SettingsItemControl.h"
#include "controls/settings/SettingsListSource.h"
#include "controls/settings/SettingsRowFactory.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"

using enum SettingsKind;

namespace {

// The texts that travel as logins.
constexpr std::u16string_view kLoginKeys[] = {u"subset_login", u"user_login", u"login"};

bool IsGroup(SettingsKind kind) {
  return kind == kCheckList || kind == kRadioGroup || kind == kImageList || kind == kAdvCheckList;
}
bool IsNumber(SettingsKind kind) { return kind == kInteger || kind == kDouble; }
bool IsTyped(SettingsKind kind) { return IsNumber(kind) || kind == kString || kind == kText; }

std::u16string KeyOf(const SettingsNode& item) { return item.key.starts_with(u'@') ? item.key : u"@" + item.key; }

std::u16string ValueAsText(const SettingsNode& item) {
  if (item.kind == kInteger) return FormatWide(u"%d", item.Int());
  return item.kind == kDouble ? FormatWide(u"%.2lf", item.Double()) : item.Text();
}

// A text that is not a number leaves the value unchanged. A comma is read as a decimal point, as many countries write
// it.
void SetValueFromText(SettingsNode& item, std::u16string text) {
  if (int32_t whole = 0; item.kind == kInteger) {
    if (ScanEngineW(text, u"%d", &whole) == 1) item.value = whole;
  } else if (double number = 0; item.kind == kDouble) {
    std::ranges::replace(text, u',', u'.');
    if (ScanEngineW(text, u"%lf", &number) == 1 && std::isfinite(number)) item.value = number;
  } else {
    item.value = text;
  }
}

}  // namespace

TrMenuDialog::TrMenuDialog(TrDialog* owner, std::u16string_view screenName) : TrSkinDialog(owner, screenName) {
  SetActionHandler(u"edit", [this] { OnEdit(); });
  SetActionHandler(u"StdButtonBack", [this] { OnBack(); });
  SetActionHandler(u"StdButtonClose", [this] { CloseOk(); });
  SetActionHandler(u"StdButtonNext", [this] { OnNext(); });
  SetActionHandler(u"StdButtonAction", [this] { OnActionButton(); });
  SetActionHandler(u"setcheck", [] {});
}

TrMenuDialog::~TrMenuDialog() { ReleaseList(); }

// The list

void TrMenuDialog::SetItems(SettingsList& items) {
  items_ = &items;
  if (list_) return list_->SetSource(std::make_shared<SettingsListSource>(items));
  if (GetKeyboard()) BindList();
}

bool TrMenuDialog::OnInit() {
  SetResultText({});
  if (!TrSkinDialog::OnInit() || !list_) return false;
  SetDialogClientArea(GetRect());
  const int count = static_cast<int>(items_->Count());
  const int group = openGroup_ >= 0 && openGroup_ < count ? openGroup_ : count == 1 ? 0 : -1;
  if (group >= 0 && IsGroup(items_->At(0).kind) && !list_->IsPinned()) list_->ScrollToIndex(group);
  return true;
}

// The list of a new layout takes over the old list's open group and selection.
void TrMenuDialog::BindList() {
  const auto list = items_ ? GetKeyboard()->Find<ScrollListElement>(u"list") : nullptr;
  if (list == list_) return;
  const SettingsNode* openGroup = list_ && list_->IsPinned() ? GetSelectedItem().item : nullptr;
  const int selected = GetSelectedIndex(), first = list_ ? list_->GetFirstVisibleIndex() : 0;
  ReleaseList();
  list_ = list;
  if (!list_) return;
  list_->SetItemFactory(std::make_shared<SettingsRowFactory>());
  list_->SetSource(std::make_shared<SettingsListSource>(*items_));
  const auto group = std::ranges::find_if(*items_, [&](const SettingsNode& item) { return &item == openGroup; });
  if (group != items_->end()) list_->ScrollToIndex(static_cast<int>(group - items_->begin()));
  if (selected >= 0 || first > 0) list_->SelectIndex(selected >= 0 ? selected : first);
  if (selected < 0) list_->ClearSelection();
}

// The layout outlives the screen, and its rows must not keep pointing at the items.
void TrMenuDialog::ReleaseList() {
  if (const auto list = std::exchange(list_, nullptr)) list->SetSource(nullptr);
}

void TrMenuDialog::EnableButton(std::u16string_view action, bool enabled) {
  if (GetKeyboard()) GetKeyboard()->SetItemEnabled(action, enabled);
}

void TrMenuDialog::OnPaint() {
  EnableButtons();
  TrSkinDialog::OnPaint();
}

void TrMenuDialog::RefreshRows() {
  if (list_) list_->RefillCells();
}

void TrMenuDialog::PublishTexts() {
  if (!title_.empty()) GetSkinResources().SetString(GetScreenName() + u"_title", title_);
}

TrMenuDialog::Selection TrMenuDialog::GetSelectedItem() const {
  const LayoutCell* row = list_ ? list_->GetSelected().get() : nullptr;
  const auto* control = row ? dynamic_cast<const SettingsItemControl*>(row->GetHandler().get()) : nullptr;
  return control ? Selection{&control->GetNode(), control->GetIndex()} : Selection{};
}

int TrMenuDialog::GetSelectedIndex() const { return list_ ? list_->GetSelectedIndex() : -1; }

bool TrMenuDialog::IsChanged() const {
  return changed_ || (items_ && std::ranges::any_of(*items_, &SettingsNode::changed));
}

// Ending

bool TrMenuDialog::WasLeft() const {
  return GetResult() != kDialogOk || GetResultText() == u"menu_back" || GetResultText() == u"closedlg";
}

void TrMenuDialog::CloseOk() {
  if (list_) list_->StopFling();
  EndDialog(kDialogOk);
}

void TrMenuDialog::CloseWith(std::u16string_view resultText) {
  SetResultText(resultText);
  CloseOk();
}

// A screen that opened with its only group has no level above that group.
void TrMenuDialog::OnBack() {
  if (list_ && items_->Count() > 1 && list_->CloseSubLevel()) return;
  SetResultText(u"menu_back");
  TrMenuDialog::CloseOk();  // Overrides of CloseOk accept the input, which going back must not do.
}

void TrMenuDialog::DefaultAction() {
  if (!GetAction().starts_with(u"set_changed_")) CloseWith(GetAction());
}

void TrMenuDialog::OnItemAction(ListItem& item) {
  SetResultText(item.name);
  EndDialog(kDialogOk);
}

// Keys

void TrMenuDialog::OnKeyDown(int key) {
  if (list_ && (key == kKeyUp || key == kKeyDown)) {
    if (!std::exchange(listHasFocus_, true)) GetKeyboard()->ClearCellStates();
    key == kKeyUp ? list_->SelectPrevious() : list_->SelectNext();
    return Paint();
  }
  if (IsArrowKey(key)) listHasFocus_ = false;
  TrSkinDialog::OnKeyDown(key);
}

// Up and down are the list's, so left and right reach the buttons below it, too.
bool TrMenuDialog::OnArrowKey(int key) {
  if (!list_) return TrSkinDialog::OnArrowKey(key);
  if (list_->GetSelected() || GetKeyboard()->FindFocusedCell()) {
    GetKeyboard()->StepFocus(key == kKeyRight);
  } else {
    ChooseFirst();
  }
  return true;
}

// The first key of a visit shows what the screen is for.
void TrMenuDialog::ChooseFirst() {
  listHasFocus_ = !GetKeyboard()->FocusMain();
  if (!listHasFocus_) return;
  list_->SelectNext();
  if (!list_->GetSelected()) GetKeyboard()->FocusFirst();
}

// Enter does to the selected row what a tap does: it toggles, opens, or sends "edit".
void TrMenuDialog::OnEnter() {
  const CellPtr row = list_ && listHasFocus_ ? list_->GetSelected() : nullptr;
  if (list_ && !row && !GetKeyboard()->FindFocusedCell()) return ChooseFirst();
  if (!row || !row->GetHandler()) return TrSkinDialog::OnEnter();
  const std::shared_ptr<ListItemBase> item = row->GetHandler();
  item->OnReturn(*row);
}

// Editing

void TrMenuDialog::OnEdit() {
  SettingsNode* item = GetSelectedItem().item;
  if (!item) return;
  if (IsTyped(item->kind)) {
    EditSetting(*item);
  } else if (item->kind == kAction) {
    SetResultText(item->Text());
    EndDialog(kDialogOk);
  }
}

void TrMenuDialog::EditSetting(SettingsNode& item) {
  if (!IsTyped(item.kind)) return;
  TrInputDialog input(u"EditKbd_Dlg", this, titleFromText_ ? item.key : KeyOf(item), ValueAsText(item),
                      IsNumber(item.kind));
  input.masked = item.key == kPasswordKey;
  input.replaces = IsNumber(item.kind);
  if (input.masked || item.key == u"subset_login") input.keyboardLanguage = u"en";
  const bool isLogin = std::ranges::count(kLoginKeys, item.key) > 0;
  const std::u16string before = input.text;
  bool isConfirmed = input.DoModal() == kDialogOk;
  while (isConfirmed && isLogin && !IsCp1251(input.text)) {
    GetApp().ShowMessage(
        Localize(u"@say_login_letters", u"A login can't have these letters. Use Latin or Russian ones."));
    isConfirmed = input.DoModal() == kDialogOk;
  }
  if (!isConfirmed || input.text == before) return;
  SetValueFromText(item, input.text);
  item.changed = changed_ = true;
  RefreshRows();
  OnAction(u"set_changed_" + item.key);  // as the rows send it that change at a tap
}
