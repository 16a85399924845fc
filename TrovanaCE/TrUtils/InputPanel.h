// The device's own on-screen keyboard, for devices that have one. Without it nothing is shown and every answer says so.
// For the thread of the user interface.
#pragma once

#include "TrUtils/MapTypes.h"

// A device that has such a keyboard hands in an implementation of this at the start.
class SoftPanel {
public:
  virtual ~SoftPanel() = default;
  virtual bool GetRect(MapRect& rect) = 0;
  virtual bool SetRect(const MapRect& rect) = 0;
  virtual bool Show(bool on) = 0;
};

class SipController {
public:
  explicit SipController(SoftPanel* panel = nullptr);

  int Width() const;
  int Height() const;
  // Where the panel goes when it is shown next; an empty rectangle leaves it where the device puts it.
  void SetRect(const MapRect& rect) { wanted_ = rect; }
  bool Show();
  // Hides the panel and moves it back to its first place. It also returns true when nothing was shown.
  bool Hide();

private:
  SoftPanel* panel_;
  MapRect wanted_;
  MapRect first_;
  int shown_ = 0;
};
