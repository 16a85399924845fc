#include "controls/lists/MenuGridControl.h"

#include <algorithm>

#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "skin/cells/KeyboardCells.h"

namespace {

struct ColorAttribute {
  std::u16string_view name;
  uint32_t initial;
};
// The entries are in the order of MenuGridControl::Color.
constexpr ColorAttribute kColors[] = {
    {u"rgbBG", 0x623E0E},       {u"rgbText", 0x3C3C3C},      {u"rgbTypeText", 0xFFFFFF},  {u"rgbEditFrame", 0xFFFFFF},
    {u"rgbEditText", 0x3C3C3C}, {u"rgbMarkBG", 0xFB9728},    {u"rgbMarkFrame", 0xFFFFFF}, {u"rgbT9BG", 0xC77C38},
    {u"rgbT9Text", 0xFFFFFF},   {u"rgbSeparator", 0xB6A99A},
};

constexpr std::u16string_view kControlClass = u"control";
constexpr uint32_t kControlBackColor = 0x5FA3FC;
constexpr int32_t kControlFontSize = 14;

// Returns how many of the wanted cells fit at the minimum size. No cell is smaller than a pixel.
int32_t FittingCells(int32_t wanted, int32_t length, int32_t leastSize) {
  return std::min(wanted, length / std::max(leastSize, 1));
}

bool OverlapsAcross(const MapRect& a, const MapRect& b, int32_t key) {
  if (key == kKeyLeft || key == kKeyRight) return a.top < b.bottom && a.bottom > b.top;
  return a.left < b.right && a.right > b.left;
}

bool IsButton(const ListItem& item) { return item.styleClass == kControlClass && item.rect.right != item.rect.left; }

}  // namespace

MenuGridControl::MenuGridControl() {
  std::ranges::transform(kColors, colors_.begin(), &ColorAttribute::initial);
  RegisterCommand(u"Button_Done", [] { return true; });
}

void MenuGridControl::RegisterCommand(std::u16string_view name, Command command) {
  commands_[std::u16string(name)] = std::move(command);
}

std::optional<bool> MenuGridControl::RunCommand(std::u16string_view name) {
  const auto found = commands_.find(name);
  if (found == commands_.end()) return std::nullopt;
  return found->second();
}

// ---- The menu

GridResult MenuGridControl::LoadMenu(std::u16string_view name, bool keepHistory) {
  if (name.empty()) return GridResult::kEmptyName;
  if (!keepHistory) {
    history_.clear();
  } else if (!menuName_.empty()) {
    history_.push_back(menuName_);
  }
  return BindMenu(name);
}

GridResult MenuGridControl::BindMenu(std::u16string_view name) {
  if (name.empty()) return GridResult::kNothingToDo;
  if (!GetSkinResources().FindNode(u"menu", name)) return GridResult::kNoMenu;
  menuName_ = name;
  firstIndex_ = 0;
  return GridResult::kOk;
}

bool MenuGridControl::GoBack() {
  if (history_.empty()) return false;
  BindMenu(history_.back());
  history_.pop_back();
  Relayout();
  return true;
}

std::shared_ptr<XmlDoc> MenuGridControl::OpenMenu() const { return GetSkinResources().OpenNode(u"menu", menuName_); }

// ---- Layout

void MenuGridControl::ClearItems() {
  items_.clear();
  focused_ = activated_ = nullptr;
}

GridResult MenuGridControl::Load(const MapRect& rect, uint32_t flags) {
  if (menuName_.empty()) return GridResult::kNothingToDo;
  ClearItems();
  if ((flags & kNoLayout) || rect.IsEmpty()) return GridResult::kOk;
  rect_ = rect;
  loadFlags_ = flags;
  const auto doc = OpenMenu();
  if (!doc) return GridResult::kNoMenu;
  ReadColors(*doc);
  return LayoutMenu(*doc);
}

void MenuGridControl::ReadColors(const XmlDoc& doc) {
  for (size_t i = 0; i < colors_.size(); ++i) {
    if (const auto text = doc.GetAttr(kColors[i].name); !text.empty()) colors_[i] = ParseColorHex(text);
  }
}

