#include "TrUtils/text/Strings.h"

#include <gtest/gtest.h>

#include "TrUtils/text/WideString.h"

namespace {

TEST(Strings, ComparisonsFoldLikeTheSortedTables) {
  const struct {
    std::u16string_view a, b;
    int folded, exact;
    size_t diffAt;
  } cases[] = {
      {u"abc", u"ABC", 0, 1, 3}, {u"abc", u"abcd", -1, -1, 3}, {u"abcd", u"ABC", 1, 1, 3}, {u"ёлка", u"ЁЛКА", 0, 1, 4},
      {u"", u"", 0, 0, 0},       {u"a_", u"ab", 1, -1, 1},     {u"я", u"z", 1, 1, 0},
  };
  for (const auto& c : cases) {
    size_t diffAt = 99;
    EXPECT_EQ(WcsCmpEx(c.a, c.b, false, &diffAt), c.folded);
    EXPECT_EQ(diffAt, c.diffAt);
    EXPECT_EQ(WcsCmpEx(c.a, c.b, true), c.exact);
  }
  // Letters of code page 1251 fold, signs stay themselves.
  EXPECT_EQ(StrCmpFold("\xE0\xB8\xB3z", "\xC0\xA8\xB2Z"), 0);
  EXPECT_EQ(StrCmpFold("_", "`"), -1);
  EXPECT_EQ(StrCmpFold("\xFF", "z"), 1);  // bytes count from 0 to 255
  EXPECT_EQ(StrCmpFold("a", "A", true), 1);
  EXPECT_EQ(StrICmp("Voice.WAV", "voice.wav"), 0);
  EXPECT_EQ(WcsICmp(u"ЁЖ", u"ёж"), 0);
  EXPECT_EQ(WcsICmp(u"À", u"à"), -1);
  EXPECT_EQ(WStringICmp(u"ÀЁ", u"àё"), 0);
}

TEST(Strings, ComparisonsThatPassOverCharacters) {
  size_t diffAt = 0;
  EXPECT_EQ(WcsCmpSkipping(u"O'Con-nor", u"oconnor", u"'-"), 0);
  EXPECT_EQ(WcsCmpSkipping(u"o'c", u"ocx", u"'", &diffAt), -1);  // ends before the other
  EXPECT_EQ(diffAt, 2u);
  EXPECT_EQ(WcsCmpSkipping(u"o'cxy", u"ocx", u"'"), 1);
  EXPECT_TRUE(WcsHasPrefixSkipping(u"St. Mary", u"STM", u". "));
  EXPECT_FALSE(WcsHasPrefixSkipping(u"St.", u"stm", u"."));
  EXPECT_FALSE(WcsHasPrefixSkipping(u"St.", u"", u"."));

  EXPECT_EQ(WcsCmpUpTo(u"abc,x", u"ABC;y", false, u",;"), 0);
  EXPECT_EQ(WcsCmpUpTo(u"abc", u"abc;y", false, u",;"), 0);
  EXPECT_EQ(WcsCmpUpTo(u"ab,x", u"abc", false, u",;"), -1);
  EXPECT_EQ(WcsCmpUpTo(u"abc", u"ab", false, u",;"), 1);
  EXPECT_EQ(WcsCmpUpTo(u"abd", u"abc", true, u""), 1);

  EXPECT_TRUE(WcsHasPrefix(u"Улица", u"УЛ"));
  EXPECT_FALSE(WcsHasPrefix(u"Улица", u"УЛ", true));
  EXPECT_FALSE(WcsHasPrefix(u"any", u""));
}

TEST(Strings, SearchesAnswerThePlaceBehindTheMatch) {
  EXPECT_EQ(WcsStrFold(u"Hello", u"LL"), 4u);
  EXPECT_EQ(WcsStrFold(u"Hello", u"LL", true), kNotFound);
  EXPECT_EQ(WcsStrFold(u"aab", u"AB"), 3u);
  EXPECT_EQ(WcsStrFold(u"", u""), kNotFound);
  EXPECT_EQ(StrStrFold("\xCC\xEE\xF1\xEA\xE2\xE0", "\xD1\xCA"), 4u);
  EXPECT_EQ(WcsFindInLine(u"b", u"a\r\nb"), kNotFound);
  EXPECT_EQ(StrFindInLine("b", "ab\nb"), 2u);

  const std::u16string_view path = u"a:\\b\\c";
  DelimRun run = WcsFindDelimRun(u":\\", path);
  EXPECT_EQ(run.begin, 1u);
  EXPECT_EQ(run.end, 3u);
  run = WcsFindDelimRun(u":\\", path, run.end);
  EXPECT_EQ(run.end, 5u);
  EXPECT_EQ(WcsFindDelimRun(u":\\", path, run.end).begin, kNotFound);
  EXPECT_EQ(WcsFindDelimRun(u"\\", u"a\\").end, kNotFound);
}

TEST(Strings, IntegersAreReadAsFilesHoldThem) {
  const struct {
    const char* text;
    int32_t narrow, wide;
    size_t usedNarrow, usedWide;
  } cases[] = {
      {"12a", 12, 12, 2, 2}, {"-5", -5, -5, 2, 2},           {"--5", -5, -5, 3, 3}, {"0-5", -5, -5, 3, 3},
      {"5-1", 5, 5, 1, 1},   {" \t7 8", 7, 7, 3, 3},         {"0 5", 5, 0, 3, 1},   {"+5", 0, 0, 0, 0},
      {"08", 8, 8, 2, 2},    {"4294967295", -1, -1, 10, 10}, {"", 0, 0, 0, 0},
  };
  for (const auto& c : cases) {
    size_t used = 99;
    EXPECT_EQ(StrToInt(c.text, &used), c.narrow) << c.text;
    EXPECT_EQ(used, c.usedNarrow) << c.text;
    const std::string_view text = c.text;
    EXPECT_EQ(WcsToInt(std::u16string(text.begin(), text.end()), &used), c.wide) << c.text;
    EXPECT_EQ(used, c.usedWide) << c.text;
  }
  size_t used = 0;
  EXPECT_EQ(WcsHexToUInt(u" 0x1fG", &used), 31u);
  EXPECT_EQ(used, 5u);
  EXPECT_EQ(WcsHexToUInt(u"1F"), 31u);
  EXPECT_EQ(WcsHexToUInt(u"01F", &used), 0u);
  EXPECT_EQ(used, 1u);
  EXPECT_EQ(WcsBinToUInt(u"0b1012"), 5u);
  EXPECT_EQ(WcsBinToUInt(u"101"), 0u);
}

TEST(Strings, DecimalsAreReadAndWrittenAsFilesHoldThem) {
  const struct {
    const char* text;
    double value;
    size_t used;
  } cases[] = {{" 12.5x", 12.5, 5}, {"1-2", -12, 3}, {"1.2.3", 1.23, 5}, {"-.25", -0.25, 4},
               {"1e5", 1, 1},       {"3 4", 3, 1},   {"0 4", 4, 3},      {"55.751244", 55.751244, 9}};
  for (const auto& c : cases) {
    size_t used = 0;
    EXPECT_EQ(StrToDouble(c.text, &used), c.value) << c.text;
    EXPECT_EQ(used, c.used) << c.text;
  }
  EXPECT_NEAR(WcsToDouble(u"0." + std::u16string(2000, u'3')), 1.0 / 3, 1e-14);

  EXPECT_EQ(DoubleToFixed(12.5, 6), "12.5");
  EXPECT_EQ(DoubleToFixed(-0.25, 6), "-0.25");
  EXPECT_EQ(DoubleToFixed(7, 6), "7.");
  EXPECT_EQ(DoubleToFixed(1.999, 2), "1.99");
  EXPECT_EQ(DoubleToFixed(1e300, 2), "4294967295.");
  EXPECT_EQ(UIntToDigits(0), "0");
  EXPECT_EQ(UIntToDigits(0xFFFFFFFF, 2), std::string(32, '1'));
  EXPECT_EQ(UIntToWcs(0xBEEF, 16), u"BEEF");
}

TEST(WideString, SplittingAndTrimming) {
  std::u16string text = u" \ta b\t ";
  WStringTrim(text);
  EXPECT_EQ(text, u"a b");
  EXPECT_EQ(Trimmed(u" \t "), u"");

  using Texts = std::vector<std::u16string>;
  EXPECT_EQ(WStringSplit(u"a,,b,", u","), (Texts{u"a", u"", u"b"}));
  EXPECT_EQ(WStringSplit(u"", u","), Texts());
  EXPECT_EQ(WStringSplit(u"a, b", u", "), (Texts{u"a", u"b"}));

  Texts tokens;
  size_t position = 0;
  do { tokens.push_back(WStringNextToken(u";;a;;bc;", u";", position)); } while (!tokens.back().empty());
  EXPECT_EQ(tokens, (Texts{u"a", u"bc", u""}));
  EXPECT_EQ(position, static_cast<size_t>(-1));

  std::u16string before = u"k=v=w", after;
  WStringSplitAt(before, u"=", before, after);
  EXPECT_EQ(before, u"k");
  EXPECT_EQ(after, u"v");
  WStringSplitAt(u"alone", u"=", before, after);
  EXPECT_EQ(before, u"");
  EXPECT_EQ(after, u"alone");

  EXPECT_EQ(WStringAfterLast(u"C:\\dir\\file", u'\\'), u"file");
  EXPECT_EQ(WStringBeforeLast(u"C:\\dir\\file", u'\\'), u"C:\\dir");
  EXPECT_EQ(WStringAfterLast(u"file", u'\\'), u"file");
  EXPECT_EQ(WStringBeforeLast(u"file", u'\\'), u"file");
  EXPECT_EQ(WStringBetween(u"C:\\dir\\file.txt", u'\\', u'.'), u"file");
}

TEST(WideString, ReplacingAndCleaning) {
  std::u16string text = u"a   b";
  EXPECT_EQ(WStringReplaceAll(text, u"  ", u" "), 2);
  EXPECT_EQ(text, u"a b");
  EXPECT_EQ(WStringReplaceAll(text, u"b", u"bb"), 1);
  EXPECT_EQ(text, u"a bb");
  EXPECT_EQ(WStringReplaceAll(text, u"b", u""), 2);
  EXPECT_EQ(WStringReplaceAll(text, u"", u"x"), 0);
  EXPECT_EQ(WStringReplaceChar(text, u' ', u'_'), 1);
  EXPECT_EQ(text, u"a_");
  EXPECT_EQ(CleanField(std::u16string(u"a|b\r\nc\0;d", 9), u"|"), u"a b  c ;d");
}

}  // namespace
