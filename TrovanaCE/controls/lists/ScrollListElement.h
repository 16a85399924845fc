// The list of the skin's layouts, tag "ScrollList". It shows the items of a source as rows, follows the finger, glides on
// after a flick, keeps one row selected and reports taps to the rows' items.
//
// A row is made when it is first needed, so a long source costs nothing. Only the rows in view are the cell's children.
// An opened group is a sub-level: the list then shows only the group's row and the rows of its children.
// Selecting and scrolling work before the first layout too. Core thread only.
#pragma once

#include <functional>
#include <optional>
#include <span>

#include "controls/keyboard/Keyboard.h"
#include "controls/lists/Kinetics.h"
#include "skin/ListDataSource.h"
#include "skin/cells/RowCells.h"

class CellFactory;

class ScrollListElement : public TextCell, public RowList, public TimerClient, private ListSourceListener {
public:
  static constexpr int kNone = -1;

  using TextCell::TextCell;
  ~ScrollListElement() override;

  // ---- The rows. Both setters drop all rows and the selection; either may be given null.
  void SetSource(std::shared_ptr<ListDataSource> source);
  void SetItemFactory(std::shared_ptr<CellFactory> factory);
  const std::shared_ptr<ListDataSource>& GetSource() const { return source_; }
  // Every row reads its item again at the next paint.
  void RefillCells();
  // Called when the source's last row is in reach, so that the owner can add more.
  void SetOnMoreItems(std::function<void()> callback) { onMoreItems_ = std::move(callback); }
  void SetOnLayout(std::function<void()> callback) { onLayout_ = std::move(callback); }

  // An index counts the rows from the top, those of opened groups included.
  int IndexOfCell(const LayoutCell* row) const;
  int GetFirstVisibleIndex() const { return static_cast<int>(first_); }
  int VisibleCount() const { return static_cast<int>(children_.size()); }
  // True when the list can scroll on towards its end.
  bool HasCellsBelow();

  // ---- The selection. Moving it scrolls as far as is needed to show it.
  const CellPtr& GetSelected() const { return selected_; }
  int GetSelectedIndex() const { return IndexOfCell(selected_.get()); }
  // With this on, a layout without a selection selects the first row in view.
  void SetKeepSelection(bool keep) { keepSelection_ = keep; }
  void SelectFirstVisible();
  // Both start from the first row in view when the selection is out of sight.
  void SelectNext() { MoveSelection(1); }
  void SelectPrevious() { MoveSelection(-1); }
  // Selects the row, or the last one, and scrolls it to the top.
  void SelectIndex(int index);
  // Scrolls the selected row to the top, as far as the list goes.
  void ScrollToAnchor();
  void ClearSelection();

  // ---- Sub-levels
  // Brings the row into view, and opens it when it is a group.
  void ScrollToIndex(int index);
  bool IsPinned() const { return !levels_.empty(); }
  // Closes the innermost opened group. False when there is none.
  bool CloseSubLevel();
  // For group rows: shows only the group and these rows below it; and returns to what showed before.
  void Pin(LayoutCell& group, std::span<const CellPtr> childRows);
  void Unpin();

  // ---- Gliding
  bool IsFlinging() const { return flick_.has_value(); }
  void StopFling();
  // One step of a drag or a fling: moves the rows down by so many pixels. False when an end of the list stopped them.
  bool ScrollBy(int32_t pixels);
  // Paints the list alone into the picture that it was last drawn on, and shows that picture.
  void PresentStep();
  // The fling runs in here, until it ends or the user touches the screen.
  bool OnTimer() override;

  // ---- As a cell
  bool LoadFromXml(XmlDoc& doc) override;
  void LayoutChildren() override;
  void Refresh() override;
  void Draw(const MapRect& clip, jGraphics& g) override;
  void ClearHighlight() override;
  bool HandleAction(CellEvent event, LayoutCell& sender) override;
  bool OnPointerMove(ScreenPoint point) override;
  void TrackPointer(ScreenPoint point) override;
  void Drop(ScreenPoint point) override;

  // ---- For the rows
  void SetPressedRow(RowCell*) override {}
  bool EndPressOnPart(RowCell& row) override;
  void SetCurrentRow(RowCell& row) override { Select(row.shared_from_this()); }

private:
  struct Level {
    size_t group = 0;  // This is the index of the group's row. Its children follow it.
    size_t end = 0;
    size_t outerFirst = 0;  // The list returns here when the group is closed.
    int32_t outerOffset = 0;
  };
  struct Press {
    std::weak_ptr<LayoutCell> row;  // Empty when the press can't become a tap.
    uint32_t tick = 0;
  };
  struct Drag {
    int32_t lastY = 0;
    int32_t pathLength = 0;
    bool scrolls = false;  // False when all rows are in view.
  };
  struct Flick {
    double speed = 0;
    uint32_t releaseTick = 0;
  };

  void Reset() override;
  void RefreshVisible(int) override { Changed(); }
  void RefreshRange(int, int) override { Changed(); }
  void PaintChildren(const MapRect&, jGraphics&) override {}

  // In ScrollListElement.cpp: the rows and their places.
  size_t LevelBegin() const { return levels_.empty() ? 0 : levels_.back().group; }
  bool HasRow(size_t index);
  bool MakeRow();
  int32_t Pitch(size_t index);
  int32_t ViewHeight() const { return GetContentRect().bottom - GetContentRect().top; }
  void Changed();
  void Move(int32_t pixels);
  void FindFirstRow();
  int32_t GapAtEnd();
  void RevealSelection();
  bool Arrange();
  void PlaceRows();
  void Select(CellPtr row);
  void MoveSelection(int step);

  // In ScrollListInput.cpp.
  void OnPress(const CellPtr& row);
  bool OnLift(const LayoutCell* row);
  void EndDrag();
  void OnTap(const CellPtr& row);
  bool IsStillPress() const;
  bool SelectHeldRow();
  void RunFling();

  // In ScrollListDrawing.cpp.
  bool DrawScrolled(const MapRect& area, jGraphics& g);
  void DrawRows(const MapRect& area, jGraphics& g);
  void DrawEdgeBands(jGraphics& g);

  std::shared_ptr<ListDataSource> source_;
  std::shared_ptr<CellFactory> factory_;
  std::function<void()> onMoreItems_;
  std::function<void()> onLayout_;
  std::vector<CellPtr> rows_;
  int createdCount_ = 0;  // It counts the items that were asked for a row. Not every item has one.
  std::vector<Level> levels_;

  size_t first_ = 0;    // This is the first row in view.
  int32_t offset_ = 0;  // That row's top lies this far below the view's top.
  CellPtr selected_;
  bool keepSelection_ = false;
  bool revealSelection_ = false;

  std::optional<Press> press_;
  std::optional<Drag> drag_;
  DragRecord dragRecord_;
  std::optional<Flick> flick_;
  std::optional<uint32_t> interruptedTick_;  // It tells when the user's input last interrupted a fling.

  std::optional<uint32_t> delimiterColor_;
  std::u16string headerClass_;
  std::u16string footerClass_;
  jGraphics* surface_ = nullptr;
  int32_t scrolled_ = 0;  // The rows have moved by this many pixels since they were drawn.
  bool dirty_ = true;     // It is set when more than their position has changed.
};

// Frees the picture that all lists scroll in. It is made again when it is needed.
void ReleaseScrollBuffer();
