// The page of the user's bookmarks. It begins with their list, the most used first, and opens only when one of them is
// chosen. Using a bookmark raises its counter. Core thread only.
#pragma once

#include "TrFind/Search/pages/PlacePage.h"

class UserLayer;

class SearchBookmarksPage final : public PlacePage {
public:
  // The layer must have a set, and outlive the page.
  SearchBookmarksPage(TrDialog* owner, UserLayer& bookmarks);

private:
  bool Start() override;
  void SaveSearch() override;
  Display GetDisplay() const override;
  std::u16string_view GetActionsScreen() const override { return u"ActionsBookmarksDlg"; }
  bool AfterAction(SearchAction action) override;

  bool ShowBookmarkList();
  void IncrementUsage();

  UserLayer& bookmarks_;
};
