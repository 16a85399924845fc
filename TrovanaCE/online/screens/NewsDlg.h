// Shows the news one after the other: on a screen that the user opens, or as a pop-up over the map. Core thread only.
#pragma once

#include "controls/dialogs/TrSkinDialog.h"

class NewsService;

class NewsDlg final : public TrSkinDialog {
public:
  // Commands of the application. The first begins ten items before the current one, and answers false without news.
  static bool Show(TrDialog* owner);
  static bool Subscribe(TrDialog* owner);
  // Opens the pop-up when the news service has one ready and nothing else is on the screen. It runs a modal loop, so it must
  // not be called while a frame is being drawn.
  static void InfoShow();

private:
  NewsDlg(TrDialog* owner, NewsService& news, bool isPopup);

  bool OnInit() override;
  void OnLayoutBound() override;
  void PublishTexts() override;
  void OnTimer(uint32_t id) override;
  bool OnAction(std::u16string_view action) override;
  void OnBack() override;
  void OnClose() override;

  NewsService& news_;
  const bool isPopup_;
  uint32_t startTick_ = 0;
};