GridResult MenuGridControl::LayoutMenu(XmlDoc& doc) {
  const int32_t width = rect_.right - rect_.left;
  const int32_t height = rect_.bottom - rect_.top;
  int32_t rows = doc.GetAttrInt(u"rows", 3);
  int32_t columns = doc.GetAttrInt(u"cols", 2);
  if (doc.GetAttrInt(u"fixed") == 0 && width >= height) std::swap(rows, columns);
  rows = FittingCells(rows, height, doc.GetAttrInt(u"minheight"));
  columns = FittingCells(columns, width, doc.GetAttrInt(u"minwidth"));
  ListItem defaults;
  defaults.fontSize = doc.GetAttrInt(u"fontsize");
  defaults.lang = doc.GetAttr(u"lang");
  defaults.styleClass = doc.GetAttr(u"class", u"text");
  if (!doc.Find(u"items")) return GridResult::kNoMenu;
  if (rows <= 0 || columns <= 0) return GridResult::kNothingToDo;

  const auto cellRect = [&](int32_t cell) {
    const int32_t column = cell % columns;
    const int32_t left = rect_.left + column * (width / columns);
    const int32_t top = rect_.top + cell / columns * (height / rows);
    const int32_t right = column == columns - 1 ? rect_.right : left + width / columns;
    return MapRect{left + 1, top + 1, right - 1, top + height / rows - 1};
  };
  const int32_t cells = rows * columns;
  const int32_t entries = doc.CountChildren(u"item");
  const bool paged = entries > cells && !(loadFlags_ & kNoNextPage);
  pageSize_ = paged ? cells - 1 : std::min(cells, entries);
  if (firstIndex_ >= entries) firstIndex_ = 0;
  for (int32_t cell = 0; cell < pageSize_ && doc.Find(u"item", firstIndex_ + cell); ++cell, doc.Leave()) {
    if (!doc.GetAttr(u"name").empty()) AddEntry(doc, cellRect(cell), defaults);
  }
  if (paged) {
    ListItem& next = AddItem(cellRect(cells - 1), defaults.styleClass);
    next.kind = ListItem::Kind::kNextPage;
    next.name = u"Button_Next";
    next.fontSize = defaults.fontSize;
  }
  return GridResult::kOk;
}

ListItem& MenuGridControl::AddItem(const MapRect& rect, std::u16string_view styleClass) {
  ListItem& item = items_.emplace_back();
  item.rect = rect;
  item.styleClass = styleClass;
  item.images = images_;
  const uint32_t background = SameWord(styleClass, kControlClass) ? kControlBackColor : 0;
  item.SetColors(background, background);
  return item;
}

ListItem& MenuGridControl::AddEntry(const XmlDoc& doc, const MapRect& rect, const ListItem& defaults) {
  const std::u16string_view styleClass = doc.GetAttr(u"class");
  ListItem& item = AddItem(rect, styleClass.empty() ? defaults.styleClass : styleClass);
  item.name = doc.GetAttr(u"name");
  item.text = Localize(doc.GetAttr(u"tip"));
  item.image = doc.GetAttr(u"image");
  item.lang = doc.GetAttr(u"lang", defaults.lang);
  item.subMenu = doc.GetAttr(u"submenu");
  item.nextMenu = doc.GetAttr(u"nextmenu");
  item.fontSize = doc.GetAttrInt(u"fontsize", defaults.fontSize);
  return item;
}

ListItem* MenuGridControl::AddControlItem(const XmlDoc& doc, std::optional<MapRect> rect) {
  if (!rect) {
    const auto read = [&doc](std::u16string_view name) { return std::clamp(doc.GetAttrInt(name, -1), -1, INT16_MAX); };
    const int32_t x = read(u"x"), y = read(u"y"), width = read(u"cx"), height = read(u"cy");
    if (std::min({x, y, width, height}) < 0) return nullptr;
    rect = {x, y, x + width, y + height};
  }
  ListItem defaults;
  defaults.styleClass = kControlClass;
  defaults.fontSize = kControlFontSize;
  return &AddEntry(doc, *rect, defaults);
}

// ---- Choosing

ListItem* MenuGridControl::HitTest(ScreenPoint point) {
  const auto found = std::ranges::find_if(items_, [point](const ListItem& item) { return item.Contains(point); });
  return found == items_.end() ? nullptr : &*found;
}

ControlAnswer MenuGridControl::OnItemClicked(ListItem* item) {
  if (!item) return ControlAnswer::kIgnored;
  if (item->kind == ListItem::Kind::kBack || SameWord(item->name, u"MenuBack")) {
    return GoBack() ? ControlAnswer::kUsed : ControlAnswer::kIgnored;
  }
  const bool mayLink = item->kind != ListItem::Kind::kAction;
  if (item->kind == ListItem::Kind::kNextPage) {
    firstIndex_ += pageSize_;
  } else if (mayLink && !item->subMenu.empty()) {
    LoadMenu(item->subMenu, true);
  } else if (mayLink && !item->nextMenu.empty()) {
    BindMenu(item->nextMenu);
  } else {
    if (mayLink) chosenAction_ = item->name;
    Activate(*item);
    return ControlAnswer::kActivated;
  }
  Relayout();
  return ControlAnswer::kUsed;
}

