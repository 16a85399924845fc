// Advertised places: their records, the cache, and the times for which they were shown.
#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "platform/Clock.h"
#include "support/MapRecords.h"
#include "support/TempDevice.h"

namespace {

using Codes = std::vector<std::pair<int, int>>;

struct Ads : testing::Test {
  Ads() { Restart(); }
  void Restart() { layer.emplace(nullptr, u"\\Navi\\AdvPoiCache"); }
  void List(std::initializer_list<int> ids) {
    MapRecords list;
    for (const int id : ids) list.Place(id, {55, 37});
    ASSERT_TRUE(layer->SetPois(list.Groups(), list.Points()));
  }
  Codes Asked() const {
    Codes codes;
    for (const auto& [id, code] : layer->GetRequestList()) codes.emplace_back(id, code);
    return codes;
  }
  static std::u16string Path(const char16_t* name) { return u"\\Navi\\AdvPoiCache\\" + std::u16string(name); }
  static std::vector<uint8_t> Read(const char16_t* name) {
    std::vector<uint8_t> bytes;
    ReadWholeFile(Path(name), bytes);
    return bytes;
  }
  static void Write(const char16_t* name, const std::vector<uint8_t>& bytes) {
    ASSERT_TRUE(WriteWholeFile(Path(name), bytes.data(), bytes.size()));
  }

  TempDevice device;
  const TestAd ad;
  std::optional<AdvDinPoiLayer> layer;
};

}  // namespace

TEST_F(Ads, ComeBackFromTheCacheWhole) {
  List({7, 3});
  EXPECT_EQ(Asked(), (Codes{{3, -1}, {7, -1}}));
  ad.SendWhole(*layer, 7, 42);
  AdvPoiUpdate parts;
  parts.id = 7, parts.text = u"T", parts.label = u"L", parts.infoPicture = ad.picture, parts.details = ad.details;
  layer->Update(parts);

  std::vector<uint8_t> info =
      Packed(3, 7, 42, std::array<uint16_t, 6>{0, 1439, 0x200, 2, 2, 1}, 46, u'L', u'\0', u'T', u'\0');
  info.insert(info.end(), ad.details.begin(), ad.details.end());
  EXPECT_EQ(Read(u"7.inf"), info);
  EXPECT_EQ(Read(u"lastcodes.inf"), Packed(2, 3, 7));
  EXPECT_EQ(Read(u"7_15.bmp"), ad.picture);
  EXPECT_EQ(Read(u"7_mask_3.bmp"), ad.mask);

  Restart();
  EXPECT_EQ(Asked(), (Codes{{7, 42}}));
  const AdvPoiRecord* record = layer->FindInfo(7);
  ASSERT_TRUE(record);
  EXPECT_EQ(record->label, u"L");
  EXPECT_EQ(record->details.GetText(102), u"Hi");
  EXPECT_EQ(record->GetPicture(7)->name, Path(u"7_3.bmp"));
  EXPECT_EQ(record->GetPicture(0)->AlphaAt(0, 0), 0);
  EXPECT_TRUE(record->GetInfoPicture());

  List({7});
  layer->Update(ad.Record(7, 43, 0));
  EXPECT_EQ(Asked(), (Codes{{7, 43}, {7, 43}}));
}

TEST_F(Ads, WhatIsDamagedIsAskedForAgain) {
  List({1, 2, 3, 4, 5});
  for (int id = 1; id <= 5; ++id) ad.SendWhole(*layer, id, 10 + id);
  Write(u"1.inf", Read(u"5.inf"));
  platform::DeleteFile(Path(u"2_mask_2.bmp"));
  Write(u"3_3.bmp", {'B', 'M'});
  Write(u"lastcodes.inf", Packed(0x7FFFFFFF, 1, 2, 3, 4));
  Restart();
  EXPECT_EQ(Asked(), (Codes{{4, 14}}));
  List({1, 2, 3, 4, 5});
  EXPECT_EQ(Asked(), (Codes{{4, 14}, {5, 15}, {1, -1}, {2, -1}, {3, -1}}));
}

TEST_F(Ads, ListsThatDontAddUpChangeNothing) {
  List({1});
  MapRecords list;
  list.Place(2, {55, 37}).Place(3, {55, 37});
  EXPECT_FALSE(layer->SetPois(list.Groups(), list.Points().first(8)));
  EXPECT_FALSE(layer->AddPoints(4, Packed(GeoPoint{55, 37}), 2, false));
  EXPECT_EQ(Asked(), (Codes{{1, -1}}));
  EXPECT_TRUE(layer->AddPoints(4, Packed(GeoPoint{56, 37}), 1, false));
  ASSERT_EQ(layer->FindNear({56, 37}, 1).size(), 1u);
  EXPECT_EQ(layer->FindNear({56, 37}, 1)[0].kind, 4u);
}

TEST(AdRecord, DetailsAreTakenWholeOrNotAtAll) {
  const std::vector<uint8_t> good = TestAd().details;
  AdvPoiDetails details;
  EXPECT_TRUE(details.Parse(Packed(std::array<uint16_t, 4>{2, 2, 0, 0}, 0)));
  // The version, the size of a character, both counts, the body's size and the length of the text.
  for (const int at : {0, 2, 4, 6, 8, 36, 39}) {
    ASSERT_TRUE(details.Parse(good));
    std::vector<uint8_t> bad = good;
    ++bad[at];
    EXPECT_FALSE(details.Parse(bad)) << at;
    EXPECT_TRUE(details.attributes.empty() && details.texts.empty());
  }
  std::vector<uint8_t> noSuchText = good;
  noSuchText[28] = 2;
  ASSERT_TRUE(details.Parse(noSuchText));
  EXPECT_EQ(details.GetText(102), u"");
}

TEST(AdRecord, IsShownWithinItsMinutes) {
  AdvPoiRecord record;
  record.showFrom = 480, record.showTo = 1200;
  for (int minute = 0; minute < 1440; ++minute) {
    EXPECT_EQ(record.IsShownAt(46000 + minute / 1440.0), minute >= 480 && minute <= 1200) << minute;
  }
  record.showFrom = 1320, record.showTo = 120;
  EXPECT_FALSE(record.IsShownAt(46000.99));
}

TEST(AdDisplayStats, AddsUpTheTimeInEachState) {
  platform::SetFixedZone(60);
  platform::TestClock clock(0xFFFFFF80, (86400 + 1800) * 1'000'000LL - 250'000);  // The tick wraps, and 01:30 comes.
  AdDisplayStats stats;
  for (const uint32_t state : {2, 0, 2, 2}) {
    stats.Record(u"K", 7, state);
    clock.Advance(50);
  }
  stats.Record(u"K", 7, 5);
  EXPECT_TRUE(stats.TakeFinishedSlot().empty());
  clock.Advance(50);
  std::vector<AdStatsReport> pages = stats.TakeFinishedSlot();
  ASSERT_EQ(pages.size(), 1u);
  EXPECT_EQ(pages[0].slot, 2);
  EXPECT_EQ(pages[0].key, u"K");
  EXPECT_EQ(pages[0].payload, Packed(1, 7, 2, 200, 2, 50, 5));
  EXPECT_TRUE(stats.TakeFinishedSlot().empty());

  clock.Advance(1'800'000);
  pages = stats.TakeFinishedSlot();
  ASSERT_EQ(pages.size(), 1u);
  EXPECT_EQ(pages[0].payload, Packed(1, 7, 1, 1'800'000, 5));
  platform::SetZone("");
}
