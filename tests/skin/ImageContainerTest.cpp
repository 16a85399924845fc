#include "skin/ImageContainer.h"

#include <gtest/gtest.h>

#include "VmJCore/Graphics/BitmapBytes.h"
#include "skin/BlockStore.h"
#include "support/TestSkin.h"

namespace {

std::string Entry(const BmpImage& image) {
  const std::vector<uint8_t> bytes = image.Bytes();
  return {bytes.begin(), bytes.end()};
}

std::pair<int, int> AlphaOf(const ImageSlot& image) { return {image->AlphaAt(0, 0), image->AlphaAt(1, 0)}; }

struct Images : testing::Test {
  Images() {
    const std::string redAndMagenta = Entry({.width = 2, .pixels = {0, 0, 255, 255, 0, 255}});
    skin.OpenPack({{"keyed.bmp", redAndMagenta},
                   {"icon.bmp", redAndMagenta},
                   {"icon_mask.bmp", Entry(GreyImage(2, 1, {10, 200}))},
                   {"shape_mask.bmp", Entry(GreyImage(2, 1, {1, 2}))},
                   {"menu_down_sel.bmp", redAndMagenta},
                   {"large.bmp", Entry({.width = 400, .height = 400})},
                   {"broken.bmp", "BM"}});
  }

  TestSkin skin;
  ImageContainer& images = GetImageContainer();
};

TEST_F(Images, FindsImagesByEveryFormOfName) {
  skin.Add(u"<stringtable><table><string name='key' value='General:Icon'/></table></stringtable>");
  images.AddImageEntry(u"day:icon", "keyed.bmp");
  const ImageSlot icon = images.GetImage(u"icon");
  EXPECT_EQ(AlphaOf(icon), std::pair(10, 200));
  EXPECT_EQ(images.GetImage(u"@key", {.folder = u"day"}), icon);
  EXPECT_EQ(AlphaOf(images.GetImage(u"ICON", {.folder = u"day"})), std::pair(255, 0));
  EXPECT_TRUE(images.GetImage(u"menu", {.state = u"sel", .pressed = true}));
  EXPECT_EQ(images.GetImage(u"large")->GetWidth(), 400) << "It is larger than an arena.";
  EXPECT_FALSE(images.GetImage(u"missing"));
  EXPECT_TRUE(images.GetImage(u"broken")->IsEmpty());
  EXPECT_EQ(AlphaOf(images.GetFileImage(u"icon.bmp")), std::pair(10, 200));
  EXPECT_EQ(AlphaOf(images.GetFileImage(u"keyed.bmp")), std::pair(255, 0));
  EXPECT_TRUE(images.GetFileImage(u"missing.bmp")->IsEmpty());
}

TEST_F(Images, AMaskNeverChangesTheImageThatOthersSeeAndAFlushDecodesNothingAgain) {
  uint32_t reads = 0;
  for (const bool first : {true, false}) {
    EXPECT_EQ(AlphaOf(images.GetImage(u"keyed|icon_mask")), std::pair(10, 200));
    EXPECT_EQ(AlphaOf(images.GetImageMasked(u"icon", u"shape_mask")), std::pair(1, 2));
    EXPECT_EQ(AlphaOf(images.GetImageMasked(u"icon", u"shape_mask", jBitmap::kColumnsReversed)), std::pair(2, 1));
    EXPECT_EQ(AlphaOf(images.GetImageMasked(u"icon", u"", jBitmap::kColumnsReversed)), std::pair(200, 10));
    EXPECT_EQ(AlphaOf(images.GetImageMasked(u"keyed", u"missing_mask")), std::pair(255, 0));
    EXPECT_EQ(AlphaOf(images.GetImage(u"icon")), std::pair(10, 200));
    EXPECT_EQ(images.GetImage(u"icon")->ColorAt(0, 0), 0x0000FFu);
    if (first) reads = images.GetReadCount();
    images.Flush();
  }
  EXPECT_EQ(images.GetReadCount(), reads);
}

TEST_F(Images, AnImageOutlivesTheCacheButOwnImagesEndWithAFlush) {
  const ImageSlot icon = images.GetImage(u"icon");
  images.SetSlot(u"Own", icon);
  EXPECT_EQ(images.GetImage(u"own"), icon);
  images.Flush();
  EXPECT_FALSE(images.GetImage(u"own"));
  images.Clear();
  EXPECT_FALSE(images.GetImage(u"icon"));
  EXPECT_EQ(AlphaOf(icon), std::pair(10, 200));
}

TEST(BlockStore, AFullStoreGrowsWrapsOrRefuses) {
  using enum BlockStore::WhenFull;
  for (const auto whenFull : {kGrow, kWrap, kRefuse}) {
    BlockStore store(200, whenFull);
    store.Alloc("m", 100)[0] = 7;
    store.Alloc("a", 50)[0] = 8;  // It sorts before the first name.
    EXPECT_EQ(store.Alloc("M", 50).size(), 100u);
    EXPECT_EQ(store.Find("m")[0], 7);
    EXPECT_EQ(store.Alloc("z", 60).data() != nullptr, whenFull != kRefuse);
    EXPECT_EQ(store.Find("m").data() != nullptr, whenFull != kWrap);
    EXPECT_EQ(store.Find("a")[0], 8);
    EXPECT_EQ(store.Alloc("huge", 1000).data() != nullptr, whenFull == kGrow);
  }
}

}  // namespace
