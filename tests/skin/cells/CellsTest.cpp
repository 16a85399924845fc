// Loading, placing and tapping cells.
#include <gtest/gtest.h>

#include "skin/cells/ListItemBase.h"
#include "skin/cells/PanelCells.h"
#include "skin/cells/RowCells.h"
#include "support/TestSkin.h"

namespace {

struct Cells : testing::Test, TestSkin {
  Cells() : TestSkin(nullptr, 300, 200) {}

  void ShowCells(const std::u16string& cells) {
    ASSERT_TRUE(Add(u"<layout name='test'>" + cells + u"</layout>"));
    ASSERT_TRUE(Show(u"test"));
  }
  // "left,top,width,height" of the cells with these one-letter names.
  std::string Places(std::u16string_view names) {
    std::string places;
    for (const char16_t& name : names) {
      const auto [left, top, right, bottom] = Cell({&name, 1}).GetFullRect();
      places += (std::ostringstream() << left << ',' << top << ',' << right - left << ',' << bottom - top << ' ').str();
    }
    return places;
  }
  int CountCells() {
    int count = 0;
    root->ForEachCell([&count](LayoutCell&) { ++count; });
    return count;
  }
};

TEST_F(Cells, PanelsAndTablesPlaceTheirChildren) {
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"<VerticalPanel><ImageLabel name='a' height='-1' width='80'/><ImageLabel name='b' height='99'/>"
       u"<ImageLabel name='c' height='-1' width='50%'/></VerticalPanel>",
       "110,0,80,50 0,50,300,99 75,149,150,51 "},
      {u"<HorizontalPanel width='201'><ImageLabel name='a' width='-1' height='5'/><ImageLabel name='b' width='10#'/>"
       u"<ImageLabel name='c' width='-100%'/></HorizontalPanel>",
       "0,0,85,200 85,0,30,200 115,0,86,200 "},
      {u"<table><tr height='30'><td name='a' width='25%'/><td name='b' width='-1'/></tr><tr height='50%'/>"
       u"<tr height='1'><td name='c'/></tr></table>",
       "0,0,75,30 75,0,300,30 0,130,300,200 "},
      {u"<ImageLabel name='a' class='BOX'><ImageLabel name='b' width='-1' height='-1'/><ImageLabel "
       u"name='c'/></ImageLabel>",
       "0,0,300,200 7,7,286,186 7,7,300,200 "}};
  Add(u"<layout name='marker'/><palette name='default'><class name='box' margins='1' border='2' "
      u"padding='4'/></palette>");
  for (const auto& [cells, places] : cases) {
    ShowCells(cells);
    EXPECT_EQ(Places(u"abc"), places);
  }
}

TEST_F(Cells, AHiddenChildLeavesItsRoomToTheOthers) {
  ShowCells(
      u"<VerticalPanel><ImageLabel name='a' height='50' invoke='a'/><ImageLabel name='b' "
      u"height='-1'/></VerticalPanel>");
  Cell(u"a").SetVisible(false);
  Tap(u"a");
  EXPECT_EQ(Places(u"b"), "0,0,300,200 ");
  EXPECT_EQ(heard, u"");
}

TEST_F(Cells, AReferenceLoadsUnderTheOwnChildrenAndOnlyTheFirstTagCounts) {
  Add(u"<layout name='part' class='lent'><ImageLabel name='a' height='10'/></layout>");
  ShowCells(
      u"<VerticalPanel name='p' ref='part'><HorizontalPanel name='b' height='10'/><ImageLabel name='ignored'/>"
      u"<HorizontalPanel name='c' height='10'/></VerticalPanel><VerticalPanel name='d'/>");
  EXPECT_EQ(Places(u"abcd"), "0,0,300,10 0,10,300,10 0,20,300,10 0,0,300,200 ");
  EXPECT_EQ(Cell(u"P").GetClassName(), u"lent");
  EXPECT_FALSE(root->FindByName(u"ignored"));
}

TEST_F(Cells, AButtonSendsItsPressAndItsClick) {
  Add(u"<stringtable><table><string name='key' value='zoom'/><string name='unset' value=''/></table></stringtable>");
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"invoke='go'", u"+go go +go go "}, {u"invoke='@key'", u"+zoom zoom +zoom zoom "},
      {u"invoke='@unset'", u"+  +  "},     {u"invoke='skip_invoke'", u""},
      {u"invoke='go_hidden'", u""},        {u"invoke='go' toggle='1'", u"+go go "}};
  for (const auto& [attributes, events] : cases) {
    ShowCells(std::u16string(u"<VerticalPanel ") + attributes + u"><ImageLabel name='inside'/></VerticalPanel>");
    heard.clear();
    Tap(u"inside");
    Tap(u"inside");
    EXPECT_EQ(heard, events);
  }
}

