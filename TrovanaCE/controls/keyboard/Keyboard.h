// The layout control of a skin screen. It owns the tree of cells of one layout, paints it, routes the pointer to its
// cells, moves the focus with the arrow keys and reports clicks to the screen. It also carries the on-screen keyboard
// that may be shown in the layout, and the edit line that is typed into.
//
// Make it with std::make_shared: it keeps itself alive while it handles input, so that a handler may reload the skin.
// Without a layout every operation does nothing. Core thread only.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "controls/keyboard/TrControl.h"
#include "skin/cells/LayoutCell.h"

class EditBoxCell;
class KeyboardLayoutCell;

// A cell that needs the screen's ticks.
class TimerClient {
public:
  virtual ~TimerClient() = default;
  // True asks for a repaint.
  virtual bool OnTimer() = 0;
};

class Keyboard : public TrControl, public CellHost, public std::enable_shared_from_this<Keyboard> {
public:
  Keyboard();
  ~Keyboard() override;

  // The control that shows the cell, or null.
  static Keyboard* Of(const LayoutCell& cell);

  // ---- The layout
  // Loads the layout of exactly this name at the size of the rectangle. After a failure there is no layout.
  [[nodiscard]] bool Load(std::u16string_view name, const MapRect& rect);
  const std::u16string& GetName() const { return name_; }
  LayoutCell* GetRootCell() override { return root_.get(); }
  // The first cell of this name, or null.
  template <class Cell = LayoutCell>
  std::shared_ptr<Cell> Find(std::u16string_view name) const {
    return root_ ? root_->Find<Cell>(name) : nullptr;
  }
  // Every cell reads its text and image again at the next paint.
  void RefreshAll();
  void ClearCellStates();
  // Enables or disables all cells with this action, in any case.
  void SetItemEnabled(std::u16string_view action, bool enabled);

  // ---- The screen. The handler is borrowed; take it away, with null, before it is destroyed.
  void SetHandler(ItemActionHandler* handler);
  ItemActionHandler* GetHandler() const { return handler_; }
  // Reports the action as a click does. False when there is no handler or it declined.
  bool SendAction(std::u16string_view action);
  void Notify(ListItem* item) override;
  bool OnCellEvent(CellEvent event, LayoutCell& sender) override;

  // ---- Painting. An empty rectangle stands for the whole layout.
  void Paint(const MapRect& rect, jGraphics& target) override;
  // The overlay if there is one, else the focused cell, else what has changed since SetDirtyRect.
  MapRect GetUpdateRect() const override;
  void AddDirtyRect(const MapRect& rect) override;
  void SetDirtyRect(const MapRect* rect) { dirty_ = rect ? *rect : MapRect{}; }
  void SetOverlayRect(const MapRect* rect) override { overlay_ = rect ? *rect : MapRect{}; }

  // ---- The pointer. A cell has the focus from the press to the release.
  ControlAnswer OnMouseDown(ScreenPoint point) override;
  ControlAnswer OnMouseMove(ScreenPoint point) override;
  ControlAnswer OnMouseUp(ScreenPoint point) override;
  // Ends a press without a tap. Another screen has opened meanwhile, and gets the release.
  void CancelPress();
  bool Contains(ScreenPoint point) const override;

  // ---- The focus
  bool SetFocus(CellPtr cell);  // True when the focus changed.
  bool HasFocus() const { return focus_ != nullptr; }
  void FocusFirst();                             // the main button, or else the first one that isn't a way out
  bool FocusAction(std::u16string_view action);  // False when no button that can be pressed now has this action.
  bool FocusMain();                              // False when the layout has no main button that can be pressed now.
  // The cell that looks focused gets the focus back. False when there is none.
  bool RestoreFocus();
  CellPtr FindFocusedCell() const;
  // True when the move leaves the layout's edge. Without allowWrap no cell is highlighted then, so that the caller can
  // give the keys to another control. The rows of a list never take this focus: the list has its own selection.
  bool MoveFocus(int32_t key, bool allowWrap);
  // Moves on to the next button of the whole layout, or back to the one before, and wraps around.
  void StepFocus(bool forward);
  // A press and then a click activate the focused cell from the keys.
  void ClickFocused(CellEvent phase);

