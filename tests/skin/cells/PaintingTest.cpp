// Style classes, images, texts and indicators, as they come out on the screen.
#include <gtest/gtest.h>

#include "VmJCore/Graphics/BitmapBytes.h"
#include "VmJCore/Graphics/text/jFontSet.h"
#include "skin/TrResources.h"
#include "skin/cells/EditBoxCell.h"
#include "skin/cells/MapIndicators.h"
#include "skin/cells/Palettes.h"
#include "support/Allocations.h"
#include "support/FakeApp.h"
#include "support/Folders.h"
#include "support/TestSkin.h"

namespace {

constexpr uint32_t kRed = 0x0000F8, kGreen = 0x00FC00, kBlue = 0xF80000;

const jFontSet* DemoFonts() {
  static const std::unique_ptr<jFontSet> fonts = [] {
    std::ifstream file(BuildFolder() + "/test-device/Navi/system.trf", std::ios::binary);
    return jFontSet::Read(std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {}));
  }();
  return fonts.get();
}

std::string Square(int side, uint32_t rgb) {
  const std::vector<uint8_t> bytes = BmpImage{.width = side, .height = side, .bits = 1, .palette = {rgb, 0}}.Bytes();
  return {bytes.begin(), bytes.end()};
}

struct Painting : testing::Test, TestSkin {
  Painting() : TestSkin(DemoFonts()) {
    OpenPack({{"red.bmp", Square(40, 0xFF0000)}, {"red_sel.bmp", Square(40, 0x00FF00)}, {"empty.bmp", "BM"}});
  }

  void ShowCell(const std::u16string& cell, const std::u16string& classes = u"") {
    ASSERT_TRUE(Add(u"<layout name='marker'/><palette name='default'>" + classes + u"</palette><layout name='test'>" +
                    cell + u"</layout>"));
    ASSERT_TRUE(Show(u"test"));
  }
  // The box around the pixels of a colour; without one, around all that isn't black.
  MapRect Bounds(uint32_t color = 0) const {
    MapRect bounds = kNoBounds;
    for (int y = 0; y < surface->GetHeight(); ++y) {
      for (int x = 0; x < surface->GetWidth(); ++x) {
        if (color ? ColorAt(x, y) != color : ColorAt(x, y) == 0) continue;
        bounds.Extend(x, y);
        bounds.Extend(x + 1, y + 1);
      }
    }
    return bounds;
  }

  struct App : FakeApp {
    bool IsNightPalette() const override { return night; }
    double GetGpsState() const override { return hdop; }
    GpsStatus GetGpsStatus() const override { return GpsStatus::kFix; }
    int GetWaitProgress() const override { return progress; }
    double GetRotation() const override { return rotationDeg; }
    bool night = false;
    double hdop = 1;
    int progress = 0;
    double rotationDeg = 0;
  } app;
};

TEST_F(Painting, AClassInheritsColoursButNotSizes) {
  ShowCell(u"",
           u"<class name='Base' bgcolor='#FF8000' alpha='128' fontsize='20' align='right' textdecoration='bUSC' "
           u"roundrad='6'/>"
           u"<class name='base' bgcolor='#000000'/><class name='heir' ref='BASE' valign='Middle' bgcolor2='#FFFFFF'/>");
  const CellStyle &base = *LayoutStyles::Find(u"base"), &heir = *LayoutStyles::Find(u"heir");
  EXPECT_EQ(base.roundRadius, 5);
  EXPECT_TRUE(base.font.underline && !base.font.bold && base.textFit == TextFit::kOneLine);
  EXPECT_TRUE(heir.fill == CellStyle::Fill::kSolid && heir.bgColor == 0x0080FF && heir.alpha == 128);
  EXPECT_EQ(heir.alignFlags, kAlignRight | kAlignMiddle);
  EXPECT_EQ(heir.fontSize, 12);
  EXPECT_EQ(ParseColorHex(u"#zz0000"), 0xFFu);
  EXPECT_EQ(ParseColorHex(u"#FFF"), 0xFFFFFFu);
}

TEST_F(Painting, PalettesAndItemListsFollowTheNight) {
  Add(u"<stringtable><table/></stringtable><layout name='marker'/>"
      u"<palette name='day'><class name='c' fontsize='1'/></palette>"
      u"<palette name='default'><class name='c' fontsize='2'/><image name='dot'/></palette>"
      u"<itemlist name='hor_day'><item name='k' val='day'/></itemlist><itemlist name='hor'><item name='k' "
      u"val='any'/></itemlist>");
  ApplyPalette(u"day_2x");
  EXPECT_EQ(Localize(u"@dot"), u"day_2x:dot");
  for (const bool night : {false, true}) {
    app.night = night;
    LoadPalettes();
    LoadItemLists();
    EXPECT_EQ(LayoutStyles::Find(u"c")->fontSize, night ? 2 : 1);
    EXPECT_EQ(Localize(u"@k"), night ? u"any" : u"day");
  }
}