TEST_F(Cells, ACellSurvivesItsParentAndItsHost) {
  CellPtr kept;
  {
    struct : CellHost {
      LayoutCell* GetRootCell() override { return nullptr; }
      void AddDirtyRect(const MapRect&) override {}
      bool OnCellEvent(CellEvent, LayoutCell&) override { return true; }
    } host;
    const auto parent = std::make_shared<LayoutCell>(&host, nullptr);
    parent->AppendChild(kept = std::make_shared<TextCell>(&host, nullptr));
    EXPECT_TRUE(kept->BubbleAction(CellEvent::kClick, *kept));
  }
  EXPECT_FALSE(kept->GetParent());
  EXPECT_FALSE(kept->BubbleAction(CellEvent::kClick, *kept));
}

TEST_F(Cells, PartsOfARowTakeTapsButNoDrags) {
  struct List : VerticalPanel, RowList {
    using VerticalPanel::VerticalPanel;
    void SetPressedRow(RowCell*) override {}
    bool EndPressOnPart(RowCell&) override { return still; }
    void SetCurrentRow(RowCell&) override {}
    bool still = true;
  };
  struct Item : ListItemBase {
    void Fill(LayoutCell& row) override { row.Find<TextCell>(u"largeText")->SetText(std::u16string(taps, u'x')); }
    void OnAction(LayoutCell&) override { ++taps; }
    size_t taps = 0;
  };
  ShowCells(u"");
  Add(u"<layout name='row'><HorizontalPanel><ImageLabel name='largeText' type='text' width='-1'/>"
      u"<ImageLabel name='action' width='40'/></HorizontalPanel></layout>");
  const auto list = std::make_shared<List>(this, root.get());
  const auto row = std::make_shared<ListRowCell>(this, list.get());
  ASSERT_TRUE(row->LoadLayout(u"row"));
  row->SetHandler(std::make_shared<Item>());
  list->AppendChild(row);
  root->AppendChild(list);
  Paint();

  Tap(u"action");
  Tap(u"action");
  Tap(u"largeText");
  list->still = false;
  Tap(u"action");
  EXPECT_EQ(Cell(u"largeText").GetText(), u"xx");
  EXPECT_TRUE(Cell(u"largeText").IsSelected());
}

// ---- Damaged and hostile skins

TEST_F(Cells, RingsAndMissingLayoutsLeaveTheirCellEmpty) {
  Add(u"<layout name='self' ref='self'/><layout name='a'><ImageLabel ref='b'/><ImageLabel ref='b'/></layout>"
      u"<layout name='b'><table ref='a'/></layout>");
  EXPECT_FALSE(Show(u"self"));
  EXPECT_FALSE(Show(u"missing"));
  ShowCells(u"<VerticalPanel ref='a'/><VerticalPanel ref='missing'/><VerticalPanel name='good' invoke='go'/>");
  EXPECT_EQ(CountCells(), 8);
  Tap(u"good");
  EXPECT_EQ(heard, u"+go go ");
}

TEST_F(Cells, LayoutsThatMultiplyOrNestWithoutEndAreCutOff) {
  std::u16string layouts, deep;
  for (char16_t name = u'A'; name < u'Z'; ++name) {
    layouts += std::u16string(u"<layout name='") + name + u"'>";
    for (int i = 0; i < 8; ++i)
      layouts += std::u16string(u"<table ref='") + char16_t(name + 1) + u"'><tr><td/></tr></table>";
    layouts += u"</layout>";
  }
  for (int i = 0; i < 200; ++i) deep = u"<VerticalPanel>" + deep + u"</VerticalPanel>";
  ASSERT_TRUE(Add(layouts + u"<layout name='deep'>" + deep + u"</layout>"));
  Show(u"A");
  EXPECT_LE(CountCells(), 4000);
  Show(u"deep");
  EXPECT_LE(CountCells(), 64);
  ShowCells(u"<ImageLabel name='next'/>");
  EXPECT_EQ(CountCells(), 2) << "The next layout has its whole allowance again.";
}

TEST_F(Cells, AbsurdSizesStayWithinBounds) {
  for (const std::u16string size : {u"1e38", u"-1e38", u"99999999999%", u"nan", u"inf#", u"", u"wide"}) {
    const std::u16string cell = u" width='" + size + u"' height='" + size + u"' bgcolor='#FFFFFF' border='1'";
    ShowCells(u"<VerticalPanel" + cell + u"><HorizontalPanel" + cell + u"><table" + cell + u"><tr" + cell + u"><td" +
              cell + u"/></tr></table></HorizontalPanel></VerticalPanel>");
    root->ForEachCell([](LayoutCell& each) {
      EXPECT_TRUE(each.GetWidth() >= 0 && each.GetWidth() <= 32768 && each.GetHeight() >= 0 &&
                  each.GetHeight() <= 32768);
    });
  }
}

}  // namespace
