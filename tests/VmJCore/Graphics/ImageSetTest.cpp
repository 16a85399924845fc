#include "VmJCore/Graphics/ImageSet.h"

#include <gtest/gtest.h>

#include "BitmapBytes.h"
#include "TrUtils/files/ZipArchive.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

std::string Content(const BmpImage& image) {
  const std::vector<uint8_t> bytes = image.Bytes();
  return {bytes.begin(), bytes.end()};
}

std::string Picture(int width) { return Content({.width = width}); }
std::string Mask(uint8_t shade) { return Content(GreyImage(1, 1, {shade})); }

class ImageSetTest : public testing::Test {
protected:
  void SetUp() override {
    ASSERT_TRUE(WriteTestZip(device_.Root() + "/pack.rsr", {{"poi_24/shop__.bmp", Picture(24)},
                                                            {"poi_32/shop__.bmp", Picture(32)},
                                                            {"poi_32/first_12.bmp", Picture(1)},
                                                            {"poi_32/secnd_12.bmp", Picture(2)},
                                                            {"poi_32/third_13.bmp", Picture(3)},
                                                            {"poi_32/forth_14.bmp", Picture(4)},
                                                            {"poi_32/mask12.bmp", Mask(100)},
                                                            {"poi_32/mask13.bmp", "BM"},
                                                            {"poi_32/broken.bmp", "BM"},
                                                            {"textures/common.bmp", Picture(5)},
                                                            {"day/wall__.bmp", Picture(6)},
                                                            {"day_4x/wall__.bmp", Picture(7)}}));
    ASSERT_TRUE(pack_.Open(u"\\pack.rsr"));
  }
  int WidthOf(std::u16string_view name) {
    int32_t id;
    const ImageSlot image = images_.Load(name, id);
    return image ? image->GetWidth() : 0;
  }

  TempDevice device_;
  ZipArchive pack_;
  ImageSet images_;
};

TEST_F(ImageSetTest, FoldersFollowTheScreen) {
  EXPECT_EQ(images_.GetLevel(), -1);
  EXPECT_EQ(WidthOf(u"shop__.bmp"), 0);
  constexpr struct {
    double scale;
    int offset, level;
  } kIcons[] = {{0, 0, 0},    {12.9, 0, 0}, {12.9, -1, 0}, {13, 0, 1}, {13, -1, 0},
                {22.9, 0, 1}, {23, 0, 2},   {32, 0, 3},    {1e9, 0, 3}};
  for (const auto& [scale, offset, level] : kIcons) {
    images_.ChooseIconFolder(&pack_, kDayPalette, scale, offset);
    EXPECT_EQ(images_.GetLevel(), level) << scale;
    EXPECT_EQ(WidthOf(u"shop__.bmp"), level == 0 ? 24 : level == 1 ? 32 : 0) << scale;
    EXPECT_EQ(WidthOf(u"common.bmp"), 5);
  }
  constexpr struct {
    int width, height, level, picture;
  } kTextures[] = {{240, 320, 0, 6}, {470, 230, 0, 6},  {480, 272, 1, 0},
                   {480, 640, 2, 0}, {1024, 600, 3, 0}, {1920, 1080, 3, 7}};
  for (const auto& [width, height, level, picture] : kTextures) {
    images_.ChooseTextureFolder(&pack_, kDayPalette, width, height);
    EXPECT_EQ(images_.GetLevel(), level) << width;
    EXPECT_EQ(WidthOf(u"wall__.bmp"), picture) << width;
  }
}

TEST_F(ImageSetTest, NumbersHoldUntilTheFolderChanges) {
  EXPECT_TRUE(images_.ChooseIconFolder(&pack_, kDayPalette, 13, 0));
  int32_t first = 99, again = 99, missing = 99;
  const ImageSlot image = images_.Load(u"shop__.bmp", first);
  ASSERT_TRUE(image);
  EXPECT_EQ(images_.Load(u"SHOP__.BMP", again), image);
  EXPECT_EQ(first, again);
  EXPECT_EQ(images_.Find(first), image);
  for (const char16_t* name : {u"nothing.bmp", u"broken.bmp", u""}) EXPECT_FALSE(images_.Load(name, missing));
  EXPECT_EQ(missing, 99);
  for (const int32_t id : {-1, -2, 1, INT32_MAX, INT32_MIN}) EXPECT_FALSE(images_.Find(id)) << id;

  EXPECT_FALSE(images_.ChooseIconFolder(&pack_, kDayPalette, 22, 0));
  EXPECT_EQ(images_.Find(first), image);
  EXPECT_TRUE(images_.ChooseIconFolder(&pack_, kNightPalette, 22, 0));
  EXPECT_FALSE(images_.Find(first));
  EXPECT_EQ(image->GetWidth(), 32);  // who holds it still has it
}

TEST_F(ImageSetTest, ImagesShareTheMaskOfTheirNumber) {
  int32_t id;
  for (const auto& [palette, alpha] : {std::pair(kDayPalette, 100), std::pair(kNightPalette, 30)}) {
    images_.ChooseIconFolder(&pack_, palette, 13, 0);
    EXPECT_EQ(images_.Load(u"first_12.bmp", id)->AlphaAt(0, 0), alpha);
    EXPECT_EQ(images_.Load(u"secnd_12.bmp", id)->AlphaAt(1, 0), alpha);
    // A broken mask, a missing one, and a name without a number.
    for (const char16_t* name : {u"third_13.bmp", u"forth_14.bmp", u"shop__.bmp"}) {
      EXPECT_EQ(images_.Load(name, id)->AlphaAt(0, 0), 255);
    }
  }
}

}  // namespace
