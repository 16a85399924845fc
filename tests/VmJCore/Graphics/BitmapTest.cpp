#include <gtest/gtest.h>

#include <numeric>

#include "BitmapBytes.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/Pixel565.h"
#include "support/TempDevice.h"

namespace {

constexpr uint32_t kRed = 0x0000FF, kBlue = 0xFF0000, kMagenta = 0xFF00FF, kWhite = 0xFFFFFF;

jBitmap Load(const BmpImage& image) {
  jBitmap bitmap;
  EXPECT_TRUE(bitmap.LoadFromMemory(image.Bytes()));
  return bitmap;
}

// Colours as the rest of the program writes them, row by row.
using Colors = std::vector<uint32_t>;
Colors ColorsOf(const jBitmap& bitmap) {
  Colors colors;
  for (int y = 0; y < bitmap.GetHeight(); ++y) {
    for (int x = 0; x < bitmap.GetWidth(); ++x) colors.push_back(bitmap.ColorAt(x, y));
  }
  return colors;
}

// One image of each kind, with the colours of its two rows.
struct Kind {
  BmpImage image;
  Colors colors;
};
std::vector<Kind> Kinds() {
  const std::vector<uint32_t> palette{0x112233, 0xFF0000};
  return {
      {{2, -2, 1, {0x40, 0, 0, 0, 0x80}, palette}, {0x332211, kRed, kRed, 0x332211}},
      {{3, -2, 2, {0x14, 0, 0, 0, 0x44}, palette}, {0x332211, kRed, kRed, kRed, 0x332211, kRed}},
      {{3, -2, 4, {0x01, 0x10, 0, 0, 0x10, 0x00}, palette}, {0x332211, kRed, kRed, kRed, 0x332211, 0x332211}},
      // A value without a colour is black.
      {{2, -2, 8, {0, 1, 0, 0, 200, 1}, palette}, {0x332211, kRed, 0, kRed}},
      {{2, -2, 16, {0xFF, 0x7F, 0x1F, 0x00, 0x00, 0x7C}}, {kWhite, kBlue, kRed, 0}},
      {{2, -2, 16, {0xE0, 0x07, 0x1F, 0x00, 0x00, 0xF8}, {}, {0xF800, 0x07E0, 0x001F}}, {0x00FF00, kBlue, kRed, 0}},
      {{2, -2, 24, {0x10, 0x20, 0x30, 0, 0, 255, 0, 0, 255}}, {0x102030, kRed, kBlue, 0}},
      {{1, -2, 32, {0x10, 0x20, 0x30, 0x99, 0, 0, 255, 7}}, {0x102030, kRed}},
  };
}

TEST(Bitmap, ReadsEveryPixelFormat) {
  for (auto& [image, colors] : Kinds()) {
    EXPECT_EQ(ColorsOf(Load(image)), colors) << image.bits;
    BmpImage turned = image;
    turned.height = -image.height;
    const auto half = colors.begin() + static_cast<ptrdiff_t>(colors.size() / 2);
    Colors expected(half, colors.end());
    expected.insert(expected.end(), colors.begin(), half);
    EXPECT_EQ(ColorsOf(Load(turned)), expected) << image.bits;
  }
}

TEST(Bitmap, RefusesWhatIsCutOff) {
  for (const auto& [image, colors] : Kinds()) {
    std::vector<uint8_t> bytes = image.Bytes();
    jBitmap bitmap;
    bytes[2] = bytes[3] = 0;  // a wrong file size does no harm
    EXPECT_TRUE(bitmap.LoadFromMemory(bytes, u"name"));
    EXPECT_EQ(bitmap.name, u"name");
    // Only the padding behind the last pixel may be missing.
    const size_t padding = static_cast<size_t>(32 - image.width * image.bits % 32) % 32 / 8;
    bytes.resize(bytes.size() - padding);
    EXPECT_TRUE(bitmap.LoadFromMemory(std::vector<uint8_t>(bytes)));
    EXPECT_EQ(ColorsOf(bitmap), colors);
    while (!bytes.empty()) {
      bytes.pop_back();
      ASSERT_FALSE(bitmap.LoadFromMemory(std::vector<uint8_t>(bytes))) << image.bits << " " << bytes.size();
      ASSERT_TRUE(bitmap.IsEmpty());
    }
  }
}

TEST(Bitmap, RefusesWhatItCannotRead) {
  const std::pair<size_t, std::vector<uint8_t>> changes[] = {
      {0, {'P'}},                      // signature
      {10, {0xFF, 0xFF, 0xFF, 0xFF}},  // pixels behind the end
      {14, {0xFF, 0xFF, 0xFF, 0xFF}},  // palette behind the end
      {18, {0, 0, 0, 0}},              // no columns
      {18, {0xFF, 0xFF, 0xFF, 0xFF}},  // -1 column
      {18, {0xFF, 0xFF, 0xFF, 0x7F}},  // as many as there can be
      {22, {0, 0, 0, 0x80}},           // a height without an opposite
      {22, {0xFF, 0xFF, 0xFF, 0x7F}},  // more rows than bytes
      {28, {12}},                      // bits
      {30, {1}},                       // run lengths
  };
  for (const auto& [offset, values] : changes) {
    std::vector<uint8_t> bytes = Kinds()[3].image.Bytes();
    std::copy(values.begin(), values.end(), bytes.begin() + static_cast<ptrdiff_t>(offset));
    jBitmap bitmap;
    EXPECT_FALSE(bitmap.LoadFromMemory(bytes)) << offset;
  }
}

TEST(Bitmap, FilesHoldWhatWasSaved) {
  const TempDevice device;
  for (const auto& [image, colors] : Kinds()) {
    ASSERT_TRUE(Load(image).SaveToFile(u"\\a.bmp"));
    jBitmap bitmap;
    ASSERT_TRUE(bitmap.LoadFromFile(u"\\A.BMP"));
    EXPECT_EQ(bitmap.GetBits(), image.bits);
    EXPECT_EQ(ColorsOf(bitmap), colors);
    EXPECT_EQ(bitmap.name, u"\\A.BMP");
  }
  EXPECT_FALSE(Load(Kinds()[0].image).SaveToFile(u"\\missing\\a.bmp"));
  EXPECT_FALSE(jBitmap().SaveToFile(u"\\b.bmp"));
}

TEST(Bitmap, ScreenshotsHaveTheColorsThatWereDrawn) {
  const TempDevice device;
  const auto g = jGraphics::Create(nullptr, 8, 4);
  const Colors drawn{0x2108FF, 0xFFF708, 0x08FF21, kWhite, 0, 0x10F742};  // what 5 bits a channel can show
  for (int i = 0; i < 6; ++i) g->FillRect({i, 1, i, 2}, drawn[i]);
  jBitmap grabbed, read;
  ASSERT_TRUE(grabbed.GrabFromContext(*g, 0, 1, 6, 1));
  EXPECT_EQ(ColorsOf(grabbed), drawn);
  ASSERT_TRUE(grabbed.SaveToFile(u"\\screen.bmp") && read.LoadFromFile(u"\\screen.bmp"));
  EXPECT_EQ(ColorsOf(read), drawn);

  // Cut at the edges; a part that begins outside begins at the edge instead.
  ASSERT_TRUE(grabbed.GrabFromContext(*g, -3, 1, 20, 20));
  EXPECT_EQ(std::pair(grabbed.GetWidth(), grabbed.GetHeight()), std::pair(8, 3));
  EXPECT_EQ(grabbed.ColorAt(0, 0), drawn[0]);
  EXPECT_FALSE(grabbed.GrabFromContext(*g, 8, 0, 1, 1));
  EXPECT_FALSE(grabbed.GrabFromContext(*g, 0, -5, 4, 4));
  EXPECT_TRUE(grabbed.IsEmpty());
}

TEST(Bitmap, AColorOrAMaskMakesItTransparent) {
  const auto alphas = [](const jBitmap& bitmap) {
    std::vector<int> all;
    for (int y = 0; y < bitmap.GetHeight(); ++y) {
      for (int x = 0; x < bitmap.GetWidth(); ++x) all.push_back(bitmap.AlphaAt(x, y));
    }
    return all;
  };
  jBitmap keyed[] = {Load({2, -1, 24, {255, 0, 255, 254, 0, 255}}), Load({2, -1, 8, {1, 0}, {0xFF00FE, 0xFF00FF}}),
                     Load({2, -1, 16, {0x1F, 0x7C, 0x1E, 0x7C}}),
                     Load({2, -1, 16, {0x1F, 0xF8, 0x3F, 0xF8}, {}, {0xF800, 0x07E0, 0x001F}})};
  for (jBitmap& bitmap : keyed) {
    bitmap.SetColorKey(kMagenta);
    EXPECT_EQ(alphas(bitmap), (std::vector<int>{0, 255})) << bitmap.GetBits();
  }

  jBitmap picture = Load({2, -2, 24});
  const jBitmap mask = Load(GreyImage(2, 2, {0, 64, 128, 255}));
  EXPECT_TRUE(picture.SetAlphaMask(mask));
  EXPECT_EQ(alphas(picture), (std::vector<int>{0, 64, 128, 255}));
  EXPECT_TRUE(picture.SetAlphaMask(mask, jBitmap::kRowsReversed));
  EXPECT_EQ(alphas(picture), (std::vector<int>{128, 255, 0, 64}));
  EXPECT_TRUE(picture.SetAlphaMask(mask, jBitmap::kColumnsReversed));
  EXPECT_EQ(alphas(picture), (std::vector<int>{64, 0, 255, 128}));
  EXPECT_FALSE(picture.SetAlphaMask(Load({2, -2, 24})));
  EXPECT_EQ(picture.AlphaAt(0, 0), 64);

  // Masks of other sizes are stretched, and shades of colours are their mean.
  jBitmap dim = Load({2, -1, 8, {0, 1}, {0x0000FF, 0xC86432}});
  picture = Load({4, -1, 24});
  EXPECT_TRUE(picture.SetAlphaMask(dim));
  EXPECT_EQ(alphas(picture), (std::vector<int>{85, 85, 116, 116}));
  dim.ScalePalette(0.3);
  EXPECT_TRUE(picture.SetAlphaMask(dim));
  EXPECT_EQ(alphas(picture), (std::vector<int>{25, 25, 35, 35}));
}

class BitmapDrawing : public testing::Test {
protected:
  BitmapDrawing() { g_->Clear(kBackground); }
  Colors Row(int y) const {
    Colors colors;
    for (int x = 0; x < g_->GetWidth(); ++x) colors.push_back(PixelToColor(g_->GetRow(y)[x]));
    return colors;
  }

