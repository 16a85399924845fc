#include "controls/dialogs/TrMessageBox.h"

#include <algorithm>

#include "VmJCore/Graphics/jGraphics.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"
#include "skin/cells/TextCell.h"

namespace {

constexpr std::u16string_view kYesButton = u"MB_OK";  // also the only one of a notice
constexpr uint32_t kCountdownTimer = 7001, kCountdownPeriodMs = 400;
constexpr uint32_t kOverTimer = 7002;
constexpr int kSpeedPerStep = 40;

std::u16string ScreenFor(MessageButtons buttons, bool customButtons) {
  std::u16string name = u"MessageBoxYesNo";
  if (customButtons) name = u"MessageBoxCustom";
  if (buttons == MessageButtons::kOk) name = u"MessageBoxOk";
  // Not every skin has a custom box for the map.
  const std::u16string overMap = name + u"_map";
  return GetApp().IsMapCovered() || !GetSkinResources().FindNode(u"menu", overMap) ? name : overMap;
}

}  // namespace

MessageAnswer TrMessageBox::Show(TrDialog* owner, std::u16string_view text, MessageButtons buttons) {
  GetApp().PlaySound(u"bzdyn");
  TrMessageBox box(owner, text, buttons);
  const bool isAnswered = box.DoModal() == kDialogOk;
  GetApp().RedrawMap(false);
  return isAnswered ? box.answer_ : MessageAnswer::kCancel;
}

MessageAnswer TrMessageBox::ShowCustom(TrDialog* owner, std::u16string_view text, int speed,
                                       std::u16string_view button1, std::u16string_view button2,
                                       std::function<bool()> isOver) {
  TrMessageBox box(owner, text, MessageButtons::kYesNo, !button2.empty());
  box.button1_ = button1;
  box.button2_ = button2;
  box.stepPercent_ = std::max(speed, 0) / kSpeedPerStep;  // The speed may come from a server.
  box.isOver_ = std::move(isOver);
  return box.DoModal() == kDialogOk ? box.answer_ : MessageAnswer::kNo;
}

TrMessageBox::TrMessageBox(TrDialog* owner, std::u16string_view text, MessageButtons buttons, bool customButtons)
    : TrSkinDialog(owner, ScreenFor(buttons, customButtons)),
      text_(text),
      buttons_(buttons),
      isOverMap_(!GetApp().IsMapCovered()) {}

TrMessageBox::~TrMessageBox() = default;

// The box keeps its own copy of the screen. The map's last picture is left untouched, because the map is restored from
// it.
void TrMessageBox::Freeze(const jGraphics& picture) {
  const int width = picture.GetWidth(), height = picture.GetHeight();
  if (!frozenScreen_ || frozenScreen_->GetWidth() != width || frozenScreen_->GetHeight() != height) {
    frozenScreen_ = jGraphics::Create(nullptr, width, height);
  }
  if (frozenScreen_) frozenScreen_->CopySurface(picture);
}

TrMessageBox* TrMessageBox::OverMap() {
  const auto& screens = GetOpenScreens();
  auto* box = screens.empty() ? nullptr : dynamic_cast<TrMessageBox*>(screens.back());
  return box && box->isOverMap_ ? box : nullptr;
}

void TrMessageBox::DrawOnMap(const jGraphics& frame) {
  Freeze(frame);
  if (!IsVisible()) return;
  FitToScreen();
  OnPaint();
}

// The screen below the box is painted at the new size, and frozen again. The map paints itself.
void TrMessageBox::OnSize(int width, int height) {
  const auto& screens = GetOpenScreens();
  const auto self = std::ranges::find(screens, this);
  if (self == screens.end()) return;
  if (self != screens.begin()) {
    (*std::prev(self))->Paint();
    Freeze(*GetScreenSurface());
  }
  TrSkinDialog::OnSize(width, height);
}

DialogResult TrMessageBox::DoModal() {
  // The screen that asks may have closed just now, and its picture stays until the map is drawn again.
  if (isOverMap_) GetApp().RedrawMap(false);
  if (const jGraphics* screen = GetScreenSurface()) Freeze(*screen);
  const DialogResult result = TrSkinDialog::DoModal();
  // The caller may open another box at once, which would freeze this one's picture.
  if (frozenScreen_) GetScreenSurface()->CopySurface(*frozenScreen_);
  GetApp().SetWaitProgress(0);
  return result;
}

const jGraphics* TrMessageBox::GetBackground() const {
  return frozenScreen_ ? frozenScreen_.get() : TrSkinDialog::GetBackground();
}

bool TrMessageBox::OnInit() {
  if (!TrSkinDialog::OnInit()) return false;
  elapsedPercent_ = 0;
  GetApp().SetWaitProgress(0);
  SetTimer(kCountdownTimer, kCountdownPeriodMs);
  // At each tick, so that the box has gone before whatever it waited for shows its outcome.
  if (isOver_) SetTimer(kOverTimer, 0);
  return true;
}

void TrMessageBox::PublishTexts() {
  TrResources& skin = GetSkinResources();
  skin.SetString(u"MB_TextVal", text_);
  // A box with only one text of the caller's is the Yes/No box, and "Yes" wouldn't tell what its button does.
  skin.SetString(u"msgbox_yes", button1_.empty() ? u"@box_yes" : button1_);
  skin.SetString(u"msgbox_button1", button1_);
  skin.SetString(u"msgbox_button2", button2_);
}

// Enter presses the chosen button.
void TrMessageBox::ChooseButton() {
  Keyboard& layout = *GetKeyboard();
  CellPtr chosen;
  layout.GetRootCell()->ForEachCell([&](LayoutCell& cell) {
    if (cell.AsTextCell() && Localize(cell.AsTextCell()->GetAction()) == kYesButton) chosen = cell.shared_from_this();
  });
  if (chosen) layout.SetFocus(chosen);
}

// A finger that was lifted beside the buttons has chosen none.
void TrMessageBox::OnMouseUp(ScreenPoint point) {
  TrSkinDialog::OnMouseUp(point);
  if (!IsVisible() || GetKeyboard()->FindFocusedCell()) return;
  ChooseButton();
  Paint();
}

// Nor has one that was lifted from another box, which came up meanwhile.
void TrMessageBox::OnEnter() {
  if (!GetKeyboard()->FindFocusedCell()) ChooseButton();
  TrSkinDialog::OnEnter();
}

void TrMessageBox::SetText(std::u16string_view text) {
  text_ = text;
  PublishTexts();
}

void TrMessageBox::OnTimer(uint32_t id) {
  if (id == kOverTimer && isOver_()) return Answer(MessageAnswer::kOk);
  if (id != kCountdownTimer) return TrSkinDialog::OnTimer(id);
  elapsedPercent_ += stepPercent_;
  if (elapsedPercent_ > 100) return Answer(MessageAnswer::kCancel);
  GetApp().SetWaitProgress(elapsedPercent_);
  Paint();
}

bool TrMessageBox::OnAction(std::u16string_view action) {
  const std::u16string button = Localize(action);
  const bool isQuestion = buttons_ == MessageButtons::kYesNo;
  if (button == kYesButton) {
    Answer(isQuestion ? MessageAnswer::kYes : MessageAnswer::kOk);
    return true;
  }
  if (button == u"MB_CANCEL") {
    Answer(isQuestion ? MessageAnswer::kNo : MessageAnswer::kCancel);
    return true;
  }
  return TrSkinDialog::OnAction(action);
}

void TrMessageBox::Answer(MessageAnswer answer) {
  answer_ = answer;
  EndOk();
}
