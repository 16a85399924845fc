// One node of a layout: the tree of boxes that the skin describes for a screen, a panel, a list's row or a keyboard.
//
// A cell has a name, a style class, a size in pixels or as a share of its parent, and children. This base class lays
// its children over each other and draws nothing. Layout and refresh are lazy: setters clear a flag, and Paint catches
// up. Rectangles are in pixels of the screen.
//
// Cells are always made with std::make_shared. A parent owns its children; parent and host are held weakly, and a cell
// in a tree has the host of the tree's root. Handlers may change or drop the tree while it is walked. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "skin/cells/CellHost.h"

class LayoutCell;
class ListItemBase;
class TextCell;
class XmlDoc;
class jGraphics;
struct CellStyle;

using CellPtr = std::shared_ptr<LayoutCell>;

// "120" is pixels, "50%" a share of the parent, "50#" a share of the root. A negative size asks for the room left over.
struct SizeSpec {
  enum class Unit { kPixels, kOfParent, kOfRoot };
  Unit unit = Unit::kOfParent;
  float value = -1;
};
SizeSpec ParseSizeSpec(std::u16string_view text);

enum class VisitStep { kDescend, kFound, kSkip };

class CellVisitor {
public:
  virtual ~CellVisitor() = default;
  virtual VisitStep Enter(LayoutCell& /*cell*/) { return VisitStep::kDescend; }
  // Runs after the cell's children, when none of them was found. True makes the cell the result.
  virtual bool Leave(LayoutCell& /*cell*/) { return false; }
};

class LayoutCell : public std::enable_shared_from_this<LayoutCell> {
public:
  // Either may be null. The cell knows its parent from now on, but is not among its children before AppendChild.
  LayoutCell(CellHost* host, LayoutCell* parent);
  virtual ~LayoutCell();
  LayoutCell(const LayoutCell&) = delete;
  LayoutCell& operator=(const LayoutCell&) = delete;

  // ---- Loading
  // Loads the cell from the skin's layout of exactly this name. False when there is none, or when its "ref" fails.
  bool LoadLayout(std::u16string_view name);
  // The cursor stands on the cell's element, before and after. Only the children that have the first child's tag are
  // loaded. Rings of "ref", and trees of absurd depth or size, are cut off.
  virtual bool LoadFromXml(XmlDoc& doc);

  // ---- The tree
  const std::u16string& GetName() const { return name_; }
  void SetName(std::u16string_view name) { name_ = name; }
  CellHost* GetHost() const;
  void SetHost(CellHost* host);  // It counts while the cell has no parent.
  LayoutCell* GetParent() const { return parentAlive_.expired() ? nullptr : parent_; }
  const std::vector<CellPtr>& GetChildren() const { return children_; }
  // Both take the child away from the parent that it had.
  void AppendChild(CellPtr child) { InsertChild(SIZE_MAX, std::move(child)); }
  void InsertChild(size_t position, CellPtr child);
  void RemoveFromParent();
  // The first cell of this name in any case, this one included; null when there is none.
  CellPtr FindByName(std::u16string_view name);
  template <class Cell>
  std::shared_ptr<Cell> Find(std::u16string_view name) {
    return std::dynamic_pointer_cast<Cell>(FindByName(name));
  }
  // Both answer the cell that was found. The reverse walk meets the topmost child first, as hit tests need it.
  virtual CellPtr Visit(CellVisitor& visitor);
  virtual CellPtr VisitReverse(CellVisitor& visitor);
  // Calls the function with this cell and each cell below it.
  template <class Function>
  void ForEachCell(Function function);
  virtual TextCell* AsTextCell() { return nullptr; }

  // The item that fills the cell and hears its taps, in a list.
  const std::shared_ptr<ListItemBase>& GetHandler() const { return handler_; }
  void SetHandler(std::shared_ptr<ListItemBase> handler) { handler_ = std::move(handler); }

  // ---- Style. Each is null when the palette has no such class.
  const std::u16string& GetClassName() const { return className_; }
  const CellStyle* GetStyleClass() const;
  const CellStyle* GetSelectedStyle() const;
  const CellStyle* GetDisabledStyle() const;

  // ---- The box, from the outside in
  const MapRect& GetFullRect() const { return fullRect_; }        // As the parent placed it.
  const MapRect& GetMarginRect() const { return marginRect_; }    // Inside the margins: what can be hit.
  const MapRect& GetBorderRect() const { return borderRect_; }    // Inside the border.
  const MapRect& GetContentRect() const { return contentRect_; }  // Inside the padding: what is painted.
  int32_t GetWidth() const { return fullRect_.right - fullRect_.left; }
  int32_t GetHeight() const { return fullRect_.bottom - fullRect_.top; }
  void SetSizeSpecs(SizeSpec width, SizeSpec height);
  // The size that the cell asks for; negative when it takes what is left.
  int32_t ResolveWidth() const;
  int32_t ResolveHeight() const;
  void Resize(int32_t width, int32_t height);
  void ResizeToOwnSize() { Resize(ResolveWidth(), ResolveHeight()); }
  void MoveTo(ScreenPoint origin);
  // Moves the cell and everything below it as they are, without a new layout and without marking anything dirty.
  void Offset(int32_t dx, int32_t dy);

