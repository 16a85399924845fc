// The base of every list screen of the searches: a list, the keyboard that narrows it, and the buttons that leave it.
//
//   TownListDlg towns(this, address);
//   if (IsAccepted(towns.Run())) Use(towns.GetChosen());
//
// What was typed, the selection and the keyboard survive a change of size, language or skin. Core thread only.
#pragma once

#include <optional>

#include "TrFind/Search/lists/SearchResultList.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "skin/SEngine.h"

// How a list was left.
enum class ListExit {
  kNone,  // It was cancelled from outside, or the skin can't show it.
  kClose,
  kBack,
  kNext,
  kNoLayer,  // The map's data can't be read; the user has been told.
  kOk,
  kAction,  // The user wants to drive there at once.
};
constexpr bool IsAccepted(ListExit exit) {
  return exit == ListExit::kNext || exit == ListExit::kOk || exit == ListExit::kAction;
}

class SearchListDlg : public TrSkinDialog {
public:
  SearchListDlg(TrDialog* owner, std::u16string_view screenName);

  ListExit Run();
  // Returns the row that was selected when the list was accepted, if any.
  const std::optional<SEngineItem>& GetChosenRow() const { return chosenRow_; }

protected:
  // Gives the list its rows or its object sets, before the screen opens. Any result but kNone ends the run with that
  // result.
  virtual ListExit Fill() = 0;
  // The list is about to end with its selected row.
  virtual void BuildResult() {}
  virtual void Exit(ListExit exit);

  SearchResultList& List() { return list_; }
  void SetListTitle(std::u16string_view title);
  // Sets the layout of the rows, which is "SearchListElement" by default. Its "_action" variant has a button that
  // starts a route.
  void SetItemTemplate(std::u16string_view name);
  // The list opens without the keyboard, and with this row selected.
  void StartWithList(int row = ListControl::kNone) { position_ = {.row = row, .keyboardHidden = true}; }
  // Shows the list from this text and row on, after its rows have been replaced.
  struct Position {
    std::u16string text = {};
    int row = ListControl::kNone;
    bool keyboardHidden = false;
  };
  Position GetPosition() const;
  void RestorePosition(const Position& position);
  // Tells the user that the map can't be searched.
  static ListExit ReportNoLayer();

  void PublishTexts() override;
  void OnLayoutBound() override;
  void OnKeyDown(int key) override;
  void OnEnter() override;
  void OnTimer(uint32_t id) override;
  void CloseScreen() override { Exit(ListExit::kClose); }

private:
  SearchResultList list_;
  std::u16string title_;
  Position position_;
  ListExit exit_ = ListExit::kNone;
  std::optional<SEngineItem> chosenRow_;
};
