// The base of every screen, message box and panel: a rectangle, a result, timers, and the loop that shows it.
//
// The classes of this folder build on each other in this order:
//
//   TrDialog          runs in a modal loop, takes its events, has timers
//   TrHostDialog      hands input and painting to a control; has handlers for named actions
//   TrKeyboardHost    that control is a Keyboard, which shows a layout of the skin
//   TrSkinScreenBase  has a name, the action that ended it, and a history of menus
//   TrSkinDialog      shows a menu of the skin and decides what each action does: derive your screen from this one,
//   TrMenuDialog      or from this one when it shows a list of items,
//   TrPanel           or from this one when it lies over the map without a loop of its own
//
// A screen is made on its caller's stack, shown with DoModal, asked how it ended, and dropped. Core thread only. While a
// dialog has a modal child, all its input goes to the child.
#pragma once

#include <cstdint>
#include <map>

#include "TrUtils/MapTypes.h"
#include "core/CoreLoop.h"
#include "core/TrWnd.h"

class jGraphics;

// How a dialog ended. Screens may add codes of their own.
enum DialogResult : int32_t {
  kDialogNotShown = 0,  // the skin gives it no layout
  kDialogOk = 1,
  kDialogCancel = 2,  // also when it refused to open, and when the program ends
  kDialogGo = 3,      // ended by the skin's "@GO" action
};

class TrDialog : public TrWnd, private ModalClient {
public:
  // The owner is the screen that asked for this one, or null. The rectangle starts as the whole screen.
  explicit TrDialog(TrDialog* owner);
  ~TrDialog() override;

  // ---- Showing and ending. A dialog that has ended may be shown again.
  virtual DialogResult DoModal();
  // The same, chained to its parent: that is painted below it, keeps its timers running, and ends it when it ends itself.
  DialogResult DoModalChild(TrDialog& parent);
  void ShowModeless();  // without a loop: the caller calls Paint
  void Activate() { visible_ = active_ = true; }
  // The loop returns after the event that is being handled.
  void EndDialog(DialogResult result);
  virtual void EndOk() { EndDialog(kDialogOk); }
  virtual void EndCancel() { EndDialog(kDialogCancel); }

  TrDialog* GetOwner() const { return owner_; }
  DialogResult GetResult() const { return result_; }
  bool IsVisible() const { return visible_; }
  bool IsActive() const { return active_; }  // it takes input
  // How many dialogs are shown and have not ended.
  static int GetOpenCount();

  // ---- Input. A hidden or inactive dialog ignores it.
  void KeyDown(int key);
  void KeyPress(char16_t character);
  void MouseDown(ScreenPoint point);
  void MouseMove(ScreenPoint point);
  void MouseUp(ScreenPoint point);

  // ---- Painting
  // Draws the dialog and shows the picture, unless the dialog is hidden.
  void Paint() override;
  // The picture that dialogs draw on, and the map's last picture, which lies behind them. Null before the start-up has
  // made them.
  static jGraphics* GetScreenSurface();
  static jGraphics* GetMapPicture();

  // ---- Its place, in pixels
  const MapRect& GetRect() const { return rect_; }
  bool SetRect(const MapRect& rect);           // true when it differs from before
  void SetRectAndLayout(const MapRect& rect);  // and OnSize follows then
  void FitToScreen() override;

  // ---- Timers. They fire with the core's tick, so a period is honoured only that finely.
  bool SetTimer(uint32_t id, uint32_t periodMs);  // false, and nothing changes, when the id is in use
  bool KillTimer(uint32_t id);
  void OnTimerTick(uint32_t now);

protected:
  // The opening step, before the first paint. False keeps the dialog from being shown.
  virtual bool OnInit() { return true; }
  // Every way of ending calls it, while the dialog is still visible.
  virtual void OnClose() {}
  virtual void OnLoopClosed() {}
  virtual void OnSize(int /*width*/, int /*height*/) {}
  virtual void OnPaint() {}
  virtual void OnTimer(uint32_t /*id*/) {}
  virtual void OnKeyDown(int /*key*/) {}
  virtual void OnKeyPress(char16_t /*character*/) {}
  virtual void OnMouseDown(ScreenPoint) { EndDialog(result_); }
  virtual void OnMouseMove(ScreenPoint) {}
  virtual void OnMouseUp(ScreenPoint) {}

  // What shows through where the dialog paints nothing.
  virtual const jGraphics* GetBackground() const { return GetMapPicture(); }
  // Puts the background back into this part of the surface, and lets drawing reach all of the surface.
  void PrepareSurface(jGraphics& surface, const MapRect& area) const;

private:
  struct Timer {
    uint32_t periodMs;
    uint32_t lastFired;
  };

  bool OpenModal(intptr_t) override;
  void BeginModal() override {}
  void OnModalEvent(const SystemMessage& message) override;
  void CancelModal() override { EndDialog(kDialogCancel); }

  DialogResult RunLoop();
  void Hide();
  TrDialog* GetInputTarget();

  TrDialog* const owner_;
  TrDialog* parent_ = nullptr;  // whose modal child this is
  TrDialog* modalChild_ = nullptr;
  ModalLoop* loop_ = nullptr;
  MapRect rect_;
  DialogResult result_ = kDialogCancel;
  bool visible_ = false;
  bool active_ = false;
  bool counted_ = false;  // among the open dialogs
  std::map<uint32_t, Timer> timers_;
};
