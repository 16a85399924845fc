// A dialog whose content is a control. It hands the pointer, the ticks and painting to that control, repaints when the
// control asks for it, and keeps the handlers of named actions. Core thread only.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "controls/dialogs/TrDialog.h"
#include "controls/keyboard/TrControl.h"

constexpr bool IsArrowKey(int key) { return key >= kKeyLeft && key <= kKeyDown; }

class TrHostDialog : public TrDialog {
public:
  explicit TrHostDialog(TrDialog* owner);

  // What a button's action does: SetActionHandler(u"delete", [this] { Delete(); }). A name that is bound again loses
  // its old handler. "StdButtonClose" cancels the dialog from the start.
  void SetActionHandler(std::u16string_view name, std::function<void()> handler);
  bool HasActionHandler(std::u16string_view name) const { return actionHandlers_.contains(name); }
  // Runs an action as if its button had been tapped. True when the dialog consumed it.
  virtual bool OnAction(std::u16string_view /*name*/) { return false; }

  // Which button, item or action ended the screen; list screens set it.
  const std::u16string& GetResultText() const { return resultText_; }
  void SetResultText(std::u16string_view text) { resultText_ = text; }
  MapRect GetClientRect() const;
  // How long the finger stayed down in the last tap.
  uint32_t GetLastPressMs() const { return lastUpTick_ - lastDownTick_; }

protected:
  // It runs from the opening step on and drives the controls: key repeat, gliding lists.
  static constexpr uint32_t kControlTimer = 555;

  bool OnInit() override;
  void OnSize(int width, int height) override;
  void OnPaint() override;
  void OnTimer(uint32_t id) override;
  void OnKeyDown(int key) override;
  void OnMouseDown(ScreenPoint point) override;
  void OnMouseMove(ScreenPoint point) override;
  void OnMouseUp(ScreenPoint point) override;

  virtual void OnEnter();                                 // the Enter key
  virtual void OnBack();                                  // the Escape key: the action "StdButtonBack"
  virtual bool OnArrowKey(int /*key*/) { return false; }  // true when a control took it
  virtual void TickControl() {}
  // An item of the root control was chosen, and no handler has its name.
  virtual void OnItemAction(ListItem& item);

  // The root control gets the input and paints the dialog.
  void SetRootControl(std::shared_ptr<TrControl> control) { rootControl_ = std::move(control); }
  bool RunActionHandler(std::u16string_view name);  // false: there is none

private:
  void DispatchAction(ListItem* item);

  std::shared_ptr<TrControl> rootControl_;
  std::u16string resultText_;
  uint32_t lastDownTick_ = 0;
  uint32_t lastUpTick_ = 0;
  std::map<std::u16string, std::function<void()>, std::less<>> actionHandlers_;
};
