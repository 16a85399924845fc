// What the screens of the online services share: a list screen that owns its items, keeps its buttons in step with them, and
// tells a confirmation from every other way of ending.
//
// These screens nest, and each hands the action that ended it to its caller: kGoBack returns one level, and kCloseAll closes
// the whole chain. Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"

constexpr std::u16string_view kGoBack = u"menu_back";
constexpr std::u16string_view kCloseAll = u"closedlg";

class ItemsScreen : public TrMenuDialog {
public:
  // Without a key, the title is published under the screen's name followed by "_title".
  ItemsScreen(TrDialog* owner, std::u16string_view screenName, std::u16string_view titleKey = {});

  // Shows the screen and answers the action that ended it: empty after a confirmation, kCloseAll when the program closed it.
  std::u16string Run();
  // True only when "StdButtonNext" ended it.
  bool IsConfirmed() const { return isConfirmed_; }

  // These answer an empty text, false and -1 when there is no such item.
  std::u16string TextOf(std::u16string_view key) const;
  bool IsChecked(std::u16string_view key) const;
  int32_t SelectedId() const;  // This is the `index` that the selected item was given.

  SettingsList items;
  std::u16string title;
  bool offersNext = true;  // False hides the cell "next" of a layout that is shared with forms.

protected:
  // Runs each time that the screen opens. False keeps it closed.
  virtual bool FillItems() { return true; }
  // "StdButtonNext" works only while this holds.
  virtual bool IsComplete() const { return true; }
  void EnableButtons() override { EnableButton(u"StdButtonNext", IsComplete()); }
  bool Refill();

  bool OnInit() override;
  void OnLayoutBound() override;
  void OnNext() override;
  void PublishTexts() override;

private:
  const std::u16string titleKey_;
  bool isConfirmed_ = false;
};

// Turns the action that ended a chain of screens into the answer of the command that opened it (TrApp::ExecuteCommand).
bool HandOn(std::u16string_view action, std::u16string* next);
// Tells the user why a message could not be queued. Answers its argument.
bool CheckQueued(bool isQueued);