TEST_F(Painting, StateChoosesClassAndImage) {
  Add(u"<stringtable><table><string name='key' value='red'/></table></stringtable>");
  ShowCell(u"<ImageLabel name='b' class='c' bgimage='@key' invoke='go'/>",
           u"<class name='c' bgcolor='#0000FF'/><class name='c_dis' bgcolor='#00FF00'/>");
  const auto imageAndGround = [this] {
    Paint();
    return std::pair(ColorAt(5, 5), ColorAt(100, 100));
  };
  EXPECT_EQ(imageAndGround(), std::pair(kRed, kBlue));
  Cell(u"b").SetPressed(true);
  EXPECT_EQ(imageAndGround(), std::pair(kGreen, kBlue));
  GetSkinResources().SetString(u"key_sel", u"red");
  EXPECT_EQ(imageAndGround(), std::pair(kRed, kBlue));
  Cell(u"b").SetEnabled(false);
  EXPECT_EQ(imageAndGround(), std::pair(kRed, kGreen));
}

TEST_F(Painting, ImagesAreSizedAndAligned) {
  const std::pair<const char16_t*, MapRect> cases[] = {
      {u"bgimage='red' align='right' valign='bottom'", {310, 160, 350, 200}},
      {u"bgimage='red' bgmode='scaleex' align='center' width='100' height='20'", {40, 0, 60, 20}},
      {u"bgimage='red' bgmode='scaleex' valign='middle'", {0, 80, 40, 120}},
      {u"bgimage='red' bgmode='scale'", {0, 0, 200, 200}},
      {u"bgimage='red' bgmode='fill' width='10' height='90'", {0, 0, 10, 90}},
      {u"bgimage='red' bgmode='scale' width='1' height='0'", kNoBounds},
      {u"bgimage='empty' bgmode='scale'", kNoBounds}};
  for (const auto& [attributes, bounds] : cases) {
    ShowCell(std::u16string(u"<ImageLabel ") + attributes + u"/>");
    EXPECT_EQ(Bounds(kRed), bounds);
  }
}

TEST_F(Painting, TextShrinksIntoItsCellOrIsCutAtACommaAndARepaintAllocatesNothing) {
  const std::u16string cell =
      u"<ImageLabel name='t' type='text' width='120' height='40' bgimage='@a_long_name_of_no_image' "
      u"text='A long street, In a town, Of some region' ";
  ShowCell(cell + u"textcolor='#FFFFFF' fontsize='14'/>");
  EXPECT_FALSE(Cell(u"t").GetContent().TextFits(Cell(u"t"), *surface));
  for (const std::u16string mode : {u"R", u"C"}) {
    ShowCell(u"<ImageLabel bgcolor='#000000' border='1'>" + cell + u"class='c'/></ImageLabel>",
             u"<class name='c' fontsize='10' textdecoration='" + mode + u"'/>");
    EXPECT_TRUE(Bounds().right > 60 && Bounds().right <= 120 && Bounds().bottom <= 40);
    const size_t before = AllocationCount();
    Paint();
    EXPECT_EQ(AllocationCount(), before);
  }
  for (const std::u16string_view shown :
       {u"Street, City, Region", u"Street, City, ...", u"Street, ...", u"Street ..."}) {
    EXPECT_EQ(EllipsizeText(*surface, u"Street, City, Region", MeasureText(*surface, shown).width, u",\\", u" ..."),
              shown);
  }
  EXPECT_EQ(EllipsizeText(*surface, u"No comma", 1, u",\\", u" ..."), u"No comma");
}

TEST_F(Painting, ALongMessageIsCutBeforeItGetsTooSmallToRead) {
  const auto picture = [this](int words) {
    std::u16string text = u"A";
    while (words-- > 0) text += u" word";
    ShowCell(u"<ImageLabel type='text' width='200' height='40' class='c' text='" + text + u"'/>",
             u"<class name='c' fontsize='9' textcolor='#FFFFFF' textdecoration='L'/>");
    std::vector<uint32_t> pixels;
    for (int i = 0; i < 200 * 40; ++i) pixels.push_back(ColorAt(i % 200, i / 200));
    return pixels;
  };
  EXPECT_EQ(picture(45), picture(90));
  EXPECT_NE(picture(5), picture(90));
}

TEST_F(Painting, AWordShrinksALittleRatherThanBeingBroken) {
  SelectSkinFont(*surface, {});
  const int width = MeasureText(*surface, u"Destination").width;
  EXPECT_EQ(FitFontSize(*surface, u"Destination", {0, 0, width, 200}, 12), 12);
  EXPECT_EQ(FitFontSize(*surface, u"Destination", {0, 0, width - 2, 200}, 12), 11);
  EXPECT_EQ(FitFontSize(*surface, u"Destination", {0, 0, width / 3, 200}, 12), 9);
}

TEST_F(Painting, AbsurdStylesNeitherHangNorCrash) {
  for (const std::u16string n : {u"2147483647", u"-2147483648"}) {
    ShowCell(u"<ImageLabel class='c' type='text' text='Some words'/><ImageLabel type='ext' class='ProgressBar' cx='" +
                 n + u"' cy='2'/><ImageLabel class='ProgressBar' bgimage='red' bgmode='fill' width='" + n + u"'/>",
             u"<class name='c' fontsize='" + n +
                 u"' textdecoration='R'/><class name='ProgressBar' bgcolor='#FF0000' border='" + n + u"' roundrad='" +
                 n + u"' padding='" + n + u"' alpha='" + n + u"'/>");
    EXPECT_EQ(root->GetChildren().size(), 3u);
  }
}