  static constexpr uint32_t kBackground = 0x088410;
  const std::unique_ptr<jGraphics> g_ = jGraphics::Create(nullptr, 8, 4);
};

TEST_F(BitmapDrawing, BlendsByTheMask) {
  std::vector<uint8_t> shades(100);
  std::iota(shades.begin(), shades.end(), 78);
  shades[0] = 0;
  shades[99] = 255;
  jBitmap bitmap = Load({100, -1, 24, std::vector<uint8_t>(300, 200)});
  ASSERT_TRUE(bitmap.SetAlphaMask(Load(GreyImage(100, 1, shades))));
  const auto g = jGraphics::Create(nullptr, 120, 2);
  const uint16_t pixel = ColorToPixel(0xC8C8C8), below = ColorToPixel(kBackground);
  for (const int opacity : {256, 255, 100, 0, -1}) {
    g->Clear(kBackground);
    DrawBitmap(*g, 10, 1, bitmap, opacity);
    for (int x = 0; x < 120; ++x) {
      const int shade = x < 10 || x >= 110 ? 0 : shades[x - 10];
      const int share = opacity == 256 ? (shade == 255 ? 256 : shade) : opacity < 0 ? 0 : shade * opacity / 256;
      ASSERT_EQ(g->GetRow(1)[x], BlendPixel(pixel, below, share)) << x << " " << opacity;
      ASSERT_EQ(g->GetRow(0)[x], below);
    }
  }
}

// Surface pixels are blended in place, by blocks that are clear, solid or mixed.
TEST_F(BitmapDrawing, IconsOfSurfacePixelsBlendLikeAnyOther) {
  constexpr int kWidth = 45;
  const auto g = jGraphics::Create(nullptr, 60, 2);
  std::vector<uint8_t> alpha(kWidth);
  for (int x = 0; x < kWidth; ++x) {
    g->GetRow(0)[x] = static_cast<uint16_t>(x * 1447);
    alpha[x] = static_cast<uint8_t>(x < 12 ? 0 : x < 30 ? 255 : x * 37);
  }
  jBitmap icon;
  ASSERT_TRUE(icon.GrabFromContext(*g, 0, 0, kWidth, 1) && icon.SetAlpha(alpha));
  for (const int left : {5, -3}) {
    g->Clear(kBackground);
    DrawBitmap(*g, left, 1, icon);
    for (int x = 0; x < 60; ++x) {
      const int shade = x < left || x >= left + kWidth ? 0 : alpha[x - left];
      const auto pixel = static_cast<uint16_t>((x - left) * 1447);
      ASSERT_EQ(g->GetRow(1)[x], BlendPixel(pixel, ColorToPixel(kBackground), shade == 255 ? 256 : shade)) << x;
    }
  }
}

TEST_F(BitmapDrawing, StaysInsideTheClip) {
  // Every pixel is another one, so that none can come from a wrong place.
  std::vector<uint8_t> bytes;
  for (uint8_t i = 0; i < 12; ++i) bytes.insert(bytes.end(), {static_cast<uint8_t>(i * 8), 0, 248});
  const jBitmap bitmap = Load({4, -3, 24, bytes});
  g_->SetClip({2, 1, 7, 3});
  for (int y = -5; y < 6; ++y) {
    for (int x = -6; x < 10; ++x) {
      g_->Clear(kBackground);
      DrawBitmapPart(*g_, x, y, 9, 9, bitmap, {1, 1});  // cut to the 3 x 2 that there are
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 8; ++column) {
          const bool inClip = column >= 2 && column < 7 && row >= 1 && row < 3;
          const bool inPart = column >= x && column < x + 3 && row >= y && row < y + 2;
          const uint32_t expected = inClip && inPart ? bitmap.ColorAt(column - x + 1, row - y + 1) : kBackground;
          ASSERT_EQ(PixelToColor(g_->GetRow(row)[column]), expected & 0xF8FCF8) << x << " " << y;
        }
      }
    }
  }
  const auto before = Row(1);
  for (const int far : {INT32_MIN, INT32_MIN + 1, INT32_MAX}) DrawBitmap(*g_, far, far, bitmap);
  DrawBitmapPart(*g_, 2, 1, -1, -1, bitmap, {4, 0});
  DrawBitmapPart(*g_, 2, 1, -1, -1, bitmap, {0, -1});
  DrawBitmap(*g_, 2, 1, jBitmap());
  DrawBitmapInRect(*g_, {2, 1, 6, 4}, jBitmap());
  EXPECT_EQ(Row(1), before);
}

