// What the layers of road reports and of texts take from the service, and what they find.
#include <gtest/gtest.h>

#include <cmath>

#include "TrUtils/Geo.h"
#include "platform/Clock.h"
#include "support/MapRecords.h"

namespace {

using Record = TrDinPoiLayer::KindRecord;
constexpr GeoPoint kHere = {55, 37};

GeoPoint North(double degrees) { return {kHere.lat + degrees, kHere.lon}; }

}  // namespace

TEST(ReportLayer, AgesHaveTheirLargestUnit) {
  const std::pair<double, const char16_t*> cases[] = {
      {0.75, u"0 min"}, {28.8, u"28 min"}, {59, u"59 min"},          {60, u"1 h"},      {90, u"1 h"},
      {91, u"2 h"},     {-30, u"-30 min"}, {36 * 60 + 59.0, u"1 d"}, {37 * 60, u"2 d"}, {NAN, u"0 min"}};
  for (const auto& [minutes, expected] : cases) {
    std::u16string text;
    FormatAge((46000.25 + minutes / 1440) - 46000.25, {u"d", u"h", u"min"}, text);
    EXPECT_EQ(text, expected) << minutes;
  }
}

TEST(ReportLayer, ListsReplaceOrExtendOnlyTheirKind) {
  TrDinPoiLayer layer(nullptr);
  MapRecords snapshot;
  snapshot.Report(4, North(0.1), 86400).Report(2, North(0.2));
  ASSERT_TRUE(layer.SetSnapshot(snapshot.Groups(), snapshot.Points()));
  EXPECT_EQ(layer.Received()[1].time, 25570);

  std::vector<uint8_t> list = Packed(Record{55, 37, 1}, Record{55.3, 37, 2});
  ASSERT_TRUE(layer.SetKindRecords(4, list, 2, true));
  ASSERT_TRUE(layer.SetKindRecords(4, list, 2, false));
  EXPECT_EQ(layer.Received().size(), 6u);
  ASSERT_TRUE(layer.SetLabel(4, kHere, u"Bridge", true));
  ASSERT_TRUE(layer.SetKindRecords(4, list, 2, true));
  ASSERT_EQ(layer.Received().size(), 4u);
  EXPECT_EQ(layer.Received()[2].label, u"Bridge");
  EXPECT_EQ(layer.Received()[3].label, u"");

  list.pop_back();
  EXPECT_FALSE(layer.SetKindRecords(4, list, 2, true));
  EXPECT_FALSE(layer.SetSnapshot(snapshot.Groups(), snapshot.Points().first(12)));
  EXPECT_EQ(layer.Received().size(), 4u);
  EXPECT_TRUE(layer.SetKindRecords(4, Packed(Record{NAN, 37, 1}, Record{1e300, 37, 1}), 2, true));
  EXPECT_EQ(layer.Received().size(), 2u);
  EXPECT_TRUE(layer.SetSnapshot({}, {}));
  EXPECT_TRUE(layer.Received().empty());
}