TEST_F(Painting, TheEditBoxOffersTheRestOfANameUnlessItIsMasked) {
  ShowCell(u"<EditBox name='e' class='c' type='text'/>",
           u"<class name='c' fontsize='30' textcolor='#FF0000' selcolor='#00FF00'/>");
  auto& line = static_cast<EditBoxCell&>(Cell(u"e"));
  line.SetCompletion({u"Old Harbour", 4});
  line.SetEditText(u"har");
  Paint();
  EXPECT_TRUE(Bounds(kGreen).left < Bounds(kRed).left && Bounds(kRed).right < Bounds(kGreen).right);
  line.SetEditText(u"@x");
  Paint();
  EXPECT_EQ(Bounds(kGreen), kNoBounds);
  EXPECT_EQ(line.GetText(), u"@x");
  line.SetMasked(true);
  line.SetEditText(u"har");
  Paint();
  EXPECT_EQ(Bounds(kGreen), kNoBounds);
  EXPECT_EQ(line.GetText(), u"***");
}

TEST_F(Painting, ALongCompletionStaysInsideTheEditBox) {
  ShowCell(u"<EditBox name='e' class='c' type='text' cx='50%' cy='100%'/>",
           u"<class name='c' fontsize='30' textcolor='#FF0000' selcolor='#00FF00'/>");
  auto& line = static_cast<EditBoxCell&>(Cell(u"e"));
  line.SetCompletion({u"The Grand Hotel at the Old Harbour", 0});
  line.SetEditText(u"t");
  Paint();
  EXPECT_NE(Bounds(kGreen), kNoBounds);
  EXPECT_LE(Bounds().right, line.GetFullRect().right);
  // The typed letters show even where their place in the name is out of sight.
  line.SetCompletion({u"The Grand Hotel at the Old Harbour", 27});
  line.SetEditText(u"ha");
  Paint();
  EXPECT_NE(Bounds(kRed), kNoBounds);
  EXPECT_LE(Bounds().right, line.GetFullRect().right);
}

TEST_F(Painting, IndicatorsShowTheApplicationsState) {
  ShowCell(
      u"<ImageLabel type='ext' class='HDOP_big' x='100' cx='100' cy='100'/><ImageLabel type='ext' class='HDOPX' "
      u"cx='90' cy='90'/>"
      u"<ImageLabel type='ext' class='ProgressBar' y='90%' cx='100%' cy='10'/>"
      u"<ImageLabel type='extRC' class='Map' x='10' y='25%' cx=' 50% ' cy='20.5'/>",
      u"<class name='HDOP_big' bgcolor='#0000FF' bgcolor2='#00FF00'/><class name='HDOPX' ref='HDOP_big'/>"
      u"<class name='ProgressBar' bgcolor='#FF0000'/>");
  EXPECT_EQ(MapIndicators::StateAt(u"Map"), (MapRect{10, 50, 185, 71}));
  EXPECT_EQ(Bounds(kRed), kNoBounds);
  for (const auto& [hdop, filled] : {std::pair(1.9, 5), {2.0, 4}, {9.9, 1}, {50.0, 0}}) {
    app.hdop = hdop;
    app.progress = 50;
    Paint();
    int bars = 0;
    for (int i = 0; i < 5; ++i) bars += ColorAt(140 - 21 * i, 96) == kGreen;
    EXPECT_EQ(bars, filled);
    EXPECT_NEAR(Bounds(kRed).right, 175, 10);
  }
  EXPECT_EQ(FormatScaleNumber(999) + FormatScaleNumber(1'000'000), u"1 : 9991 : 1 000 000");
  for (const auto& [length, label] :
       {std::pair(1.0, u"1.0 m"), {999.6, u"1000 m"}, {1000.0, u"1.0 km"}, {12345.0, u"12 km"}}) {
    EXPECT_EQ(FormatScaleLength(length), label);
  }
}

TEST_F(Painting, TheCompassPointsNorthHoweverTheMapIsTurned) {
  ShowCell(u"<ImageLabel type='ext' class='compass' x='100' cx='100' cy='100'/>",
           u"<class name='compass' bgcolor='#FF0000' bgcolor2='#00FF00' fontsize='20'/>");
  const std::pair<double, ScreenPoint> cases[] = {{0, {0, -1}}, {90, {-1, 0}}, {180, {0, 1}}, {270, {1, 0}}};
  for (const auto& [rotationDeg, north] : cases) {
    app.rotationDeg = rotationDeg;
    Paint();
    const MapRect red = Bounds(kRed);
    const ScreenPoint at = {(red.left + red.right) / 2 - 150, (red.top + red.bottom) / 2 - 50};
    EXPECT_GT(at.x * north.x + at.y * north.y, 20) << rotationDeg;
  }
}

}  // namespace
