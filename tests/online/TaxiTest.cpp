#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "online/taxi/TaxiOrder.h"
#include "online/taxi/TaxiText.h"
#include "platform/Clock.h"

namespace {

TEST(TaxiOrder, ADestinationChosenFirstWaitsForItsPickUpPoint) {
  TaxiOrder order;
  order.SetPoint({1, 2}, u"Harbour", false);
  EXPECT_EQ(order.FromText() + order.ToText(), u"-Harbour");
  EXPECT_FALSE(order.Calculate());
  order.SetPoint({3, 4}, u"Home", true);
  order.SetPoint({5, 6}, u"Station", false);
  EXPECT_TRUE(order.AllPointsSet());
  EXPECT_EQ(order.FromText() + order.ToText(), u"HomeStation");
  for (const int index : {-1, 2, 0}) order.RemovePoint(index);
  order.RenamePoint(1, u"Harbour");
  EXPECT_EQ(order.FromText() + order.ToText(), u"Station-");
}

TEST(TaxiOrder, TheRouteBlockIsTruncatedTowardZero) {
  TaxiOrder order;
  order.SetPoint({45, -0.00002}, u"Я", true);
  order.SetPoint({0.00002, -90}, u"", false);
  const std::vector<uint8_t> expected = {2,                                                              // points
                                         0, 0, 0x40, 0, 0xFF, 0xFF, 0xFF, 0xFF, 1, 0, 0, 0, 0x2F, 0x04,  // the first
                                         1, 0, 0,    0, 0,    0,    0x80, 0xFF, 0, 0, 0, 0};
  EXPECT_EQ(order.EncodeRoute(), expected);
}

TEST(TaxiOrder, TakesTheTariffOfItsKindAndRegion) {
  TaxiOrder order;
  for (const auto& [metres, price] : {std::pair{4999, 300}, {5000, 310}, {12345, 540}}) {
    EXPECT_EQ(order.PriceFor(metres, u"West").amount, price);
  }
  order.SetTariff({1, 100, 2, 10, u"West"});
  order.SetTariff({1, 150, 2, 10, u"WEST"});
  order.SetTariff({1, 0, 2, 10, u"West"});
  order.SetTariff({3, 900, 2, 10, u"West"});
  order.SetTariff({2, INT32_MAX, 1, INT32_MAX, u"West"});
  EXPECT_EQ(order.PriceFor(1000, u"west").amount, 150);
  EXPECT_FALSE(order.PriceFor(1000, std::nullopt).isGuess);
  EXPECT_TRUE(order.PriceFor(1000, u"East").isGuess);
  order.SetWish(TaxiOrder::kSoberDriver, true);
  EXPECT_EQ(order.PriceFor(9000, u"West").amount, INT32_MAX);
}

TEST(TaxiOrder, AsksForTariffsTwiceADay) {
  platform::TestClock clock(1000, 1'700'000'000'000'000);
  TaxiOrder order;
  EXPECT_TRUE(order.TariffRequestDue());
  clock.Advance(719 * 60'000);
  EXPECT_FALSE(order.TariffRequestDue());
  clock.Advance(2 * 60'000);
  EXPECT_TRUE(order.TariffRequestDue());
  platform::SetUtcMicros(1'600'000'000'000'000);
  EXPECT_TRUE(order.TariffRequestDue());
}

// Without a skin, a key stands for its own text.
TEST(TaxiText, DistancesDurationsAndPrices) {
  EXPECT_EQ(FormatTaxiDistance(999), u"999 taxi_meter.");
  EXPECT_EQ(FormatTaxiDistance(1005), u"1.005 taxi_km.");
  EXPECT_EQ(FormatTaxiDistance(12345), u"12 taxi_km.");
  EXPECT_EQ(FormatTaxiDuration(3600), u"61 taxi_min.");
  EXPECT_EQ(FormatTaxiDuration(3661), u"1 taxi_hour. 01 taxi_min.");
  EXPECT_EQ(FormatTaxiPrice({-310, true}), u"taxi_no_tarifs,~ 310 taxi_currency.taxi_cost_no_many");
  EXPECT_EQ(FormatTaxiPrice({150}), u"150 taxi_currency.");
}

TEST(TaxiText, ReadsTimes) {
  const TimeParts now = {.year = 2008, .month = 6, .day = 9, .hour = 7};
  const std::pair<std::u16string_view, std::u16string_view> kCases[] = {{u"25.12.08 14:30", u"25.12.2008 14:30"},
                                                                        {u"25-12-2008 14:30", u"25.12.2008 14:30"},
                                                                        {u"08:09 08/09/2008", u"08.09.2008 08:09"},
                                                                        {u"1.1.08 0:0", u"01.01.2008 00:00"},
                                                                        {u"29.02.2012 10:00", u"29.02.2012 10:00"},
                                                                        {u"23:59", u"09.06.2008 23:59"},
                                                                        {u"", u""}};
  for (const auto& [typed, shown] : kCases) EXPECT_EQ(FormatOleDateTime(ParseTaxiTime(typed, now).value_or(1)), shown);
  for (const auto* typed : {u"31.02.2010 10:00", u"10:00 29.02.2011", u"25.12.07 14:30", u"24:00", u"-1:00", u"10:-5",
                            u"00.12.08 10:00", u"1.13.08 10:00", u"1.1.2000000000 1:1", u"soon"}) {
    EXPECT_FALSE(ParseTaxiTime(typed, now));
  }
}

}  // namespace