void MenuGridControl::Activate(ListItem& item) {
  SetActivatedItem(&item);
  if (!RunCommand(item.name).has_value()) OnItemAction(item);
}

void MenuGridControl::SetFocusedItem(ListItem* item) {
  focused_ = item;
  if (item) SetActive(false);
}

ControlAnswer MenuGridControl::OnMouseDown(ScreenPoint point) {
  SetControlFeedback(ControlFeedback::kKeyPressed);
  SetFocusedItem(HitTest(point));
  return focused_ ? ControlAnswer::kUsed : ControlAnswer::kIgnored;
}

ControlAnswer MenuGridControl::OnMouseMove(ScreenPoint point) {
  ListItem* item = HitTest(point);
  if (item == focused_) return ControlAnswer::kIgnored;
  SetFocusedItem(item);
  return ControlAnswer::kUsed;
}

ControlAnswer MenuGridControl::OnMouseUp(ScreenPoint point) {
  if (GetControlFeedback() == ControlFeedback::kKeyPressed) SetControlFeedback(ControlFeedback::kNone);
  const ControlAnswer answer = OnItemClicked(HitTest(point));
  SetFocusedItem(nullptr);
  return answer;
}

void MenuGridControl::MoveFocus(int32_t key) {
  if (active_ && KeyDown(key)) return;
  if (!focused_) {
    KeyDown(key);
    return;
  }
  const MapRect current = focused_->rect;
  ListItem* best = nullptr;
  for (ListItem& item : items_) {
    if (item.rect.IsEmpty() || item.rect == current || !OverlapsAcross(item.rect, current, key)) continue;
    if (!best || ArrowNeighbourLess(current, key, item.rect, best->rect)) best = &item;
  }
  if (!best) return;
  // A move that would wrap goes to the derived control's selection first.
  edgeLatch_ = (key == kKeyUp && (edgeLatch_ || best->rect.top >= current.top) && SelectPrevious()) ||
               (key == kKeyDown && (edgeLatch_ || best->rect.top <= current.top) && SelectNext());
  SetFocusedItem(edgeLatch_ ? nullptr : best);
}

// ---- Painting

std::shared_ptr<jBitmap> MenuGridControl::FindImage(std::u16string_view name) const {
  return images_ && !name.empty() ? images_->GetImage(name) : nullptr;
}

// Returns the menu's own style class, or else that of all menus.
const CellStyle* MenuGridControl::FindStyle(std::u16string_view suffix) const {
  const CellStyle* own = LayoutStyles::Find(u"list_" + menuName_, suffix);
  return own ? own : LayoutStyles::Find(u"list", suffix);
}

void MenuGridControl::Paint(const MapRect& rect, jGraphics& target) {
  PaintBackground(rect, target);
  PaintItems(rect, target);
}

void MenuGridControl::PaintBackground(const MapRect& rect, jGraphics& target) const {
  constexpr int32_t kOpaque = 256;
  const CellStyle* style = FindStyle({});
  if (!style) return;
  const auto image = FindImage(style->bgImage);
  if (!image) {
    if (const CellStyle* background = FindStyle(u"_bg")) background->DrawBackground(rect, target);
  } else if (style->bgMode == ImageMode::kDirect) {
    DrawBitmap(target, rect.left, rect.top, *image);
  } else {
    DrawBitmapInRect(target, rect, *image, style->bgImageAlpha > 0 ? std::min(style->bgImageAlpha, kOpaque) : kOpaque);
  }
}

void MenuGridControl::PaintItems(const MapRect& rect, jGraphics& target, std::u16string_view filter) const {
  bool hasBand = false;
  for (const ListItem& item : items_) {
    if (filter == u"sel_btn_draw" ? &item != focused_ : !filter.empty() && item.styleClass != filter) continue;
    if (IsButton(item) && !hasBand) {
      hasBand = true;
      const int32_t top = item.rect.top;
      if (const CellStyle* band = FindStyle(u"_header"))
        band->DrawBackground({0, top, rect.right, rect.bottom}, target);
      if (const auto line = FindImage(u"@menu_line_down")) DrawBitmap(target, 0, top - line->GetHeight(), *line);
    }
    item.Paint(&item == focused_, {}, target, menuName_);
    if (const auto delimiter = IsButton(item) ? FindImage(u"@menu_delimiter") : nullptr) {
      DrawBitmap(target, item.rect.right, (item.rect.top + item.rect.bottom - delimiter->GetHeight()) / 2, *delimiter);
    }
  }
}
