// The type-to-find list: ties the on-screen keyboard, the edit line and the list "list" of a screen's layout to a
// source that runs queries. Typing narrows the list, disables the keys that lead nowhere and counts the hits.
//
// An owner calls SetKeyboard, SetSource and SetItemFactory, and then Attach; it does so again whenever its screen has
// bound another layout. Whatever the layout lacks is skipped. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "controls/lists/ButtonBarControl.h"

class CellFactory;
class EditBoxCell;
class Keyboard;
class SEngineListSource;
class ScrollListElement;
struct SEngineItem;

class ListControl : public ButtonBarControl {
public:
  static constexpr uint32_t kKeyboardHidden = 1;  // This is a flag of Attach.
  static constexpr int kPageStep = 3;             // One paging command moves by this many hits.
  static constexpr int kNone = -1;

  ListControl();
  ~ListControl() override;

  // ---- Setting up
  void SetKeyboard(std::shared_ptr<Keyboard> keyboard);
  virtual void SetSource(std::shared_ptr<SEngineListSource> source) { source_ = std::move(source); }
  void SetItemFactory(std::shared_ptr<CellFactory> factory) { itemFactory_ = std::move(factory); }
  // Names two cells of the layout: ShowAlternate shows one of them and hides the other.
  void SetKeyboardControls(std::u16string_view showWhenTrue, std::u16string_view showWhenFalse);
  void SetUsesSearchState(bool uses) { usesSearchState_ = uses; }
  bool UsesSearchState() const { return usesSearchState_; }
  void Attach(const MapRect& rect, uint32_t flags);
  // Makes the layout's edit line run the queries. Attach does it, and an owner after a change of the keyboard type.
  void ConnectEditBox();

  // ---- Typing
  std::u16string GetQueryText() const;
  // Puts the text into the edit line and runs the query.
  void SetQueryText(std::u16string_view text);
  virtual void Query(std::u16string_view text);
  // The edit line offers the first hit, or the fixed hint, with the typed text at this position in it; the first
  // characters of the hint may count as accepted. A position of kNone removes the hint.
  void SetEditHint(int position, int accepted);
  void SetFixedHint(std::u16string_view hint) { fixedHint_ = hint; }
  // Leaves only the keys of these letters enabled; "*" stands for all. A negative minLength leaves the keys alone.
  void UpdateKeyboardKeys(std::u16string_view letters, int minLength);
  // Writes the hit counter. A count of 0 or kNone empties it; a limit of kNone is no limit.
  void SetResultCount(int count, int limit, bool more);

  // ---- The hits
  // Returns the selected row, or kNone.
  int GetSelectedIndex() const;
  // Returns the selected item's index in the source's table, or kNone. Without a source it returns the row.
  int GetSelectedRecordIndex() const;
  const SEngineItem* GetSelectedRecord() const;
  bool SelectNextHit();
  bool SelectPreviousHit();
  void ClearSelection();
  // Enables "StdButtonNext" while there is something to go on with, and tells whether there is.
  bool UpdateNextButton();
  // The list has shown all rows of the source and has room for more. A control that fetches its hits in batches adds
  // the next batch here.
  virtual void OnMoreItems() {}
  // A second consecutive event for the same row sends the done command.
  void OnListItemEvent(int row);
  void SetDoneCommand(std::u16string_view name) { doneCommand_ = name; }

  // ---- Paging wraps at both ends. False means that the page was refused.
  virtual bool PageBack();
  virtual bool PageForward();
  int GetPagePos() const { return pagePos_; }
  virtual void SetPagePos(int position);

  // ---- Visibility
  virtual void HideKeyboard();
  virtual void ShowKeyboard();
  void HideList();
  virtual void ShowList();
  void ShowAlternate(bool flag);
  void RefreshLabel(std::u16string_view cellName);

  // ---- Commands: "Backspace", "ScrollUp", "ScrollDown" and their like; any other goes to the screen.
  bool DispatchCommand(std::u16string_view name);
  static bool IsListCommand(std::u16string_view name);
  // Up and down move the selection; left and right are swallowed.
  bool OnArrowKey(int32_t key);

  Keyboard* GetKeyboard() const { return keyboard_.get(); }
  SEngineListSource* GetSource() const { return source_.get(); }
  ScrollListElement* GetList() const { return list_.get(); }
  EditBoxCell* GetEditBox() const { return editBox_.get(); }

  GridResult Load(const MapRect& rect, uint32_t flags) override;
  GridResult Relayout() override { return GridResult::kOk; }
  void Paint(const MapRect& rect, jGraphics& target) override;
  ControlAnswer OnMouseDown(ScreenPoint point) override;
  ControlAnswer OnMouseMove(ScreenPoint point) override;
  ControlAnswer OnMouseUp(ScreenPoint point) override;
  bool OnScroll(int32_t delta) override;
  void OnKeyPress(char16_t code) override;

protected:
  bool KeyDown(int32_t key) override { return OnArrowKey(key); }
  bool SelectPrevious() override;
  bool SelectNext() override;
  int HitCount() const;

private:
  void Detach();

  std::shared_ptr<Keyboard> keyboard_;
  std::shared_ptr<ScrollListElement> list_;
  std::shared_ptr<EditBoxCell> editBox_;
  std::shared_ptr<SEngineListSource> source_;
  std::shared_ptr<CellFactory> itemFactory_;

  std::u16string doneCommand_ = u"Button_Done";
  std::u16string showWhenTrue_;
  std::u16string showWhenFalse_;
  std::u16string fixedHint_;
  std::optional<ScreenPoint> swipeStart_;  // A press turns one page at most.
  int pagePos_ = 0;
  int lastEventRow_ = kNone;
  bool usesSearchState_ = false;
};
