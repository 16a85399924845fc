#include "controls/dialogs/TrSkinScreenBase.h"

#include <utility>

#include "TrUtils/text/WideString.h"
#include "controls/lists/ListItem.h"
#include "skin/TrResources.h"

void PushMenuHistory(MenuHistory& history, std::u16string_view name) {
  if (history.empty() || !SameWord(history.back(), name)) history.emplace_back(name);
}

std::u16string PopMenuHistory(MenuHistory& history, std::u16string_view current) {
  while (!history.empty()) {
    const std::u16string name = std::move(history.back());
    history.pop_back();
    if (!SameWord(name, current)) return name.substr(0, name.find(u"_byopt"));
  }
  return {};
}

// It passes on copies, because an action may replace the cell or the text that it came from.
class TrSkinScreenBase::Listener : public ItemActionHandler {
public:
  explicit Listener(TrSkinScreenBase& screen) : screen_(screen) {}

  void OnControlNotify(ListItem* item) override {
    if (item) screen_.OnControlItem(std::u16string(item->name));
  }
  bool OnItemClick(std::u16string_view action) override { return screen_.OnAction(std::u16string(action)); }
  bool OnItemNotify(std::u16string_view action) override { return screen_.OnActionPressed(std::u16string(action)); }

private:
  TrSkinScreenBase& screen_;
};

TrSkinScreenBase::TrSkinScreenBase(TrDialog* owner, std::u16string_view screenName)
    : TrKeyboardHost(owner), listener_(std::make_unique<Listener>(*this)), screenName_(screenName) {
  SetItemHandler(listener_.get());
}

TrSkinScreenBase::~TrSkinScreenBase() = default;

bool TrSkinScreenBase::OnAction(std::u16string_view name) {
  if (action_.empty()) return false;
  if (SameWord(action_, u"NextPage")) {
    NextPage();
    return true;
  }
  if (SameWord(action_, u"PrevPage")) {
    PrevPage();
    return true;
  }
  if (!SameWord(action_, u"closedlg")) return TrKeyboardHost::OnAction(name);
  action_.clear();
  CloseScreen();
  return false;
}

void TrSkinScreenBase::OnControlItem(std::u16string_view name) {
  if (name == u"SettingsNextPage") return NextPage();
  if (name == u"SettingsPrevPage") return PrevPage();
  OnAction(Localize(name));
}

void TrSkinScreenBase::TurnPage(std::u16string_view key) {
  const std::u16string page = Localize(key, u"");
  if (!page.empty()) SwitchMenu(page);
}

void TrSkinScreenBase::OnKeyDown(int key) {
  if (key == kKeyLeft || key == kKeyUp) PrevPage();
  if (key == kKeyRight || key == kKeyDown) NextPage();
  TrKeyboardHost::OnKeyDown(key);
}

void TrSkinScreenBase::OnMouseDown(ScreenPoint point) {
  pressed_ = true;
  TrKeyboardHost::OnMouseDown(point);
}

void TrSkinScreenBase::OnMouseMove(ScreenPoint point) {
  if (pressed_) TrKeyboardHost::OnMouseMove(point);
}

// The release of a press that began on another screen is ignored.
void TrSkinScreenBase::OnMouseUp(ScreenPoint point) {
  if (std::exchange(pressed_, false)) TrKeyboardHost::OnMouseUp(point);
}
