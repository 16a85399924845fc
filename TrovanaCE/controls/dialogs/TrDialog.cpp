#include "controls/dialogs/TrDialog.h"

#include <cassert>
#include <utility>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "platform/Clock.h"

namespace {

int openCount = 0;

MapRect WholeScreen() {
  const GraphicsDevice screen = GetGraphicsDevice();
  return {0, 0, screen.width, screen.height};
}

jGraphics* PictureOf(MapOutputDevice* device) { return device ? &device->Graphics() : nullptr; }

}  // namespace

TrDialog::TrDialog(TrDialog* owner) : owner_(owner), rect_(WholeScreen()) {}

TrDialog::~TrDialog() {
  assert(!loop_);
  Hide();
}

int TrDialog::GetOpenCount() { return openCount; }

// Showing and ending

DialogResult TrDialog::DoModal() { return RunLoop(); }

DialogResult TrDialog::DoModalChild(TrDialog& parent) {
  parent_ = &parent;
  parent.active_ = false;
  parent.modalChild_ = this;
  return DoModal();
}

DialogResult TrDialog::RunLoop() {
  assert(!loop_);
  ShowModeless();
  result_ = kDialogCancel;
  ModalLoop loop(*this);
  loop_ = &loop;
  loop.Run(0);
  loop_ = nullptr;
  // The program's end, or that of a loop further out, stops this loop without ending its dialog.
  if (visible_) EndDialog(kDialogCancel);
  OnLoopClosed();
  return result_;
}

bool TrDialog::OpenModal(intptr_t) {
  if (!OnInit()) Hide();
  return visible_;  // The opening step may already have ended the dialog.
}

void TrDialog::ShowModeless() {
  Activate();
  if (!std::exchange(counted_, true)) ++openCount;
}

void TrDialog::EndDialog(DialogResult result) {
  result_ = result;
  OnClose();
  Hide();
}

void TrDialog::Hide() {
  if (std::exchange(counted_, false)) --openCount;
  if (modalChild_) modalChild_->EndDialog(modalChild_->result_);
  visible_ = active_ = false;
  if (loop_) loop_->End(result_);
  if (TrDialog* parent = std::exchange(parent_, nullptr)) {
    parent->active_ = true;
    parent->modalChild_ = nullptr;
  }
}

// Input

void TrDialog::OnModalEvent(const SystemMessage& message) {
  const ScreenPoint point = {message.P(1), message.P(2)};
  switch (message.id) {
    case SystemMessageId::kKeyDown:
      return KeyDown(message.P(1));
    case SystemMessageId::kKeyPress:
      return KeyPress(static_cast<char16_t>(message.P(1)));
    case SystemMessageId::kMouseDown:
      return MouseDown(point);
    case SystemMessageId::kMouseMove:
      return MouseMove(point);
    case SystemMessageId::kMouseUp:
      return MouseUp(point);
    case SystemMessageId::kJavaTimer:
      return OnTimerTick(platform::TickCount());
    default:
      return;
  }
}

TrDialog* TrDialog::GetInputTarget() {
  if (!visible_) return nullptr;
  if (modalChild_) return modalChild_->GetInputTarget();
  return active_ ? this : nullptr;
}

void TrDialog::KeyDown(int key) {
  if (TrDialog* target = GetInputTarget()) target->OnKeyDown(key);
}

void TrDialog::KeyPress(char16_t character) {
  if (TrDialog* target = GetInputTarget()) target->OnKeyPress(character);
}

void TrDialog::MouseDown(ScreenPoint point) {
  if (TrDialog* target = GetInputTarget()) target->OnMouseDown(point);
}

void TrDialog::MouseMove(ScreenPoint point) {
  if (TrDialog* target = GetInputTarget()) target->OnMouseMove(point);
}

void TrDialog::MouseUp(ScreenPoint point) {
  if (TrDialog* target = GetInputTarget()) target->OnMouseUp(point);
}

// Painting

jGraphics* TrDialog::GetScreenSurface() { return PictureOf(GetCoreContext().bufferDevice); }
jGraphics* TrDialog::GetMapPicture() { return PictureOf(GetCoreContext().backDevice); }

void TrDialog::Paint() {
  jGraphics* surface = GetScreenSurface();
  if (!visible_ || !surface) return;
  if (loop_) FitToScreen();
  OnPaint();
  if (modalChild_) return modalChild_->Paint();
  if (!counted_) return;
  surface->SetClip(WholeScreen());
  surface->Present();
}

void TrDialog::PrepareSurface(jGraphics& surface, const MapRect& area) const {
  surface.SetClip({0, 0, surface.GetWidth(), surface.GetHeight()});
  const jGraphics* background = GetBackground();
  if (!background || !surface.Blit(*background, area, area.left, area.top)) surface.Clear(0);
}

// Position and size

bool TrDialog::SetRect(const MapRect& rect) { return std::exchange(rect_, rect) != rect; }

void TrDialog::SetRectAndLayout(const MapRect& rect) {
  if (SetRect(rect)) OnSize(rect.right - rect.left, rect.bottom - rect.top);
}

void TrDialog::FitToScreen() { SetRectAndLayout(WholeScreen()); }

// Timers

bool TrDialog::SetTimer(uint32_t id, uint32_t periodMs) {
  return timers_.try_emplace(id, periodMs, platform::TickCount()).second;
}

bool TrDialog::KillTimer(uint32_t id) { return timers_.erase(id) > 0; }

void TrDialog::OnTimerTick(uint32_t now) {
  if (visible_ && modalChild_) modalChild_->OnTimerTick(now);
  // A handler may add and remove any timer, so the next one is looked up by its id.
  for (auto timer = timers_.begin(); visible_ && timer != timers_.end();) {
    const uint32_t id = timer->first;
    // The difference is signed, because a timer that a handler has just set begins after `now`.
    if (static_cast<int32_t>(now - timer->second.lastFired) > int64_t{timer->second.periodMs}) {
      timer->second.lastFired = now;
      OnTimer(id);
    }
    timer = timers_.upper_bound(id);
  }
}
