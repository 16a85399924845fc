#include "TrUtils/text/StringDict.h"

#include <gtest/gtest.h>

namespace {

std::u16string Keys(const StringDict& dict) {
  std::u16string all;
  for (uint32_t i = 0; i < dict.Count(); ++i) all.append(dict.KeyAtW(dict.At(i)->offset)) += u' ';
  return all;
}

}  // namespace

TEST(StringDict, KeepsEachKeyOnceSortedWithoutRegardToCase) {
  StringDict dict(1, 1);
  const uint32_t gamma = dict.AddKeyW(u"gamma", 1);
  const uint32_t alpha = dict.AddKeyW(u"Alpha", 2);
  dict.AddKeyW(u"beta", 3);
  EXPECT_EQ(dict.AddKeyW(u"ALPHA", 4), alpha);
  EXPECT_EQ(Keys(dict), u"Alpha beta gamma ");
  EXPECT_EQ(dict.FindW(u"alpha")->value, 4u);
  EXPECT_EQ(dict.FindW(u"Gamma")->offset, gamma);
  EXPECT_STREQ(dict.KeyAtA(0), nullptr);
  for (const auto* absent : {u"", u"a", u"alphabet", u"zeta"}) EXPECT_EQ(dict.FindW(absent), nullptr);
}

TEST(StringDict, SortsWhatWasAppended) {
  StringDict appended;
  StringDict added;
  for (const auto* key : {u"road", u"Area", u"line", u"\u0416\u0443\u043A", u"\u0430\u0440\u043A\u0430"}) {
    EXPECT_EQ(appended.AppendUnsorted(key, 0), added.AddKeyW(key, 0));
  }
  appended.SortEntries();
  EXPECT_EQ(Keys(appended), Keys(added));
}

TEST(StringDict, TakesEightBitKeysToo) {
  StringDict dict;
  dict.AddKeyA("menu", 1);
  dict.AddKeyA("Button", 2);
  dict.AddKeyA("MENU", 3);
  ASSERT_EQ(dict.Count(), 2u);
  EXPECT_EQ(dict.FindA("Menu")->value, 3u);
  EXPECT_STREQ(dict.KeyAtA(dict.At(0)->offset), "Button");
  dict.Free();
  EXPECT_EQ(dict.FindA("menu"), nullptr);
  EXPECT_EQ(dict.AddKeyA("menu", 1), 0u);
}
