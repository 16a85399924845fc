// A dialog that shows a layout of the skin through a Keyboard, the control that drives a layout's cells.
//
// Keyboards are kept by their layouts' names in the KeyboardRegistry, so that a layout is read only once. A dialog takes
// the registered one unless another dialog holds it; then it loads one of its own. So screens that are open over each other
// may use the same layout. Core thread only.
#pragma once

#include "controls/dialogs/TrHostDialog.h"

class Keyboard;

class TrKeyboardHost : public TrHostDialog {
public:
  explicit TrKeyboardHost(TrDialog* owner);
  ~TrKeyboardHost() override;

  // The way to the screen's cells; null until a layout is bound. It is another one after each BindKeyboard: don't keep it.
  const std::shared_ptr<Keyboard>& GetKeyboard() const { return keyboard_; }
  // Runs the action's handler, or else DefaultAction.
  bool OnAction(std::u16string_view name) override;
  // Makes every cell read its text and image again at the next paint.
  void RefreshCells();
  // Drops the layouts that have been read, when the skin, the language or the screen has changed.
  static void ForgetLayouts();

protected:
  // It closes the screen after the time that its menu's "autohide" gives.
  static constexpr uint32_t kAutoHideTimer = 6002;

  void OnLoopClosed() override;
  void OnTimer(uint32_t id) override;
  void OnKeyPress(char16_t character) override;
  void OnEnter() override;  // clicks the button that has the focus
  bool OnArrowKey(int key) override;
  void TickControl() override;
  // Shows where the focus is to the first key.
  virtual void FocusStart();

  // An action that nobody handles ends the screen, and its caller acts on it.
  virtual void DefaultAction() { EndOk(); }
  // A layout has just been bound: at the opening, for another menu, and after a change of size, language or skin. A
  // screen finds its cells and fills them here.
  virtual void OnLayoutBound() {}

  // Shows the layout of this name, which ends in "_hor" or "_vert". False, and the old one stays, when there is none.
  bool BindKeyboard(std::u16string_view layoutName);
  // Who hears of tapped cells, also in the layouts that are bound later.
  void SetItemHandler(ItemActionHandler* handler);
  bool IsLayoutForgotten() const;  // the bound one was read before the last ForgetLayouts

private:
  void ReleaseKeyboard();
  void StartAutoHide();

  std::shared_ptr<Keyboard> keyboard_;
  std::u16string layoutName_;
  uint32_t generation_ = 0;  // how often layouts had been forgotten when this one was read
  ItemActionHandler* itemHandler_ = nullptr;
};
