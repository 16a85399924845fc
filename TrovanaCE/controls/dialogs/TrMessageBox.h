// The program's one way to tell or ask something: an OK box, a Yes/No box, and a box with two buttons of the caller's that
// waits for work in the background. It lies over a frozen picture of the screen that it was opened from, but over the map
// the drive goes on beneath it. It closes by itself when nobody answers. Most callers reach it through
// TrApp::ShowMessage. Texts may be keys of the skin. Core thread only.
#pragma once

#include <functional>

#include "controls/dialogs/TrSkinDialog.h"
#include "core/AppTypes.h"

class TrMessageBox : public TrSkinDialog {
public:
  // Returns kCancel when the box was closed without its buttons, or timed out after 20 seconds.
  static MessageAnswer Show(TrDialog* owner, std::u16string_view text, MessageButtons buttons = MessageButtons::kOk);
  // The buttons return kYes and kNo. With `isOver` the box closes with kOk as soon as that is true. It times out
  // with kCancel after 40 seconds when `speed` is 40 to 79, after 20 seconds from 80 on, and so on. Below 40 it never
  // times out.
  static MessageAnswer ShowCustom(TrDialog* owner, std::u16string_view text, int speed, std::u16string_view button1,
                                  std::u16string_view button2 = {}, std::function<bool()> isOver = {});

  // The box that lies over the map, or null. The map draws it on top of each of its frames.
  static TrMessageBox* OverMap();
  void DrawOnMap(const jGraphics& frame);

  TrMessageBox(TrDialog* owner, std::u16string_view text, MessageButtons buttons, bool customButtons = false);
  ~TrMessageBox() override;

  DialogResult DoModal() override;
  bool OnAction(std::u16string_view action) override;
  MessageAnswer GetAnswer() const { return answer_; }  // It is valid when DoModal returned kDialogOk.

protected:
  bool OnInit() override;
  void OnSize(int width, int height) override;
  void OnTimer(uint32_t id) override;
  void PublishTexts() override;
  void OnLayoutBound() override { ChooseButton(); }
  void OnMouseUp(ScreenPoint point) override;
  void OnEnter() override;
  const jGraphics* GetBackground() const override;
  bool LetsMapSleep() const override { return !isOverMap_; }

  void SetText(std::u16string_view text);

private:
  void ChooseButton();
  void Freeze(const jGraphics& picture);
  void Answer(MessageAnswer answer);

  std::u16string text_;
  std::u16string button1_;
  std::u16string button2_;
  const MessageButtons buttons_;
  const bool isOverMap_;
  MessageAnswer answer_ = MessageAnswer::kCancel;
  int elapsedPercent_ = 0;
  int stepPercent_ = 2;  // Each tick advances the countdown by this much.
  std::function<bool()> isOver_;
  std::unique_ptr<jGraphics> frozenScreen_;
};
