#include <gtest/gtest.h>

#include <cmath>

#include "BitmapBytes.h"
#include "FontBuilder.h"
#include "TrUtils/files/ZipArchive.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "support/Allocations.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF, kRed = 0x0000FF, kHalo = 0x00FF00;

IconStyle IconOf(std::u16string_view name) {
  IconStyle icon;
  icon.name = name;
  return icon;
}

std::string Bmp(int width, int height, int bits, uint8_t value) {
  BmpImage image{.width = width, .height = height, .bits = static_cast<uint16_t>(bits)};
  image.pixels.assign(10'000, value);
  image.pixels.resize(static_cast<size_t>((width * bits + 31) / 32 * 4 * height));
  if (bits == 16) image.channels = {0xF800, 0x07E0, 0x001F};
  const std::vector<uint8_t> bytes = image.Bytes();
  return {bytes.begin(), bytes.end()};
}

AreaStyle Pattern() {
  AreaStyle area;
  area.font = u"Tahoma";
  area.size = 10;
  area.symbol = u'a';
  area.color = kWhite;
  return area;
}

class OutputDevice : public testing::Test {
protected:
  void SetUp() override {
    ASSERT_TRUE(WriteTestZip(device_.Root() + "/pack.rsr",
                             {{"poi_24/icon__.bmp", Bmp(20, 30, 24, 255)}, {"day/sky.bmp", Bmp(8, 4, 16, 0x12)}}));
    ASSERT_TRUE(pack_.Open(u"\\pack.rsr"));
    icons_.ChooseIconFolder(&pack_, kDayPalette, 1, 0);
    textures_.ChooseTextureFolder(&pack_, kDayPalette, 240, 320);

    // Letters that fill their line, and rims a little larger.
    FontBuilder fonts;
    const std::map<char16_t, FontBuilder::Glyph> letters{{u'\0', FontBuilder::Box(200, 0, 0, 200, 256)}},
        rims{{u'\0', FontBuilder::Box(200, -50, -50, 250, 306)}};
    fonts.faces.push_back({.name = u"Tahoma", .variants = {letters, rims}, .variantOfStyle = {0, 0, 0, 0, 1, 1, 1, 1}});
    fonts_ = jFontSet::Read(fonts.Bytes());
    ASSERT_TRUE(fonts_);
    workSpace_.icons = &icons_;
    workSpace_.textures = &textures_;
    workSpace_.fonts = fonts_.get();
    ASSERT_TRUE(output_.Init(workSpace_, 240, 320, 4));
    output_.SetUnitScale(1);
  }

  // What isn't black any more.
  MapRect Drawn() {
    MapRect box = kNoBounds;
    for (int y = 0; y < output_.GetHeight(); ++y) {
      for (int x = 0; x < output_.GetWidth(); ++x) {
        if (output_.Graphics().GetRow(y)[x] != 0) box.Extend(x, y), box.Extend(x + 1, y + 1);
      }
    }
    return box;
  }

  TempDevice device_;
  ZipArchive pack_;
  ImageSet icons_, textures_;
  std::unique_ptr<jFontSet> fonts_;
  WorkSpace workSpace_;
  MapOutputDevice output_;
};

TEST_F(OutputDevice, KnowsMillimetres) {
  EXPECT_EQ(output_.MmToPixels(2.5), 10);
  EXPECT_NEAR(output_.GetScreenDiagonal(), 400 / 4 / 25.4, 1e-9);
  for (const double inches : {1.1, 52.1, 0.0, -3.0, std::nan("")}) EXPECT_FALSE(output_.SetScreenDiagonal(inches));
  EXPECT_EQ(output_.MmToPixels(1), 4);
  EXPECT_TRUE(output_.SetScreenDiagonal(2.8));
  EXPECT_NEAR(output_.MmToPixels(1), 5.6243, 1e-4);
  // The size that was set counts more than what was measured, for later pictures too.
  EXPECT_TRUE(output_.Init(workSpace_, 480, 640, 4));
  EXPECT_NEAR(output_.MmToPixels(1), 11.2486, 1e-4);
  EXPECT_FALSE(output_.Init(workSpace_, 0, 640, 4));
  EXPECT_EQ(output_.GetWidth(), 480);
}

TEST_F(OutputDevice, IconsStandOnTheirPoint) {
  IconStyle icon = IconOf(u"icon__.bmp");
  output_.MeasureIcon({100, 100}, icon);
  EXPECT_EQ(icon.placed.box, (MapRect{90, 70, 110, 100}));
  output_.DrawIcon(icon);
  EXPECT_EQ(Drawn(), icon.placed.box);
  icon.offset = {5, -7};
  output_.MeasureIcon({100, 100}, icon);
  EXPECT_EQ(icon.placed.box, (MapRect{95, 63, 115, 93}));

  // A set that was emptied gives the image a new number; a missing one isn't looked for again.
  icons_.Clear();
  output_.MeasureIcon({100, 100}, icon);
  EXPECT_EQ(icon.width, 20);
  IconStyle missing = IconOf(u"nothing.bmp");
  output_.MeasureIcon({50, 50}, missing);
  EXPECT_EQ(missing.imageId, IconStyle::kMissing);
  missing.name = icon.name;
  output_.MeasureIcon({50, 50}, missing);
  EXPECT_EQ(missing.width, 0);
}

TEST_F(OutputDevice, TexturesTellTheirColors) {
  TextureRef sky;
  sky.name = u"sky.bmp";
  ASSERT_TRUE(output_.PrepareTexture(sky));
  EXPECT_EQ(sky.pixelCount, 32);
  EXPECT_EQ(sky.samplePixel, 0x1212);
  EXPECT_EQ(sky.sampleColor, PixelToColor(0x1212));
  EXPECT_EQ(sky.bitmap->GetWidth(), 8);
  EXPECT_EQ(output_.GetTextureColorTop(sky), output_.GetTextureColorBottom(sky));
  sky.placed.anchor = {10, 20};
  sky.partOrigin = {3, 1};
  sky.partWidth = sky.partHeight = 100;
  output_.DrawTexture(sky);
  EXPECT_EQ(Drawn(), (MapRect{10, 20, 15, 23}));
  sky = {};
  sky.name = u"icon__.bmp";  // an icon is no texture
  EXPECT_FALSE(output_.PrepareTexture(sky));
  EXPECT_FALSE(output_.GetTextureColorTop(sky));
}

// The box is where the text appears, so that labels can make room for each other.
TEST_F(OutputDevice, TextsLieInTheirBox) {
  for (const int placement : {-1, 1, 2, 3, 4, 7}) {
    for (const int alignment : {0, 2, 6, 8, 10, 14, 24, 26, 30}) {
      for (const ScreenPoint offset : {ScreenPoint{}, ScreenPoint{9, 14}, ScreenPoint{-9, -14}}) {
        TextStyle style;
        style.size = 5;
        style.offset = offset;
        style.placement = placement;
        style.alignment = alignment;
        style.margin = 3;
        style.colors.foreground = kWhite;
        output_.PlaceText({100, 150}, {2, 1}, style, u"abc", {16, 20});
        output_.Graphics().Clear(0);
        output_.DrawText(style, u"abc");
        const MapRect drawn = Drawn(), box = style.placed.box;
        const auto label = testing::Message() << placement << " " << alignment << " " << offset.x;
        EXPECT_NEAR(drawn.left, box.left + 3, 1) << label;
        EXPECT_NEAR(drawn.right, box.right - 3, 2) << label;
        EXPECT_NEAR(drawn.top, box.top + 3, 1) << label;
        EXPECT_NEAR(drawn.bottom, box.bottom - 3, 1) << label;
        if (placement == kAboveCentre && offset.y <= 0) { EXPECT_LE(drawn.bottom, 150 - 20 + 2 + offset.y); }
        if (placement == kBelowCentre) { EXPECT_EQ(drawn.top, 150 + 1 + offset.y); }
      }
    }
  }
}

// On a road or a wood a name is read by the rim around its letters.
TEST_F(OutputDevice, ANameWithABackgroundColourHasARim) {
  TextStyle style;
  style.size = 10;
  style.colors = {.background = kHalo, .foreground = kRed};
  output_.PlaceText({100, 100}, {}, style, u"a");
  output_.DrawText(style, u"a");
  const MapRect drawn = Drawn();
  const auto colorAt = [this](int x, int y) { return output_.Graphics().GetRow(y)[x]; };
  EXPECT_EQ(colorAt(drawn.left + 1, (drawn.top + drawn.bottom) / 2), ColorToPixel(kHalo));
  EXPECT_EQ(colorAt((drawn.left + drawn.right) / 2, (drawn.top + drawn.bottom) / 2), ColorToPixel(kRed));
}

TEST_F(OutputDevice, PatternsStayInsideTheirArea) {
  const ScreenPoint points[] = {{20, 20}, {120, 20}, {120, 120}, {20, 120}, {50, 50}, {90, 50}, {90, 90}, {50, 90}};
  const uint32_t rings[] = {4, 4};
  AreaStyle area = Pattern();
  area.columnStep = 5;  // closer than the character is wide
  output_.DrawAreaLabels(area, {points, rings});
  const MapRect drawn = Drawn();
  EXPECT_NEAR(drawn.left, 20, 1);
  EXPECT_NEAR(drawn.right, 120, 1);
  EXPECT_NEAR(drawn.bottom, 120, 1);
  for (int y = 52; y < 88; ++y) {
    for (int x = 52; x < 88; ++x) ASSERT_EQ(output_.Graphics().GetRow(y)[x], 0) << x << " " << y;
  }
  EXPECT_FALSE(output_.Graphics().IsMaskMode());
}

TEST_F(OutputDevice, ClosesWhatItStrokes) {
  const ScreenPoint points[] = {{10, 10}, {50, 10}, {100, 100}, {150, 100}, {150, 150}};
  const uint32_t parts[] = {2, 3};  // two points are no ring
  output_.StrokeOutline({points, parts, kRed, 1});
  EXPECT_EQ(Drawn().left, 100);
  EXPECT_NE(output_.Graphics().GetRow(125)[125], 0);
  output_.Graphics().Clear(0);
  output_.FillPolygon({std::span(points).subspan(2), {}, kRed});
  EXPECT_NE(output_.Graphics().GetRow(110)[140], 0);
}

TEST_F(OutputDevice, WideSegmentsHaveTheirWidthInEveryDirection) {
  jGraphics& g = output_.Graphics();
  g.SetColor(kWhite);
  for (const int width : {1, 3, 8}) {
    g.SetLineWidth(width);
    for (int degrees = 0; degrees < 180; degrees += 15) {
      g.Clear(0);
      const double x = 60 * std::cos(degrees * M_PI / 180), y = 60 * std::sin(degrees * M_PI / 180);
      output_.DrawWideSegment(120 - x, 160 - y, 120 + x, 160 + y);
      double covered = 0, middleX = 0, middleY = 0;
      for (int row = 0; row < 320; ++row) {
        for (int column = 0; column < 240; ++column) {
          const int green = g.GetRow(row)[column] >> 5 & 63;
          covered += green / 63.0;
          middleX += green / 63.0 * (column + 0.5 - 120);
          middleY += green / 63.0 * (row + 0.5 - 160);
        }
      }
      const double area = std::max(width, 2) * 122.0;
      EXPECT_NEAR(covered / area, 1, 0.15) << width << " " << degrees;
      EXPECT_NEAR(middleX / covered, 0, 0.2) << width << " " << degrees;
      EXPECT_NEAR(middleY / covered, 0, 0.2) << width << " " << degrees;
    }
  }
  g.Clear(0);  // sharp where its edges lie between pixels
  output_.DrawWideSegment(50, 60, 100, 60);
  EXPECT_EQ(Drawn(), (MapRect{49, 56, 101, 64}));
  g.Clear(0);  // only whole pixels of the width count, and the mask doesn't
  g.SetLineWidthF(4.75);
  g.ClearMask(false);
  g.SetMaskMode(true);
  output_.DrawWideSegment(50, 60, 100, 60);
  EXPECT_EQ(Drawn(), (MapRect{49, 58, 101, 62}));
}

TEST_F(OutputDevice, AFrameAllocatesNothing) {
  const ScreenPoint points[] = {{20, 20}, {120, 20}, {120, 120}, {20, 120}};
  IconStyle icon = IconOf(u"icon__.bmp"), sky = IconOf(u"sky.bmp"), missing = IconOf(u"nothing.bmp");
  const auto draw = [&] {
    for (IconStyle* style : {&icon, &missing}) {
      output_.MeasureIcon({100, 100}, *style);
      output_.DrawIcon(*style);
    }
    output_.MeasureTextureIcon({0, 0}, sky);
    output_.DrawTexture(sky);
    output_.FillPolygon({points, {}, kRed, 3});
    output_.StrokeOutline({points, {}, kRed, 4});
    output_.DrawAreaLabels(Pattern(), {points, {}});
    output_.DrawWideSegment(10.5, 20.25, 100, 70);
    TextStyle text;
    text.colors.background = kHalo;
    output_.PlaceText({100, 100}, {}, text, u"some text");
    output_.DrawText(text, u"some text");
    SymbolStyle symbol;
    symbol.size = 5;
    output_.MeasureLabel({50, 50}, symbol);
    output_.DrawLabel(symbol);
    output_.DrawShape({{100, 100}, {-20, -20, 20, 20}, ShapeStyle::kGradientHAlpha});
    const jBitmap& bitmap = *icons_.Find(icon.imageId);
    DrawBitmapInRect(output_.Graphics(), {0, 0, 200, 100}, bitmap, 100);
  };
  for (int i = 0; i < 3; ++i) draw();
  const size_t before = AllocationCount();
  draw();
  EXPECT_EQ(AllocationCount(), before);
}

}  // namespace
