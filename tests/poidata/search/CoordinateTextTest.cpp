#include "poidata/search/CoordinateText.h"

#include <gtest/gtest.h>

#include "TrUtils/text/CodePage.h"

TEST(CoordinateText, IsReadAsUsersMeanIt) {
  constexpr double kRefused = 1000;
  const struct {
    std::u16string_view text;
    double latitude;
    double longitude;
  } cases[] = {
      {u"55 45 30 N", 55.758333, 55.758333},
      {u"37°37.5'W", 37.625, -37.625},
      {u"S 33.5", -33.5, 33.5},
      {u"33.5 ю.ш.", -33.5, 33.5},
      {u"33 ю", -33, 33},
      {u"-12.5", -12.5, -12.5},
      {u"N -12.5", 12.5, -12.5},
      {u"12-30", 12.5, 12.5},
      {u"037", 37, 37},
      {u"037 08", 37.133333, 37.133333},
      {u"46,51", 46.51, 46.51},
      {u"55 45,5 N", 55.758333, 55.758333},
      {u"55,45,30", 55.758333, 55.758333},
      {u"46.5, -14.25", kRefused, kRefused},
      {u"46.0, 14.25", kRefused, kRefused},
      {u"46,5; 14,25", kRefused, kRefused},
      {u"46.5,14.25", kRefused, kRefused},
      {u"45.5 10 0", kRefused, kRefused},
      {u"91", kRefused, 91},
      {u"90 0 1", kRefused, 90.000278},
      {u"45 60", kRefused, kRefused},
      {u"45 59 60", kRefused, kRefused},
      {u"1 2 3 4", kRefused, kRefused},
      {u"1.2.3", kRefused, kRefused},
      {u"north", kRefused, kRefused},
      {u"", kRefused, kRefused},
  };
  for (const auto& c : cases) {
    EXPECT_NEAR(ParseLatitudeText(c.text).value_or(kRefused), c.latitude, 1e-6) << WcsToMb(c.text);
    EXPECT_NEAR(ParseLongitudeText(c.text).value_or(kRefused), c.longitude, 1e-6) << WcsToMb(c.text);
  }
}

TEST(CoordinateText, ComesBackAsItIsShown) {
  EXPECT_EQ(FormatPointText({0, -28.647889}), u"N0.00000° : W28.64789°");
  EXPECT_NEAR(*ParseLatitudeText(FormatLatitude(-8.12345)), -8.12345, 1e-9);
}
