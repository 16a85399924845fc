#include <gtest/gtest.h>

#include "style/TrPresentation.h"

namespace {

constexpr std::u16string_view kText =
    u"<p><defaults SizeTxt=\"4\" FontTxt=\"Tahoma\" ColorFor=\"0x102030\" CodeObj=\"7\" Angle=\"30\"/>"
    u"<obj CodeObj=\"9\" prior=\"3\"><par SizeTxt=\"6\" SizeMrk=\"8\" Marg=\"1\"/>"
    u"<var SclMin=\"1000\" SclMax=\"50000\"><s>"
    u"<mrk CodeMrk=\"65\" ColorBkg=\"0xFF0000\"/><txt AttrTxt=\"200\" Align=\"1\" ColorFor=\"FF0000\"/>"
    u"<txt SizeTxt=\"14\" Str=\"x\" Bold=\"1\"/><pict PictName=\"cafe.bmp\" ShtMrkX=\"-2\"/><sound "
    u"File=\"a\"/></s></var>"
    u"<var SclMin=\"20000\" SclMax=\"100000\"><s><area Texture=\"wood\"/></s></var>"
    u"<var SclMin=\"100001\" SclMax=\"200000\"/></obj>"
    u"<obj CodeObj=\"7\"><var AttrCond=\"3\" SclMin=\"1000\" SclMax=\"300000\"><s>"
    u"<line Width=\"90\" ColorBkg=\"0xFFF7CC\" ColorFor=\"0xB8B08A\" ColorBkgNight=\"0\"/></s></var></obj></p>";

struct Presentation : testing::Test {
  Presentation() { EXPECT_TRUE(presentation.ParseText(kText)); }

  TrPresentation::Variant* Find(uint32_t scale, uint32_t code) {
    return presentation.SelectByScale(presentation.FindObj(scale, code), scale);
  }

  TrPresentation presentation;
};

}  // namespace

TEST_F(Presentation, ChoosesByClassAndScale) {
  EXPECT_FALSE(presentation.ScaleInRange(1000));
  EXPECT_TRUE(presentation.ScaleInRange(300000));
  EXPECT_EQ(presentation.FindObj(999, 9), TrPresentation::kNone);
  EXPECT_EQ(presentation.FindObj(1000, 8), TrPresentation::kNone);
  EXPECT_EQ(presentation.GetObj(TrPresentation::kNone), nullptr);
  EXPECT_EQ(presentation.SelectByScale(TrPresentation::kNone, 1000), nullptr);

  const int32_t object = presentation.FindObj(TrPresentation::kAnyScale, 9);
  ASSERT_TRUE(presentation.GetObj(object));
  EXPECT_EQ(presentation.GetObj(object)->priority, 3);
  EXPECT_EQ(presentation.GetObj(object)->scaleMax, 200000u);
  const TrPresentation::Variant* variants = presentation.GetObj(object)->variants.data();
  EXPECT_EQ(presentation.SelectByScale(object, 30000), variants);
  EXPECT_EQ(presentation.SelectByScale(object, 60000), variants + 1);
  EXPECT_EQ(presentation.SelectByScale(object, 150000), nullptr);  // without styles
  EXPECT_EQ(presentation.SelectByScale(object, 250000), nullptr);
  EXPECT_EQ(presentation.FindObjCurrent(2000), presentation.FindObj(2000, 7));
}

TEST_F(Presentation, StylesComeFromDefaultsObjectAndThemselves) {
  TrPresentation::Variant* variant = Find(30000, 9);
  ASSERT_TRUE(variant);
  ASSERT_EQ(variant->styles.size(), 4u);
  const auto& symbol = std::get<SymbolStyle>(variant->styles[0]);
  EXPECT_EQ(symbol.symbol, u'A');
  EXPECT_EQ(symbol.size, 8);
  EXPECT_EQ(symbol.angleDeg, 30);
  EXPECT_EQ(symbol.margin, 1);
  EXPECT_EQ(symbol.colors, (StyleColors{0x0000FF, 0x302010}));  // files have red first
  EXPECT_EQ(symbol.nightColors, (StyleColors{0xFFFFFF, 0}));
  const auto& name = std::get<TextStyle>(variant->styles[1]);
  EXPECT_EQ(name.size, 6);
  EXPECT_EQ(name.font, u"Tahoma");
  EXPECT_EQ(name.attribute, 200);
  EXPECT_EQ(name.placement, kAboveCentre);
  EXPECT_EQ(name.colors.foreground, 0x0000FFu);
  const auto& text = std::get<TextStyle>(variant->styles[2]);
  EXPECT_EQ(text.size, 14);
  EXPECT_EQ(text.text, u"x");
  EXPECT_TRUE(text.fontStyle.bold && !text.fontStyle.italic);
  auto& icon = std::get<IconStyle>(variant->styles[3]);
  EXPECT_EQ(icon.name, u"cafe.bmp");
  EXPECT_EQ(icon.offset, (ScreenPoint{-2, 0}));
  EXPECT_EQ(icon.margin, 4);
  icon.imageId = IconStyle::kMissing;
  presentation.ResetStyles();
  EXPECT_EQ(icon.imageId, IconStyle::kNotLookedUp);

  variant = Find(2000, 7);
  ASSERT_TRUE(variant && variant->styles.size() == 1);
  EXPECT_EQ(variant->condition, 3);
  const auto& road = std::get<LineStyle>(variant->styles[0]);
  EXPECT_EQ(road.width, 90);
  EXPECT_EQ(road.colors, (StyleColors{0xCCF7FF, 0x8AB0B8}));
  EXPECT_EQ(road.nightColors, (StyleColors{0, 0}));
  EXPECT_EQ(road.overviewScale, 500000);
  EXPECT_EQ(road.type, 1);
}

TEST(PresentationText, NeedsDefaultsAndVariants) {
  for (const std::u16string_view text :
       {u"", u"<p><defaults SizeTxt=\"4\"/></p>", u"<p><defaults SizeTxt=\"4\"/><obj CodeObj=\"1\"/></p>",
        u"<p><obj CodeObj=\"1\"><var SclMin=\"0\" SclMax=\"9\"/></obj></p>",
        u"<p><defaults SizeTxt=\"4\"/><obj CodeObj=\"1\"><var SclMin=\"0\" SclMax=\"0\"/></obj></p>",
        u"<p><defaults SizeTxt=4/></p>"}) {
    EXPECT_FALSE(TrPresentation().ParseText(text));
  }
  // A variant without both bounds is drawn at no scale.
  TrPresentation open;
  EXPECT_TRUE(open.ParseText(u"<p><defaults a=\"4\"/><obj CodeObj=\"1\"><var SclMin=\"0\"><s/></var></obj></p>"));
  EXPECT_TRUE(open.ScaleInRange(0x80000000));
  EXPECT_EQ(open.SelectByScale(open.FindObj(5, 1), 5), nullptr);
}