  // ---- State
  bool IsVisible() const { return visible_; }
  bool IsEnabled() const { return enabled_; }
  bool IsSelected() const { return selected_; }  // Highlighted: the current row, or a key that is switched on.
  bool IsPressed() const { return pressed_; }    // Under the finger, or in focus.
  void SetVisible(bool visible);
  void SetEnabled(bool enabled);
  void SetSelected(bool selected);
  void SetPressed(bool pressed);
  void SetInputLock(bool locked) { inputLocked_ = locked; }
  // True when the cell is locked, hidden or disabled, or an ancestor is locked or hidden.
  bool IsInputBlocked() const;
  // Shows the cell and clears its highlight and its lazy flags. It stays enabled and locked as it was.
  virtual void ResetState(bool recursive);
  // Neither the cell nor any below it is selected or pressed afterwards.
  virtual void ClearHighlight();

  // ---- Painting
  // Lays out, refreshes and draws the visible cells of the tree, parents first.
  void Paint(const MapRect& clip, jGraphics& g);
  bool IsLaidOut() const { return laidOut_; }
  bool IsRefreshed() const { return refreshed_; }
  void RequestLayout() { laidOut_ = false; }
  void RequestRefresh() { refreshed_ = false; }
  // Adds the cell to the host's dirty rectangle.
  void Invalidate() const;
  virtual bool Layout();
  virtual void LayoutChildren();
  virtual void Refresh();
  virtual void Draw(const MapRect& /*clip*/, jGraphics& /*g*/) {}

  // ---- Input. Those that answer say whether they took the event.
  // The step of a hit test: it descends into a visible, enabled cell that holds the point.
  VisitStep HitTestEnter(ScreenPoint point) const;
  virtual bool IsSelectable() const { return false; }  // A press selects it.
  virtual bool HasAction() const { return false; }     // It can have the focus.
  virtual bool OnPointerDown(ScreenPoint) { return false; }
  virtual bool OnPointerUp(ScreenPoint) { return false; }
  // A drag begins at the point. The cell that takes it gets TrackPointer for each move and Drop at the end.
  virtual bool OnPointerMove(ScreenPoint) { return false; }
  virtual void TrackPointer(ScreenPoint) {}
  virtual void Drop(ScreenPoint) {}
  // The cell under the dragging finger, which is to have the focus.
  virtual CellPtr GetTrackedChild() { return nullptr; }
  // The cell is pressed or clicked by a key.
  virtual bool OnRelease(CellEvent) { return false; }
  virtual void OnChar(char16_t /*code*/, bool /*replace*/) {}
  // Offers the event to HandleAction of this cell, then of each ancestor, then to the host.
  bool BubbleAction(CellEvent event, LayoutCell& sender);
  virtual bool HandleAction(CellEvent, LayoutCell& /*sender*/) { return false; }

protected:
  // A cell that paints its children itself, in Draw, overrides this with nothing.
  virtual void PaintChildren(const MapRect& clip, jGraphics& g);
  virtual void OnPressedChanged(bool) {}
  virtual void OnSelectedChanged(bool) {}
  virtual void OnVisibleChanged(bool) {}
  virtual void OnChildVisibleChanged() {}
  // Loads a new child from the element under the cursor and appends it. False when the layout has grown too large.
  bool LoadChild(CellPtr child, XmlDoc& doc);

  // A list may move cells in and out by itself; those that it keeps elsewhere still know it as their parent.
  std::vector<CellPtr> children_;
  bool laidOut_ = false;
  bool refreshed_ = false;

private:
  void SetParent(LayoutCell* parent);
  void PlaceBox(ScreenPoint origin, int32_t width, int32_t height);
  int32_t ResolveSize(SizeSpec spec, int32_t (LayoutCell::*extent)() const) const;
  void LoadChildren(XmlDoc& doc);
  CellPtr Walk(CellVisitor& visitor, bool reverse);

  LayoutCell* parent_ = nullptr;
  std::weak_ptr<LayoutCell> parentAlive_;
  std::weak_ptr<CellHost> host_;
  std::shared_ptr<ListItemBase> handler_;
  std::u16string name_;
  std::u16string className_;
  SizeSpec widthSpec_;
  SizeSpec heightSpec_;
  MapRect fullRect_;
  MapRect marginRect_;
  MapRect borderRect_;
  MapRect contentRect_;
  bool visible_ = true;
  bool enabled_ = true;
  bool selected_ = false;
  bool pressed_ = false;
  bool inputLocked_ = false;
};

template <class Function>
void LayoutCell::ForEachCell(Function function) {
  struct Each : CellVisitor {
    explicit Each(Function& call) : call(call) {}
    VisitStep Enter(LayoutCell& cell) override {
      call(cell);
      return VisitStep::kDescend;
    }
    Function& call;
  } each(function);
  Visit(each);
}