TEST_F(BitmapDrawing, Stretches) {
  jBitmap bitmap = Load({3, -2, 24, {248, 0, 0, 0, 248, 0, 0, 0, 248, 0, 0, 0, 248, 248, 0}});
  const uint32_t a = 0xF80000, b = 0x00F800, c = 0x0000F8, k = kBackground;
  DrawBitmapInRect(*g_, {1, 0, 7, 3}, bitmap);
  EXPECT_EQ(Row(0), (Colors{k, a, a, b, b, c, c, k}));
  EXPECT_EQ(Row(1), Row(0));
  EXPECT_EQ(Row(2), (Colors{k, 0xF8F800, 0xF8F800, 0, 0, 0, 0, k}));
  // A part of a large one: its second column begins at 0, its second row at 1.
  DrawBitmapInRect(*g_, {-300, -999, 600, 1001}, bitmap);
  EXPECT_EQ(Row(0), Colors(8, b));
  EXPECT_EQ(Row(1), Colors(8, 0));
}

TEST_F(BitmapDrawing, CopiesSurfacePixels) {
  jBitmap bitmap = Load({2, -1, 16, {0x34, 0x12, 0x78, 0x56}, {}, {0xF800, 0x07E0, 0x001F}});
  bitmap.SetColorKey(PixelToColor(0x1234));
  DrawBitmap16(*g_, 1, 1, bitmap);
  DrawBitmap16Part(*g_, 7, 2, 2, 1, bitmap, {1, 0});
  EXPECT_EQ(g_->GetRow(1)[1], 0x1234);
  EXPECT_EQ(g_->GetRow(1)[2], 0x5678);
  EXPECT_EQ(g_->GetRow(2)[7], 0x5678);
  const auto before = Row(0);
  DrawBitmap16(*g_, 0, 0, Load({1, 1, 24}));
  EXPECT_EQ(Row(0), before);
}

