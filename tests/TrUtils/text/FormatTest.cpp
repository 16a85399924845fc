#include "TrUtils/text/Format.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

namespace {

TEST(Format, Integers) {
  const struct {
    std::u16string_view format;
    FormatArg value;
    std::u16string_view text;
  } cases[] = {
      {u"%d", -42, u"-42"},
      {u"%+05i|", 42, u"+0042|"},
      {u"% d", 42, u" 42"},
      {u"%-5d|", 42, u"42   |"},
      {u"%05.3d", 42, u"  042"},  // a precision takes the zeros' place
      {u"%.0d|", 0, u"|"},
      {u"%u", -1, u"4294967295"},
      {u"%d", 0xFFFFFFFFu, u"-1"},
      {u"%llu", ~0ull, u"18446744073709551615"},
      {u"%I64d", INT64_MIN, u"-9223372036854775808"},
      {u"%I32x", 0x123456789LL, u"23456789"},
      {u"%hd", 0x18000, u"-32768"},
      {u"%#x", 255, u"0xff"},
      {u"%#06X", 255, u"0X00FF"},
      {u"%#o", 8, u"010"},
      {u"%p", 0xBEEF, u"0000BEEF"},
      {u"%c", u'Ж', u"Ж"},
      {u"%C", 0xC6, u"Ж"},
      {u"100%%", 1, u"100%"},
  };
  for (const auto& c : cases) EXPECT_EQ(FormatWideV(c.format, {&c.value, 1}), c.text);
}

TEST(Format, Doubles) {
  const struct {
    std::u16string_view format;
    double value;
    std::u16string_view text;
  } cases[] = {
      {u"%f", 55.751244, u"55.751244"},
      {u"%lf", -0.5, u"-0.500000"},
      {u"%.1f", 0.15, u"0.2"},  // rounded up as people do
      {u"%.0f", 2.5, u"3"},
      {u"%.2f", 0.996, u"1.00"},
      {u"%.2f", 0.006, u"0.01"},
      {u"%.2f", 0.0004, u"0.00"},
      {u"%.1f", 9.96, u"10.0"},
      {u"%.3f", 1234567890123.25, u"1234567890123.250"},
      {u"%07.1f", -3.14, u"-0003.1"},
      {u"%#.0f", 3, u"3."},
      {u"%e", 1500, u"1.500000e+003"},
      {u"%.2E", 0.00999, u"9.99E-003"},
      {u"%.0e", 95, u"1e+002"},
      {u"%e", 0, u"0.000000e+000"},
      {u"%g", 0.0001, u"0.0001"},
      {u"%g", 0.00001, u"1e-005"},
      {u"%g", 100000, u"100000"},
      {u"%g", 999999.5, u"1e+006"},
      {u"%#g", 1.5, u"1.50000"},
      {u"%g", 0, u"0"},
      {u"%4a|", 1.5, u"    |"},
      {u"%f", INFINITY, u"inf"},
  };
  for (const auto& c : cases) EXPECT_EQ(FormatWide(c.format, c.value), c.text);
  EXPECT_EQ(FormatWide(u"%.500f", DBL_MAX).size(), 309u + 1 + 30);
}

TEST(Format, Texts) {
  const char16_t* const none = nullptr;
  EXPECT_EQ(FormatWide(u"%s, %S", u"Ёж", "\xA8\xE6"), u"Ёж, Ёж");
  EXPECT_EQ(FormatWide(u"%s", none), u"(null)");
  EXPECT_EQ(FormatWide(u"%5s|%-5.2s|%*s|%-*s|", u"abc", u"abc", 4, u"x", -3, u"y"), u"  abc|ab   |   x|y  |");
  EXPECT_EQ(FormatWide(u"%s", std::u16string(5000, u'a')).size(), 4095u);
}

// Formats of language files are anybody's.
TEST(Format, FormatsThatDoNotFitTheirArguments) {
  EXPECT_EQ(FormatWide(u"%s %s %d.", u"one"), u"one  .");
  EXPECT_EQ(FormatWide(u"%d %f %s %s", u"text", 3, 4, 2.5), u"text 3.000000 4 2.5");
  EXPECT_EQ(FormatWide(u"%n%d", 5), u"5");
  EXPECT_EQ(FormatWide(u"50% \u0436 %y 5%", 1), u"50% \u0436 %y 5%");
  EXPECT_EQ(FormatWide(u"%99999999999999999999d", 1).size(), 4095u);
  EXPECT_EQ(FormatWide(u"%.99999999999d", 1).size(), 512u);
  EXPECT_EQ(FillName(u"Delete %s? %s %d", u"%s"), u"Delete %s? %s %d");
  EXPECT_EQ(FillName(u"Delete?", u"x"), u"Delete?");
}

TEST(Scan, ReadsByDirectives) {
  int32_t a = 0, b = 0;
  double lat = 0;
  std::u16string word;
  EXPECT_EQ(ScanEngineW(u"  12 , -3;55.5 Тверь", u"%d ,%d;%lf %s", &a, &b, &lat, &word), 4);
  EXPECT_EQ(a, 12);
  EXPECT_EQ(b, -3);
  EXPECT_EQ(lat, 55.5);
  EXPECT_EQ(word, u"Тверь");

  uint32_t hex = 0;
  uint16_t small = 0;
  int64_t big = 0;
  EXPECT_EQ(ScanEngineW(u"FFab 0x1A 12345678901", u"%X %i %I64d", &hex, &small, &big), 3);
  EXPECT_EQ(hex, 0xFFABu);
  EXPECT_EQ(small, 26);
  EXPECT_EQ(big, 12345678901);

  EXPECT_EQ(ScanEngineW(u"20090517", u"%4d%*2d%2d%n", &a, &b, &hex), 2);
  EXPECT_EQ(a, 2009);
  EXPECT_EQ(b, 17);
  EXPECT_EQ(hex, 8u);

  std::u16string rest;
  char16_t letter = 0;
  std::string narrow;
  EXPECT_EQ(ScanEngineW(u"key]-1=va lue|ж", u"%[]a-z]%*[^=]=%[^|]|%C", &word, &rest, &narrow), 3);
  EXPECT_EQ(word, u"key]");
  EXPECT_EQ(rest, u"va lue");
  EXPECT_EQ(narrow, "\xE6");
  EXPECT_EQ(ScanEngineW(u" x", u"%c%c", &letter, &word), 2);
  EXPECT_EQ(letter, u' ');
}

TEST(Scan, EndsWhereTextOrResultDoNotFit) {
  int32_t a = 0;
  double real = 0;
  EXPECT_EQ(ScanEngineW(u"", u"%d", &a), -1);
  EXPECT_EQ(ScanEngineW(u"   ", u"%d", &a), -1);
  EXPECT_EQ(ScanEngineW(u"x", u"%d", &a), 0);
  EXPECT_EQ(ScanEngineW(u"1", u"%d %d", &a, &a), 1);
  EXPECT_EQ(ScanEngineW(u"1 2", u"%d %d", &a), 1);      // no result left
  EXPECT_EQ(ScanEngineW(u"1 2", u"%s %d", &a, &a), 0);  // a text doesn't fit a number
  EXPECT_EQ(ScanEngineW(u"1", u"%d", &real), 0);
  EXPECT_EQ(ScanEngineW(u"abc", u"%[a-z", &a), 0);
  EXPECT_EQ(ScanEngineW(u"\u00A0"
                        u"1",
                        u"%d", &a),
            0);  // no blank to the scanner
}

TEST(Scan, NumbersLikeTheCLibrary) {
  const struct {
    std::u16string_view text;
    int base;
    int32_t asLong;
    uint32_t asUnsigned;
    size_t used;
  } cases[] = {
      {u"0x1A", 0, 26, 26, 4},
      {u"012", 0, 10, 10, 3},
      {u"012", 10, 12, 12, 3},
      {u"99999999999", 10, INT32_MAX, UINT32_MAX, 11},
      {u" -99999999999,", 10, INT32_MIN, UINT32_MAX, 13},
      {u"-1", 10, -1, UINT32_MAX, 2},
      {u"0xZ", 16, 0, 0, 1},
      {u"zz", 36, 1295, 1295, 2},
      {u" +", 10, 0, 0, 0},
      {u"", 0, 0, 0, 0},
  };
  for (const auto& c : cases) {
    size_t used = 99;
    EXPECT_EQ(WcsToLong(c.text, &used, c.base), c.asLong);
    EXPECT_EQ(used, c.used);
    EXPECT_EQ(WcsToULong(c.text, nullptr, c.base), c.asUnsigned);
  }
  EXPECT_EQ(WcsParseInt(u"abc"), 0);
  EXPECT_EQ(WcsParseInt(u"-0x10"), -16);
}

TEST(Scan, DoublesLikeTheFilesHoldThem) {
  const struct {
    std::u16string_view text;
    double value;
    size_t used;
    bool error;
  } cases[] = {
      {u" -12.5e1x", -125, 8, false},
      {u".5", 0.5, 2, false},
      {u"12e", 12, 3, false},
      {u"1.2.3", 1.2, 3, false},
      {u"-", 0, 0, true},
      {u"1e-2000", HUGE_VAL, 7, true},
      {u"1e400", HUGE_VAL, 5, true},
      {u"0e900", 0, 5, false},
      {u"1e-400", 0, 6, false},
      {u"37.6155", 376155 / 10000.0, 7, false},
  };
  for (const auto& c : cases) {
    size_t used = 99;
    bool error = !c.error;
    EXPECT_EQ(WcsToDoubleEx(c.text, &used, &error), c.value);
    EXPECT_EQ(used, c.used);
    EXPECT_EQ(error, c.error);
  }
  EXPECT_NEAR(WcsToDoubleEx(u"0." + std::u16string(900, u'3')), 1.0 / 3, 1e-14);
  EXPECT_DOUBLE_EQ(WcsToDoubleEx(u"1" + std::u16string(400, u'0') + u"e-400"), 1);
}

}  // namespace
