#include <gtest/gtest.h>

#include <filesystem>

#include "TrUtils/files/Paths.h"
#include "VmJCore/Graphics/FontBuilder.h"
#include "support/TempDevice.h"

namespace {

constexpr std::u16string_view kFontPath = u"\\Navi\\system.trf";
constexpr std::u16string_view kCachePath = u"\\Navi\\trfmem.bin";

// An odd number of map entries and of advances, so that the cache has to fill up.
FontBuilder TwoFaces(int advance) {
  const std::map<char16_t, FontBuilder::Glyph> letters{
      {u'\0', FontBuilder::Box(10, 0, 0, 8, 8)}, {u'a', FontBuilder::Box(advance, 0, 0, 8, 8)}, {u'b', {5, {}}}};
  FontBuilder fonts;
  fonts.faces.push_back({.name = u"Arial", .variants = {letters}});
  fonts.faces.push_back({.name = u"S52-Symbol", .variants = {letters, letters}, .variantOfStyle = {0, 1}});
  return fonts;
}

int AdvanceOfA(const jFontSet& fonts, size_t face) {
  const jFontFace& f = fonts.Faces()[face];
  return f.advances[f.GlyphOf(u'a')];
}

class FontSetTest : public testing::Test {
protected:
  // Without waiting for the disk.
  static void Put(std::u16string_view path, const std::vector<uint8_t>& bytes) {
    const platform::File file(platform::OpenFile(path, "wb"));
    ASSERT_TRUE(file);
    if (!bytes.empty()) std::fwrite(bytes.data(), 1, bytes.size(), file.get());
  }
  std::vector<uint8_t> Read(std::u16string_view path) {
    std::vector<uint8_t> bytes;
    ReadWholeFile(path, bytes);
    return bytes;
  }
  std::string Log() {
    const std::vector<uint8_t> bytes = Read(LogPath(u"errors.txt"));
    return {bytes.begin(), bytes.end()};
  }

