// A control is the light child of a dialog: it paints into a rectangle and takes pointer input, but has no loop and no
// timers of its own. The dialog hands it both. Core thread only.
#pragma once

#include <cstdint>
#include <string_view>

#include "TrUtils/MapTypes.h"

class ListItem;
class TrDialog;
class jGraphics;

// The codes of the keys that controls know.
constexpr int32_t kKeyBackspace = 8;
constexpr int32_t kKeyEnter = 13;
constexpr int32_t kKeyEscape = 27;
constexpr int32_t kKeyLeft = 37;
constexpr int32_t kKeyUp = 38;
constexpr int32_t kKeyRight = 39;
constexpr int32_t kKeyDown = 40;

// What a control made of a pointer event.
enum class ControlAnswer : uint8_t {
  kIgnored,
  kUsed,       // The dialog repaints.
  kActivated,  // The dialog runs the action of GetActivatedItem.
};

// The screen, as its layout control reports to it.
class ItemActionHandler {
public:
  virtual ~ItemActionHandler() = default;
  // An item of a menu grid was chosen.
  virtual void OnControlNotify(ListItem* item) = 0;
  // A cell with this action was clicked. True when the screen took the action.
  virtual bool OnItemClick(std::u16string_view action) = 0;
  // A cell with this action was pressed.
  virtual bool OnItemNotify(std::u16string_view) { return false; }
};

class TrControl {
public:
  virtual ~TrControl() = default;

  void SetOwner(TrDialog* owner) { owner_ = owner; }
  TrDialog* GetOwner() const { return owner_; }

  virtual void Paint(const MapRect& rect, jGraphics& target) = 0;
  // The part of the screen that the next paint has to cover.
  virtual MapRect GetUpdateRect() const = 0;

  virtual ControlAnswer OnMouseDown(ScreenPoint point) = 0;
  // The dialog passes a move on only while the pointer is down.
  virtual ControlAnswer OnMouseMove(ScreenPoint point) = 0;
  virtual ControlAnswer OnMouseUp(ScreenPoint point) = 0;
  virtual bool OnScroll(int32_t /*delta*/) { return false; }
  // True when the point lies on what has the focus.
  virtual bool Contains(ScreenPoint) const { return false; }

  // Only the controls that are made of items have a focused and an activated one.
  virtual ListItem* GetFocusedItem() const { return nullptr; }
  virtual void SetFocusedItem(ListItem*) {}
  virtual ListItem* GetActivatedItem() const { return nullptr; }
  virtual void SetActivatedItem(ListItem*) {}
  // The dialog has no handler for the item's action.
  virtual void Notify(ListItem*) {}

private:
  TrDialog* owner_ = nullptr;
};

// ---- What dialogs and controls share

// What the last gesture did to a control.
enum class ControlFeedback : uint8_t {
  kNone,
  kKeyPressed,  // The dialog plays the tick.
  kSwipedForward,
  kSwipedBack,
  kWheeledForward,
  kWheeledBack,
};
ControlFeedback GetControlFeedback();
void SetControlFeedback(ControlFeedback feedback);

// The area in which the current screen shows its content.
MapRect GetDialogClientArea();
void SetDialogClientArea(const MapRect& area);

// The directions in which the pointer moved far enough for a swipe.
struct Swipe {
  bool up = false;
  bool down = false;
  bool left = false;
  bool right = false;

  bool operator==(const Swipe&) const = default;
};
// A point that lies farther from the origin than the screen is large makes no swipe.
Swipe ClassifySwipe(ScreenPoint from, ScreenPoint to);
