#include "TrUtils/text/CodePage.h"

#include <gtest/gtest.h>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "support/TempDevice.h"

namespace {

TEST(CodePage, Utf8GoesBothWaysAndBadBytesBecomeReplacements) {
  const std::u16string all = u"a\u007F\u0080\u07FF\u0800\uFFFF\U00010000\U0010FFFF end of a longer plain text";
  EXPECT_EQ(MbToWcs(WcsToMb(all)), all);
  EXPECT_EQ(WcsToMb(u"\u0451\u20AC\U0001F697"), "\xD1\x91\xE2\x82\xAC\xF0\x9F\x9A\x97");

  const struct {
    std::string_view bytes;
    std::u16string_view text;
  } bad[] = {
      {"a\x80z", u"a\uFFFDz"},                            // goes on nothing
      {"\xC1\x81", u"\uFFFD\uFFFD"},                      // a long form of 'A'
      {"\xE0\x80\x80", u"\uFFFD\uFFFD\uFFFD"},            // and of NUL
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},            // half a surrogate pair
      {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},  // past the last character
      {"\xE2\x82", u"\uFFFD"},                            // cut
      {"\xF0\x9F\x9A"
       "b",
       u"\uFFFD"
       "b"},
      {"\xFF", u"\uFFFD"},
  };
  for (const auto& c : bad) EXPECT_EQ(MbToWcs(c.bytes), c.text);
  EXPECT_EQ(WcsToMb(u"a\xD800z\xDC00"), "a\xEF\xBF\xBDz\xEF\xBF\xBD");
}

// Names in charts and files were written with one table, formats and the wire use another; they differ in two signs.
TEST(CodePage, CyrillicTables) {
  const std::string letters = "\xC0\xE0\xFF\xA8\xB8\xAA\xBA\xAF\xBF\xB2\xB3";
  const std::u16string wide = u"АаяЁёЄєЇїІі";
  EXPECT_EQ(MbToWcs(letters, 1251), wide);
  EXPECT_EQ(WcsToMb(wide, 1251), letters);
  EXPECT_EQ(AsciiToWcs(letters), wide);
  EXPECT_EQ(WcsToAscii(wide), letters);

  EXPECT_EQ(MbToWcs("\xB9\x85\x93", 1251), u"\u00B9\u0085\u0093");
  EXPECT_EQ(AsciiToWcs("\xB9\x85\x93"), u"№…\u0093");
  EXPECT_EQ(WcsToMb(u"№…Ђ“\u00B9\u4E2D", 1251), "\xB9\x85\x80\x93\xB9?");
  EXPECT_EQ(WcsToAscii(u"№…\u0100"), "\xB9\x85?");
}

TEST(CodePage, OtherPagesGoThroughTheSystem) {
  EXPECT_EQ(MbToWcs("caf\xE9 \x80", 1252), u"café €");
  EXPECT_EQ(WcsToMb(u"café Ж €", 1252), "caf\xE9 ? \x80");
  EXPECT_EQ(MbToWcs("\x93\x8C\x8B\x9E\x80!", 932), u"東京\uFFFD!");
  const std::string longText(2000, '\xE9');
  EXPECT_EQ(MbToWcs(longText, 1250), std::u16string(2000, u'é'));
  EXPECT_EQ(MbToWcs("text", 99999), u"");
}

TEST(CodePage, CaseTables) {
  // The sign between the Latin letters is folded with them, and so is the sharp s.
  const std::u16string lower = u"azà\u00FF\u00F7ğışǝаяѐё";
  const std::u16string upper = u"AZÀ\u00DF\u00D7ĞİŞƏАЯЀЁ";
  for (size_t i = 0; i < lower.size(); ++i) {
    EXPECT_EQ(WcharToUpper(lower[i]), upper[i]) << i;
    EXPECT_EQ(WcharToLower(upper[i]), lower[i]) << i;
  }
  EXPECT_EQ(WcharToLower(u'\u04D8'), u'\u04D9');
  EXPECT_EQ(WcharToUpper(u'\u04D9'), u'\u04D9');  // has no way back
  EXPECT_EQ(WcharToLowerBasic(u'Я'), u'я');
  EXPECT_EQ(WcharToUpperBasic(u'ё'), u'Ё');
  EXPECT_EQ(WcharToLowerBasic(u'À'), u'À');
  EXPECT_EQ(WcharToUpperBasic(u'\u0131'), u'\u0131');
  EXPECT_EQ(WcharToUpper(u'\uFFFF'), u'\uFFFF');
}

TEST(CodePage, CyrillicTextSurvivesFileFormatScanAndBothCodePages) {
  const TempDevice device;
  const std::u16string street = u"Ёлкин_проезд,_подъезд";
  const std::u16string line = FormatWide(u"%s %S %d", street, WcsToMb(street, 1251), 7);
  ASSERT_TRUE(WriteUtf16File(line, u"\\Navi\\street.txt"));
  std::u16string read;
  ASSERT_TRUE(ReadUtf16File(read, u"\\Navi\\street.txt"));
  ASSERT_EQ(read, line);

  std::u16string wide;
  std::string narrow;
  int32_t number = 0;
  ASSERT_EQ(ScanEngineW(read, u"%s %hs %d", &wide, &narrow, &number), 3);
  EXPECT_EQ(wide, street);
  EXPECT_EQ(MbToWcs(narrow, 1251), street);
  EXPECT_EQ(MbToWcs(WcsToMb(street)), street);
  EXPECT_EQ(number, 7);
}

}  // namespace
