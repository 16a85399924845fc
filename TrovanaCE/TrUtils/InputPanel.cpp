#include "TrUtils/InputPanel.h"

SipController::SipController(SoftPanel* panel) : panel_(panel) {
  if (panel_ && !panel_->GetRect(first_)) first_ = {};
}

int SipController::Width() const {
  MapRect rect;
  return panel_ && panel_->GetRect(rect) ? rect.right - rect.left : 0;
}

int SipController::Height() const {
  MapRect rect;
  return panel_ && panel_->GetRect(rect) ? rect.bottom - rect.top : 0;
}

bool SipController::Show() {
  if (!panel_ || (wanted_ != MapRect() && !panel_->SetRect(wanted_)) || !panel_->Show(true)) return false;
  ++shown_;
  return true;
}

bool SipController::Hide() {
  if (shown_ == 0) return true;
  const bool hidden = panel_->Show(false);
  if (hidden) --shown_;
  return first_ != MapRect() ? panel_->SetRect(first_) : hidden;
}
