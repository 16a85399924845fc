#include "../SmallSkin.h"
#include "controls/lists/ButtonBarControl.h"

namespace {

class MenuGrid : public SmallSkin {
protected:
  GridResult Load(const std::u16string& attributes, MapRect rect, uint32_t flags = 0, const std::u16string& bar = {}) {
    AddSkin(u"<menu name='m'" + attributes +
            uR"(><items><item name='a'/><item name='b' submenu='sub'/>
      <item name='c' nextmenu='sub'/><item name='d'/><item name='e'/><item name='f'/><item name='g'/></items>)" +
            bar +
            uR"(</menu><menu name='sub'><items><item name='menuback'/></items></menu>
      <controlbuttons name='shared'><item name='X'/><item name='H' hidden='1'/><item name='Y'/></controlbuttons>)");
    grid.LoadMenu(u"m");
    return grid.Load(rect, flags);
  }
  std::u16string Names() const {
    std::u16string names;
    for (const ListItem& item : grid.GetItems()) names += item.name == u"Button_Next" ? u">" : item.name;
    return names;
  }
  ControlAnswer Click(size_t index) {
    const MapRect rect = grid.GetItems()[index].rect;
    grid.OnMouseDown({rect.left + 1, rect.top + 1});
    return grid.OnMouseUp({rect.left + 1, rect.top + 1});
  }

  static constexpr MapRect kUpright = {0, 0, 100, 120};
  ButtonBarControl grid;
};

TEST_F(MenuGrid, TheShapeFollowsTheMenuAndTheRectangle) {
  const struct {
    std::u16string attributes;
    MapRect rect;
    std::u16string names;
    MapRect last;
  } cases[] = {
      {u"", kUpright, u"abcde>", {51, 81, 99, 119}},
      {u"", {0, 0, 100, 90}, u"abcde>", {67, 46, 99, 89}},
      {u" fixed='1'", {0, 0, 100, 90}, u"abcde>", {51, 61, 99, 89}},
      {u" minheight='50'", kUpright, u"abc>", {51, 61, 99, 119}},
      {u" rows='4'", kUpright, u"abcdefg", {1, 91, 49, 119}},
      {u" rows='2000000000' cols='2000000000'", kUpright, u"abcdefg", {7, 1, 6, 0}},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(Load(test.attributes, test.rect), GridResult::kOk);
    EXPECT_EQ(Names(), test.names);
    EXPECT_EQ(grid.GetItems().back().rect, test.last);
  }
  Load(u"", kUpright, MenuGridControl::kNoNextPage);
  EXPECT_EQ(Names(), u"abcdef");
  EXPECT_EQ(Load(u" rows='0'", kUpright), GridResult::kNothingToDo);
  EXPECT_EQ(grid.LoadMenu(u"missing"), GridResult::kNoMenu);
}

TEST_F(MenuGrid, ClicksTurnPagesFollowLinksAndChoose) {
  Load(u"", kUpright);
  for (const auto& [index, names] : {std::pair{5u, u"fg>"}, {2, u"abcde>"}, {1, u"menuback"}, {0, u"abcde>"}}) {
    EXPECT_EQ(Click(index), ControlAnswer::kUsed);
    EXPECT_EQ(Names(), names);
  }
  int runs = 0;
  grid.RegisterCommand(u"d", [&] { return ++runs; });
  EXPECT_EQ(Click(3), ControlAnswer::kActivated);
  EXPECT_EQ(grid.GetChosenAction(), u"d");
  EXPECT_EQ(runs, 1);
  Click(2);
  EXPECT_EQ(Click(0), ControlAnswer::kIgnored);  // A next menu has no way back.
}

TEST_F(MenuGrid, ArrowsWrapWithinARowOrColumn) {
  Load(u"", kUpright);
  grid.OnMouseDown({10, 10});
  for (const auto& [key, name] : {std::pair{kKeyUp, u"e"}, {kKeyDown, u"a"}, {kKeyLeft, u"b"}, {kKeyDown, u"d"}}) {
    grid.MoveFocus(key);
    EXPECT_EQ(grid.GetFocusedItem()->name, name);
  }
}

TEST_F(MenuGrid, ItemsArePaintedInTheClassOfTheirMenuAndState) {
  for (const auto& [name, color] : {std::pair{u"text", 0xFFu}, {u"text_sel", 0xFF00}, {u"m_text_sel", 0xFF0000}}) {
    CellStyle style;
    style.fill = CellStyle::Fill::kSolid;
    style.bgColor = color;
    LayoutStyles::Register(name, style);
  }
  Load(u"", kUpright);
  grid.OnMouseDown({10, 10});
  grid.Paint(kUpright, *surface);
  EXPECT_EQ(surface->GetRow(10)[10], ColorToPixel(0xFF0000));
  EXPECT_EQ(surface->GetRow(10)[60], ColorToPixel(0xFF));
}

TEST_F(MenuGrid, TheBarSharesItsWidthAmongTheButtonsThatShow) {
  SetScreen(240, 320);
  SetDialogClientArea({});
  Load(u"", GetScreenRect(), 0, u"<controlbuttons ref='shared'><item name='O'/></controlbuttons>");
  EXPECT_EQ(Names(), u"abcde>XHY");
  EXPECT_EQ(grid.GetItems().back().rect, (MapRect{120, 289, 240, 320}));
  EXPECT_LT(grid.GetItems()[5].rect.bottom, 289);
  EXPECT_TRUE(grid.IsBarButton(grid.GetItems().back()));
  const std::pair<std::u16string, std::u16string> bars[] = {
      {u"<controlbuttons ref='shared' forced='1'><item name='O'/></controlbuttons>", u"abcde>O"},
      {u"<controlbuttons ref='missing'><item name='O'/></controlbuttons>", u"abcde>O"},
      {u"<controlbuttons><item name='O' hidden='1'/></controlbuttons>", u"abcde>"}};
  for (const auto& [bar, names] : bars) {
    Load(u"", GetScreenRect(), 0, bar);
    EXPECT_EQ(Names(), names);
  }
}

}  // namespace
