// The page of the recent places: those that the user has lately driven to or by way of. It begins with their list, and
// opens only when one of them is chosen. Core thread only.
#pragma once

#include "TrFind/Search/pages/SearchPage.h"

class SearchHistoryPage final : public SearchPage {
public:
  explicit SearchHistoryPage(TrDialog* owner);

  std::optional<SearchActionRecord> GetRecord() const override { return entry_; }

private:
  bool Start() override;
  Display GetDisplay() const override;
  void PublishTexts() override;

  bool ChooseEntry();

  std::optional<SearchActionRecord> entry_;  // It is a copy, since using a place moves it to the front of the history.
};