  TempDevice device_;
};

TEST_F(FontSetTest, ServesTheFontFromACacheUntilTheFontChanges) {
  const std::filesystem::path host = device_.Root() + "/Navi/system.trf";
  Put(kFontPath, TwoFaces(100).Bytes());
  const auto time = std::filesystem::last_write_time(host);
  auto fonts = jFontSet::Load(u"system.trf");
  ASSERT_TRUE(fonts);
  ASSERT_EQ(fonts->Faces().size(), 2u);
  EXPECT_EQ(AdvanceOfA(*fonts, 0), 100);
  EXPECT_EQ(AdvanceOfA(*fonts, 1), 100);
  EXPECT_EQ(fonts->Faces()[1].PointTotal(), 20u);

  // The same size and time: nobody looks into the font file.
  Put(kFontPath, TwoFaces(200).Bytes());
  std::filesystem::last_write_time(host, time);
  EXPECT_EQ(AdvanceOfA(*jFontSet::Load(kFontPath), 1), 100);
  // A new time alone makes a new cache; the set in use keeps the old one.
  std::filesystem::last_write_time(host, time + std::chrono::seconds(1));
  EXPECT_EQ(AdvanceOfA(*jFontSet::Load(kFontPath), 1), 200);
  EXPECT_EQ(AdvanceOfA(*fonts, 1), 100);
}

TEST_F(FontSetTest, RepairsADamagedCache) {
  Put(kFontPath, TwoFaces(100).Bytes());
  ASSERT_TRUE(jFontSet::Load(kFontPath));
  const std::vector<uint8_t> sound = Read(kCachePath);
  ASSERT_GT(sound.size(), 400u);
  const auto expectRepaired = [&](std::vector<uint8_t> damaged, size_t at) {
    Put(kCachePath, damaged);
    const auto fonts = jFontSet::Load(kFontPath);
    ASSERT_TRUE(fonts) << at;
    EXPECT_EQ(AdvanceOfA(*fonts, 1), 100) << at;
    EXPECT_EQ(Read(kCachePath), sound) << at;
  };
  for (size_t size = 0; size < sound.size(); size += 61) expectRepaired({sound.begin(), sound.begin() + size}, size);
  for (const size_t at : {0, 4, 9, 17, 24, 32 + 72, 32 + 80, 32 + 86, static_cast<int>(sound.size()) - 12}) {
    std::vector<uint8_t> damaged = sound;
    damaged[at] ^= 0xFF;
    expectRepaired(damaged, at);
  }
}

// As when a backup is copied over it while the program runs.
TEST_F(FontSetTest, OutlivesTheCacheThatItWasReadFrom) {
  Put(kFontPath, TwoFaces(100).Bytes());
  ASSERT_TRUE(jFontSet::Load(kFontPath));
  const auto fonts = jFontSet::Load(kFontPath);
  std::filesystem::resize_file(device_.Root() + "/Navi/trfmem.bin", 0);
  EXPECT_EQ(AdvanceOfA(*fonts, 1), 100);
}

TEST_F(FontSetTest, WorksWithoutACache) {
  Put(kFontPath, TwoFaces(100).Bytes());
  std::filesystem::create_directories(device_.Root() + "/Navi/trfmem.bin/in the way");
  const auto fonts = jFontSet::Load(kFontPath);
  ASSERT_TRUE(fonts);
  EXPECT_EQ(AdvanceOfA(*fonts, 1), 100);
}

TEST_F(FontSetTest, RefusesDamagedFonts) {
  const std::vector<uint8_t> sound = TwoFaces(100).Bytes();
  ASSERT_TRUE(jFontSet::Read(sound));
  for (size_t size = 0; size < sound.size(); size += 3) {
    EXPECT_FALSE(jFontSet::Read(std::vector<uint8_t>(sound.begin(), sound.begin() + size))) << size;
  }
  // Of the first face: the record's counts and variants, a map entry, two offsets.
  constexpr size_t kRecord = 3, kMap = kRecord + 92, kOffsets = kMap + 99 * 2 + 3 * 2;
  for (const size_t at : {kRecord + 70, kRecord + 78, kRecord + 81, kRecord + 86, kRecord + 89, kMap + 'a' * 2,
                          kOffsets + 1, kOffsets + 12}) {
    std::vector<uint8_t> damaged = sound;
    damaged[at] = 0xEE;
    EXPECT_FALSE(jFontSet::Read(damaged)) << at;
  }
}

TEST_F(FontSetTest, SaysWhyThereIsNoFont) {
  EXPECT_FALSE(jFontSet::Load(u""));
  EXPECT_FALSE(jFontSet::Load(kFontPath));
  EXPECT_NE(Log().find("Font file not found."), std::string::npos);
  std::vector<uint8_t> other = TwoFaces(100).Bytes();
  other[0] = 108;
  Put(kFontPath, other);
  EXPECT_FALSE(jFontSet::Load(kFontPath));
  EXPECT_NE(Log().find("Invalid font file version."), std::string::npos);
}

TEST_F(FontSetTest, FindsFacesByTheBeginningOfTheirName) {
  Put(kFontPath, TwoFaces(100).Bytes());
  const auto fonts = jFontSet::Load(kFontPath);
  ASSERT_TRUE(fonts);
  const std::pair<std::u16string_view, int> cases[] = {
      {u"arial", 0}, {u"Ari", 0},   {u"", 0},        {u"Arial Black", -1},  {u"S52-Symbol7", 1},
      {u"S52-C", 1}, {u"s52-S", 1}, {u"Tahoma", -1}, {u"S52-Symbols7", -1},
  };
  for (const auto& [name, face] : cases) EXPECT_EQ(fonts->FindFace(name), face);

  FontBuilder none;
  Put(kFontPath, none.Bytes());
  EXPECT_EQ(jFontSet::Load(kFontPath)->FindFace(u"Arial"), -1);
}

}  // namespace
