#include "../SmallSkin.h"
#include "TrUtils/text/Format.h"
#include "controls/lists/CellFactory.h"
#include "controls/lists/ScrollListElement.h"
#include "skin/cells/ListItemBase.h"
#include "support/Allocations.h"

namespace {

// Each row has a colour of its own, and reports its number when it is chosen.
struct Numbers : ListDataSource {
  struct Item : ListItemBase {
    Item(Numbers& source, int number) : source(source), number(number) {}
    void Fill(LayoutCell& row) override {
      row.Find<TextCell>(u"color")->SetAttribute(u"bgcolor", FormatWide(u"#%06x", number * 0x132F58 & 0xFFFFFF));
    }
    void OnReturn(LayoutCell&) override { source.chosen.push_back(number); }
    Numbers& source;
    int number;
  };
  int GetCount() const override { return count; }
  std::shared_ptr<ListItemBase> CreateItem(int row) override { return ++made, std::make_shared<Item>(*this, row); }

  int count = 500;
  int made = 0;
  std::vector<int> chosen;
};

// Five rows are in view, one every 20 pixels.
class ScrollList : public SmallSkin, public FrameSink {
protected:
  ScrollList() {
    AddSkin(
        uR"(<layout name='page'><ScrollList name='list' class='plain' delimiterColor='#808080'/></layout>
                <layout name='Row' height='19'><ImageLabel name='color' width='50%'/></layout>)");
    CellStyle plain;
    plain.fill = CellStyle::Fill::kSolid;
    plain.bgColor = 0x204060;
    LayoutStyles::Register(u"plain", plain);
    GetCoreContext().frameSink = this;
    Show(u"page");
    list = keyboard->Find<ScrollListElement>(u"list");
    list->SetItemFactory(std::make_shared<CellFactory>(u"Row"));
    Fill(500);
  }

  bool Present(jGraphics&, const MapRect&) override {
    if (++frames == pressAtFrame) AddSystemMessage(SystemMessageId::kMouseDown, 50, 50);
    return true;
  }
  void Fill(int count) {
    source->count = count;
    source->made = 0;
    list->SetSource(source);
    Paint();
  }
  // How many pixels of the list lie above the view.
  int Position() const { return list->GetFirstVisibleIndex() * 20 - list->GetChildren().front()->GetFullRect().top; }
  void Slide(int from, int to) {
    Down({50, from});
    for (int step = 1; step <= 4; ++step) clock.Advance(20), Move({50, from + (to - from) * step / 4});
  }
  void Drag(int from, int to) { Slide(from, to), clock.Advance(2000), Up({50, to}); }
  void Flick(int from, int to) { Slide(from, to), Up({50, to}), keyboard->OnTimer(), Paint(); }
  std::vector<uint16_t> Pixels() const { return {surface->GetRow(0), surface->GetRow(surface->GetHeight())}; }

  std::shared_ptr<Numbers> source = std::make_shared<Numbers>();
  std::shared_ptr<ScrollListElement> list;
  int frames = 0;
  int pressAtFrame = 0;
};

TEST_F(ScrollList, TheFirstTapSelectsAndTheSecondChooses) {
  Tap({50, 50});
  EXPECT_EQ(list->GetSelectedIndex(), 2);
  EXPECT_TRUE(source->chosen.empty());
  Down({50, 50}), clock.Advance(50), Move({50, 56}), clock.Advance(200), Up({50, 56});
  EXPECT_EQ(source->chosen, std::vector{2});

  Down({50, 50}), clock.Advance(4), Up({50, 50});
  Down({50, 50}), clock.Advance(50), Move({50, 57}), clock.Advance(200), Up({50, 57});
  EXPECT_EQ(source->chosen, std::vector{2});

  Down({50, 10}), clock.Advance(200);
  EXPECT_FALSE(keyboard->OnTimer());
  clock.Advance(1);
  EXPECT_TRUE(keyboard->OnTimer());
  EXPECT_EQ(list->GetSelectedIndex(), 0);
}

TEST_F(ScrollList, RowsFollowTheFingerAndSnapBackFromBothEnds) {
  Slide(10, 90);
  EXPECT_EQ(Position(), -20);
  Up({50, 90});
  EXPECT_EQ(Position(), 0);
  Drag(90, 18);
  EXPECT_EQ(Position(), 72);
  EXPECT_LT(source->made, 12);
  EXPECT_EQ(list->GetSelectedIndex(), ScrollListElement::kNone);

  Fill(7);
  Slide(90, 10);
  EXPECT_EQ(Position(), 39 + 20);
  Up({50, 10});
  EXPECT_EQ(Position(), 39);
  EXPECT_FALSE(list->IsFlinging());

  Fill(3);
  Slide(50, 10);
  EXPECT_EQ(Position(), 0);
}

TEST_F(ScrollList, AFlingGlidesOnUntilItsEndAPressOrTheEndOfTheList) {
  Flick(90, 10);
  const int wholeWay = Position();
  EXPECT_GT(wholeWay, 800);
  EXPECT_GT(frames, 100);

  Flick(10, 90), Flick(10, 90);
  EXPECT_EQ(Position(), 0);

  frames = 0, pressAtFrame = 5;
  Flick(90, 10);
  EXPECT_EQ(frames, 5);
  EXPECT_LT(Position(), wholeWay / 3);
  Tap({50, 50});
  EXPECT_EQ(list->GetSelectedIndex(), ScrollListElement::kNone);
  Tap({50, 50});
  EXPECT_NE(list->GetSelectedIndex(), ScrollListElement::kNone);
}

TEST_F(ScrollList, ScrolledPixelsEqualAFreshPaintAndCostNoMemory) {
  for (const int step : {-7, -33, -1, 12, -99, -100, 45, -3}) {
    list->ScrollBy(step);
    list->PresentStep();
    const std::vector<uint16_t> scrolled = Pixels();
    const auto fresh = jGraphics::Create(nullptr, 200, 100);
    list->ScrollBy(1), list->ScrollBy(-1);
    keyboard->Paint({}, *fresh);
    EXPECT_TRUE(std::ranges::equal(scrolled, std::span(fresh->GetRow(0), fresh->GetRow(100)))) << step;
    // The next step finds the rows in the buffer again.
    list->ScrollBy(-1), Paint();
  }
  const size_t before = AllocationCount();
  list->ScrollBy(30), list->PresentStep();
  EXPECT_EQ(AllocationCount(), before);
}

TEST_F(ScrollList, TheSelectionStaysInViewAndStopsAtTheEnds) {
  Fill(8);
  for (int i = 0; i < 20; ++i) list->SelectNext();
  EXPECT_EQ(list->GetSelectedIndex(), 7);
  EXPECT_EQ(Position(), 59);
  EXPECT_FALSE(list->HasCellsBelow());
  for (int i = 0; i < 6; ++i) list->SelectPrevious();
  EXPECT_EQ(Position(), 20);

  Fill(500);
  list->SelectIndex(300);
  EXPECT_EQ(Position(), 300 * 20);
  Fill(0);
  list->SelectNext(), list->SelectIndex(3);
  EXPECT_EQ(list->GetSelectedIndex(), ScrollListElement::kNone);
}

TEST_F(ScrollList, TheOwnerIsAskedForMoreAtTheEnd) {
  list->SetOnMoreItems([&] { source->count = std::min(source->count + 20, 50); });
  Fill(2);
  EXPECT_EQ(source->count, 22);
  list->SelectIndex(1000);
  EXPECT_EQ(list->GetSelectedIndex(), 49);
}

}  // namespace