TEST(Bitmap, PackedOnesAreUsedInPlace) {
  for (const auto& [image, colors] : Kinds()) {
    jBitmap bitmap = Load(image);
    bitmap.SetColorKey(colors[0]);
    bitmap.name = u"abc";
    std::vector<uint32_t> words((bitmap.GetBlockSize() + 3) / 4);
    const std::span<uint8_t> block(reinterpret_cast<uint8_t*>(words.data()), bitmap.GetBlockSize());
    jBitmap unpacked;
    EXPECT_FALSE(bitmap.Serialize(block.first(block.size() - 1)));
    ASSERT_TRUE(bitmap.Serialize(block));
    EXPECT_FALSE(unpacked.Deserialize(block.first(block.size() - 4)));
    ASSERT_TRUE(unpacked.Deserialize(block));
    EXPECT_EQ(ColorsOf(unpacked), colors);
    EXPECT_EQ(unpacked.AlphaAt(0, 0), 0);
    EXPECT_EQ(unpacked.AlphaAt(1 % unpacked.GetWidth(), 1), bitmap.AlphaAt(1 % bitmap.GetWidth(), 1));
    EXPECT_EQ(unpacked.name, u"abc");

    const jBitmap copy = unpacked;  // has pixels of its own
    std::fill(words.begin(), words.end(), 0);
    EXPECT_EQ(ColorsOf(copy), colors);
  }
}

}  // namespace