TEST(ReportLayer, AnOwnReportStaysUntilTheServiceHasIt) {
  platform::TestClock clock(1000, 1'700'000'000'000'000);
  TrDinPoiLayer layer(nullptr);
  layer.AddLocalObject(4, North(0.0002));
  layer.AddLocalObject(4, North(0.0003));
  layer.AddLocalObject(5, kHere);
  layer.SetSnapshot({}, {});
  EXPECT_EQ(layer.Own().size(), 3u);
  EXPECT_TRUE(layer.FindNear(kHere, 1).empty());

  layer.SetKindRecords(4, Packed(Record{55, 37, 0}), 1, true);
  ASSERT_EQ(layer.Own().size(), 2u);
  EXPECT_EQ(layer.Own()[0].position, North(0.0003));
  EXPECT_EQ(layer.Own()[1].kind, 5u);

  // The device slept before the service could answer, and in the morning the report is too old for its list.
  clock.Advance(8 * 3'600'000);
  layer.SetSnapshot({}, {});
  EXPECT_TRUE(layer.Own().empty());
}

TEST(ReportLayer, FindsTheNearestFirst) {
  TrDinPoiLayer layer(nullptr);
  MapRecords snapshot;
  snapshot.Report(0, kHere).Report(1, North(0.004)).Report(2, North(0.002)).Report(3, North(0.02));
  snapshot.Report(33, North(0.001)).Report(4, {55, 38}).Report(5, {55, -179.9});
  layer.SetSnapshot(snapshot.Groups(), snapshot.Points());
  const auto kinds = [](const std::vector<DinPoiHit>& hits) {
    std::vector<int> found;
    for (const DinPoiHit& hit : hits) found.push_back(hit.kind);
    return found;
  };
  EXPECT_EQ(kinds(layer.FindNear(kHere, 0.5)), (std::vector{0, 33, 2, 1}));

  const GeoRect box = {55.01, 36.99, 54.99, 37.01};
  std::vector<DinPoiHit> hits;
  EXPECT_TRUE(layer.FindInRect(box, 0xFFFFFFFF, hits));
  EXPECT_EQ(kinds(hits), (std::vector{2, 1}));
  EXPECT_TRUE(layer.FindInRect(box, 1, hits));
  EXPECT_EQ(kinds(hits), std::vector{1});
  EXPECT_FALSE(layer.FindInRect(box, 0, hits));
  EXPECT_TRUE(layer.FindInRect({56, 179, 54, -179}, 0xFF, hits));
  EXPECT_EQ(kinds(hits), std::vector{5});
}

TEST(TextLayer, TakesOnlyRecordsThatFillTheirBytes) {
  TextDPoiLayer layer(nullptr);
  std::vector<uint8_t> keys;
  layer.AppendKnownKeys(keys);
  EXPECT_EQ(keys, Packed(0, -1, 0));

  layer.AddLocalObject(layer.kUserTexts, kHere, u"Mine");
  layer.AddLocalObject(layer.kUserTexts, North(0.002), u"Mine too");
  MapRecords texts;
  texts.Text(u"Гололёд", kHere, 0, 9).Text(u"", North(0.001), 0, 7).Text(u"Far", North(1), 0, 9);
  ASSERT_TRUE(layer.SetObjects(texts.Groups(), texts.Points()));
  const std::vector<DinPoiHit> hits = layer.FindNear(kHere, 1);
  ASSERT_EQ(hits.size(), 3u);
  EXPECT_EQ(hits[0].text, u"Гололёд");
  EXPECT_EQ(hits[2].text, u"Mine too");
  keys.clear();
  layer.AppendKnownKeys(keys);
  EXPECT_EQ(keys, Packed(0, 7, 0, 0, 9, 0));

  layer.SelectHit(hits[0]);
  EXPECT_EQ(layer.GetSelection(), hits[0].position);
  layer.SelectHit(hits[0]);
  EXPECT_FALSE(layer.GetSelection());

  EXPECT_FALSE(layer.SetObjects(texts.Groups(), texts.Points().first(texts.Points().size() - 1)));
  EXPECT_FALSE(layer.SetObjects(texts.Groups().first(12), Packed(0, 0, 0, 0x80000000u)));
  texts.pointStream.WriteValue(char16_t{0});
  EXPECT_FALSE(layer.SetObjects(texts.Groups(), texts.Points()));
  EXPECT_FALSE(layer.AddObjects(0, Packed(2, kHere, 1.0, 1, u'A'), 1, false));
  EXPECT_FALSE(layer.AddObjects(0, Packed(1, kHere, 1.0, 1, u'A'), SIZE_MAX, false));
  EXPECT_EQ(layer.Received().size(), 3u);
  EXPECT_TRUE(layer.AddObjects(0, Packed(1, kHere, 1.0, 1, u'A'), 1, true));
  ASSERT_EQ(layer.Received().size(), 4u);
  EXPECT_EQ(layer.Received()[3].text, u"A");
}