  // ---- The on-screen keys, for whoever has only arrows and Enter
  bool HasFocusedKey() const { return FindFocusedKey() != nullptr; }
  // Left and right lead to the keys, up and down out of them. False when another control gets the arrow.
  bool MoveAmongKeys(int32_t key);
  // Taps the highlighted key. The highlight stays there, or goes to the nearest key that can be typed next. False when
  // no key is highlighted.
  bool TapFocusedKey();

  // ---- Ticks. True asks for a repaint.
  bool OnTimer();
  void AddTimerClient(const std::shared_ptr<TimerClient>& client);

  // ---- The on-screen keyboard. It shows in the cell "KeyboardRoot", which takes no room while the keyboard is hidden.
  void ShowKeyboard();
  void HideKeyboard();
  bool IsKeyboardHidden() const { return !keyboardTree_ || !keyboardTree_->IsVisible(); }
  const CellPtr& GetKeyboardTree() const { return keyboardTree_; }
  // The cell "keyboard" of that tree, which holds the keys; or null.
  std::shared_ptr<KeyboardLayoutCell> GetKeysCell() const;
  bool DismissKeyPopup();
  // Makes the type current for all keyboards, without telling the listener.
  static void SwitchKeyboardType(std::u16string_view type);
  // Makes every keyboard show the current type and language.
  static void UpdateAllKeyboards();
  void RequestKeyboardType(std::u16string_view type) override;
  bool UsesSystemPanel() const override;

  // ---- Typing
  // The layout's cell "editbox" becomes the current edit line and takes over the text of the one before, so that what
  // was typed follows the user from screen to screen. The listener hears of every later change.
  void BindEditBox(std::function<void(EditBoxCell&)> listener);
  const std::shared_ptr<EditBoxCell>& GetEditBox() const { return editBox_; }
  void SetEditBox(std::shared_ptr<EditBoxCell> editBox) { editBox_ = std::move(editBox); }
  void TypeKey(char16_t code, bool replace) override;
  // The key is typed again and again until the next key or release, or until the line is empty.
  void StartKeyRepeat(char16_t code) override;

private:
  struct KeyRepeat {
    char16_t code = 0;
    uint32_t sinceTick = 0;
    uint32_t delayMs = 0;
  };

  bool IsUnderFinger(const LayoutCell& cell) const;
  void Drag(ScreenPoint point);
  bool RepeatKey();
  CellPtr HighlightFirstFocusable();
  CellPtr FindNeighbour(const LayoutCell& current, int32_t key) const;
  CellPtr FindFocusedKey() const;
  void HighlightKeyNear(const LayoutCell* place);
  CellPtr GetKeyboardLayoutTree(std::u16string_view layout);
  void ShowKeyboardRoot(bool visible);

  std::u16string name_;
  CellPtr root_;
  ItemActionHandler* handler_ = nullptr;
  MapRect dirty_;
  MapRect overlay_;  // What a cell shows above the others: the enlarged view of a pressed key.
  std::vector<std::weak_ptr<TimerClient>> timerClients_;

  CellPtr focus_;
  std::optional<ScreenPoint> pressPoint_;
  bool dragging_ = false;
  CellPtr dragCell_;

  // Each control loads the keyboard trees that it shows once and keeps them, so no tree ever changes its host.
  std::map<std::u16string, CellPtr, std::less<>> keyboardTrees_;
  CellPtr keyboardTree_;
  std::shared_ptr<EditBoxCell> editBox_;
  std::optional<KeyRepeat> repeat_;
};

// The edit line that was bound last, or null.
std::shared_ptr<EditBoxCell>& CurrentEditBox();
