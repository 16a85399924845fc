#include "TrFind/Search/lists/SearchListDlg.h"

#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/lists/CellFactory.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"

namespace {

constexpr std::pair<std::u16string_view, ListExit> kExitActions[] = {
    {u"StdButtonClose", ListExit::kClose},   {u"Button2", ListExit::kClose},
    {u"StdButtonBack", ListExit::kBack},     {u"Back", ListExit::kBack},
    {u"Button1", ListExit::kBack},           {u"menu_back", ListExit::kBack},
    {u"StdButtonNext", ListExit::kNext},     {u"Button_Done", ListExit::kNext},
    {u"StdButtonOk", ListExit::kOk},         {u"StdButtonReturn", ListExit::kOk},
    {u"StdButtonAction", ListExit::kAction},
};

}  // namespace

SearchListDlg::SearchListDlg(TrDialog* owner, std::u16string_view screenName) : TrSkinDialog(owner, screenName) {
  list_.SetOwner(this);
  list_.SetKeyboardControls(u"KBD_Control_shown", u"KBD_Control_hidden");
  SetItemTemplate(u"SearchListElement");
  for (const auto& [action, exit] : kExitActions) SetActionHandler(action, [this, exit = exit] { Exit(exit); });
  SetActionHandler(u"kbd_hide", [this] { list_.ShowList(); });
  SetActionHandler(u"kbd_show", [this] { list_.ShowKeyboard(); });
  SetActionHandler(u"kbd_ChangeType", [] { SetKeyboardTypeForAll(GetNextKeyboardType()); });
  SetActionHandler(u"kbd_ChangeLang", [this] {
    NextKeyboardLanguage();
    list_.ShowQueryState();
  });
}

ListExit SearchListDlg::Run() {
  chosenRow_.reset();
  exit_ = Fill();
  if (exit_ != ListExit::kNone) return exit_;
  const std::shared_ptr<EditBoxCell> outerEditBox = CurrentEditBox();
  const KeyboardListener listener([this] { list_.ShowQueryState(); });
  DoModal();
  // The layout is cached for the next screen, so its text is cleared and its keys are enabled again.
  list_.Reset(SearchResultList::Rows::kTable);
  list_.SetQueryText({});
  list_.UpdateKeyboardKeys(u"*", 0);
  list_.SetKeyboard(nullptr);
  CurrentEditBox() = outerEditBox;
  return exit_;
}

void SearchListDlg::Exit(ListExit exit) {
  exit_ = exit;
  if (const SEngineItem* row = IsAccepted(exit) ? list_.GetSelectedRecord() : nullptr) {
    chosenRow_ = *row;
    BuildResult();
  }
  EndOk();
}

ListExit SearchListDlg::ReportNoLayer() {
  GetApp().ShowMessage(u"@ERR_incorrect_chart4search");
  return ListExit::kNoLayer;
}

void SearchListDlg::SetListTitle(std::u16string_view title) {
  title_ = title;
  if (IsVisible()) PublishTexts();
}

void SearchListDlg::SetItemTemplate(std::u16string_view name) {
  list_.SetItemFactory(std::make_shared<CellFactory>(name));
}

void SearchListDlg::PublishTexts() {
  GetSkinResources().SetString(u"SearchList_title", title_);
  list_.ShowQueryState();
}

// The position

SearchListDlg::Position SearchListDlg::GetPosition() const {
  const Keyboard* keyboard = list_.GetKeyboard();
  if (!keyboard) return position_;
  return {list_.GetQueryText(), list_.GetSelectedIndex(), keyboard->IsKeyboardHidden()};
}

void SearchListDlg::RestorePosition(const Position& position) {
  list_.SetQueryText(position.text);
  list_.Query(position.text);  // An edit line that has this text already runs no query.
  if (position.keyboardHidden) {
    list_.ShowList();
  } else {
    list_.ShowKeyboard();
  }
  list_.ShowQueryState();
  if (list_.GetList() && position.row != ListControl::kNone) list_.GetList()->SelectIndex(position.row);
}

void SearchListDlg::OnLayoutBound() {
  const Position position = GetPosition();
  list_.SetKeyboard(GetKeyboard());
  list_.Attach(GetClientRect(), ListControl::kKeyboardHidden);
  RestorePosition(position);
}

// Input

void SearchListDlg::OnKeyDown(int key) {
  if (!IsArrowKey(key)) return TrSkinDialog::OnKeyDown(key);
  // Up and down move in the list, left and right lead to the keys.
  const auto keyboard = GetKeyboard();
  const bool isSideways = key == kKeyLeft || key == kKeyRight;
  if (isSideways && keyboard && keyboard->IsKeyboardHidden() && keyboard->Find(u"KeyboardRoot")) list_.ShowKeyboard();
  if (!keyboard || !keyboard->MoveAmongKeys(key)) list_.OnArrowKey(key);
  Paint();
}

void SearchListDlg::OnEnter() {
  const auto keyboard = GetKeyboard();
  if (!keyboard || !keyboard->TapFocusedKey()) Exit(ListExit::kOk);
}

void SearchListDlg::OnTimer(uint32_t id) {
  if (list_.OnTick()) Paint();
  TrSkinDialog::OnTimer(id);
}
