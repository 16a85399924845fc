// Shows one menu of the skin as a grid of items, in pages when it has more entries than cells.
//
// The grid follows "submenu" and "nextmenu" links by itself, runs the commands that were registered by name, and keeps
// one focused item, which the pointer and the arrow keys move. An owner sets the images, calls LoadMenu and then Load.
// It keeps nothing of the skin's documents, so they may be loaded anew at any time. Core thread only.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "controls/keyboard/TrControl.h"
#include "controls/lists/ListItem.h"

class XmlDoc;

enum class GridResult : uint8_t {
  kOk,
  kNothingToDo,
  kNoMenu,  // The skin has no menu of that name, or the menu has no items.
  kEmptyName,
};

class MenuGridControl : public TrControl {
public:
  // The flags of Load.
  static constexpr uint32_t kNoLayout = 1;
  static constexpr uint32_t kNoNextPage = 2;

  // The colours of the text-entry look, which a menu may set.
  enum Color { kBG, kText, kTypeText, kEditFrame, kEditText, kMarkBG, kMarkFrame, kT9BG, kT9Text, kSeparator };

  // True when it handled the command.
  using Command = std::function<bool()>;

  MenuGridControl();
  MenuGridControl(const MenuGridControl&) = delete;
  MenuGridControl& operator=(const MenuGridControl&) = delete;

  void SetImageContainer(ImageContainer* images) { images_ = images; }
  void RegisterCommand(std::u16string_view name, Command command);

  // ---- The menu. Binding lays nothing out, and a failure leaves the previous menu bound.
  GridResult LoadMenu(std::u16string_view name, bool keepHistory = false);
  GridResult BindMenu(std::u16string_view name);
  // False when the history is empty.
  bool GoBack();
  const std::u16string& GetMenuName() const { return menuName_; }
  uint32_t GetColor(Color color) const { return colors_[color]; }

  // ---- The items. Pointers to them hold until the next layout.
  virtual GridResult Load(const MapRect& rect, uint32_t flags);
  virtual GridResult Relayout() { return Load(rect_, loadFlags_); }
  void ClearItems();
  const std::deque<ListItem>& GetItems() const { return items_; }
  virtual ListItem* HitTest(ScreenPoint point);
  // kUsed: the grid turned to another page or menu.
  ControlAnswer OnItemClicked(ListItem* item);
  const std::u16string& GetChosenAction() const { return chosenAction_; }

  // ---- Keys
  void MoveFocus(int32_t key);
  virtual void OnKeyPress(char16_t) {}
  // While the control is active, a derived control's own selection takes the arrow keys.
  void SetActive(bool active) { active_ = active; }
  bool IsActive() const { return active_; }

  // ---- Painting
  void Paint(const MapRect& rect, jGraphics& target) override;
  void PaintBackground(const MapRect& rect, jGraphics& target) const;
  // A filter is a style class, or "sel_btn_draw" for the focused item.
  void PaintItems(const MapRect& rect, jGraphics& target, std::u16string_view filter = {}) const;
  MapRect GetUpdateRect() const override { return rect_; }

  ControlAnswer OnMouseDown(ScreenPoint point) override;
  ControlAnswer OnMouseMove(ScreenPoint point) override;
  ControlAnswer OnMouseUp(ScreenPoint point) override;
  ListItem* GetFocusedItem() const override { return focused_; }
  void SetFocusedItem(ListItem* item) override;
  ListItem* GetActivatedItem() const override { return activated_; }
  void SetActivatedItem(ListItem* item) override { activated_ = item; }

protected:
  // An item was chosen that is no command.
  virtual void OnItemAction(ListItem&) {}
  // A derived control with a selection of its own answers true when it took the key or moved the selection.
  virtual bool KeyDown(int32_t /*key*/) { return false; }
  virtual bool SelectPrevious() { return false; }
  virtual bool SelectNext() { return false; }

  // Empty when there is no command of that name.
  std::optional<bool> RunCommand(std::u16string_view name);
  // The document of the bound menu with its cursor on the menu, or null.
  std::shared_ptr<XmlDoc> OpenMenu() const;
  // Appends the element under the cursor as a button. Without a rectangle the element must give its own, else null.
  ListItem* AddControlItem(const XmlDoc& doc, std::optional<MapRect> rect);
  std::shared_ptr<jBitmap> FindImage(std::u16string_view name) const;

private:
  void ReadColors(const XmlDoc& doc);
  GridResult LayoutMenu(XmlDoc& doc);
  ListItem& AddItem(const MapRect& rect, std::u16string_view styleClass);
  ListItem& AddEntry(const XmlDoc& doc, const MapRect& rect, const ListItem& defaults);
  void Activate(ListItem& item);
  const CellStyle* FindStyle(std::u16string_view suffix) const;

  ImageContainer* images_ = nullptr;
  std::map<std::u16string, Command, std::less<>> commands_;
  std::array<uint32_t, kSeparator + 1> colors_;

  std::u16string menuName_;
  std::vector<std::u16string> history_;  // The last name is the most recent.
  int32_t firstIndex_ = 0;               // The entry that the first cell shows.
  int32_t pageSize_ = 0;

  MapRect rect_;
  uint32_t loadFlags_ = 0;
  std::deque<ListItem> items_;  // Row by row, and then the buttons.
  ListItem* focused_ = nullptr;
  ListItem* activated_ = nullptr;
  std::u16string chosenAction_;
  bool active_ = false;
  bool edgeLatch_ = false;  // The last arrow went to the derived control's selection, and so will the next.
};
