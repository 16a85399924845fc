#include <gtest/gtest.h>

#include "style/PoiTagIndex.h"
#include "style/TrDictionary.h"
#include "support/TempDevice.h"

namespace {

constexpr std::u16string_view kSaved = u"\\Navi\\poi.bxml";

// Food is on for everything; in it lies a category of its own.
constexpr std::u16string_view kText =
    u"<d><header attrLabel=\"200\"/><objects>"
    u"<category acron=\"FOOD__\" name=\"Food\" flags=\"0b11110000\">"
    u"<obj acron=\"CAFE__\" name=\"Cafe\" code=\"10\" flags=\"0b0\"><attr acron=\"KITCHN\" vals=\"1,2;3|4\"/></obj>"
    u"<obj acron=\"BAR___\" name=\"Bar\" code=\"11\" flags=\"0b1\"/>"
    u"<category acron=\"FAST__\" name=\"Fast food\" flags=\"0b0\">"
    u"<obj acron=\"BURGER\" name=\"Burgers\" code=\"12\" flags=\"0b0\"/></category></category>"
    u"<category acron=\"ROADS_\" name=\"Roads\" flags=\"0b0\">"
    u"<obj acron=\"FUEL__\" name=\"Fuel\" code=\"20\" flags=\"0b1010000\"/>"
    u"<obj acron=\"PARK__\" name=\"Parking\" code=\"21\" flags=\"0x10\"/></category></objects>"
    u"<attrDef code=\"200\" acron=\"NAME\" type=\"4\"/><attrDef code=\"300\" acron=\"KITCHN\" type=\"6\"/>"
    u"<list attr=\"KITCHN\"><i val=\"1\" acron=\"ITA\" name=\"Italian\"/><i val=\"4\" acron=\"JAP\" name=\"Japanese\"/>"
    u"<i acron=\"NONE\"/></list></d>";

struct Dictionary : testing::Test {
  Dictionary() { EXPECT_TRUE(dictionary.ParseText(kText, 7)); }

  uint32_t Flags(std::u16string_view acronym) {
    const int32_t category = dictionary.FindCategoryByAcron(acronym);
    return dictionary.GetFlags(category >= 0 ? category : dictionary.FindObjByAcron(acronym));
  }

  TempDevice device;
  TrDictionary dictionary;
};

}  // namespace

TEST_F(Dictionary, KnowsClassesAttributesAndNamesOfValues) {
  const int32_t cafe = dictionary.FindObjByCode(10);
  EXPECT_EQ(dictionary.FindObjByAcron(u"cafe__"), cafe);
  EXPECT_EQ(dictionary.GetName(cafe), u"Cafe");
  EXPECT_EQ(dictionary.GetAcron(cafe), u"CAFE__");
  EXPECT_EQ(dictionary.GetCode(cafe), 10);
  EXPECT_EQ(dictionary.GetParentCategory(cafe), dictionary.FindCategoryByAcron(u"FOOD__"));
  EXPECT_EQ(dictionary.GetVals(dictionary.FirstAttr(cafe)), (std::vector<int32_t>{1, 2, 3, 4}));
  EXPECT_EQ(dictionary.NextAttr(dictionary.FirstAttr(cafe)), TrDictionary::kNone);
  EXPECT_EQ(dictionary.GetHeaderLabel(), 200);
  EXPECT_EQ(dictionary.GetAttrDefType(200), 4);
  EXPECT_EQ(dictionary.GetCode(dictionary.FindAttrDefByAcron(u"KITCHN")), 300);
  const auto kitchens = dictionary.GetAttrList(u"KITCHN");
  ASSERT_EQ(kitchens.size(), 2u);
  EXPECT_EQ(kitchens.at(4).name, u"Japanese");

  const int32_t none = dictionary.FindObjByCode(99);
  EXPECT_EQ(none, TrDictionary::kNone);
  EXPECT_EQ(dictionary.GetCode(none), TrDictionary::kNoCode);
  EXPECT_FALSE(dictionary.GetName(none).data());
  EXPECT_EQ(dictionary.GetAttrDefType(201), -1);
  EXPECT_TRUE(dictionary.GetAttrList(u"NAME").empty());
}

TEST_F(Dictionary, HandsFlagsDownAndSumsThemUp) {
  EXPECT_EQ(Flags(u"CAFE__"), 0xF0u);
  EXPECT_EQ(Flags(u"BURGER"), 0xF0u);
  EXPECT_EQ(Flags(u"PARK__"), 0u);  // only 0b... is read
  EXPECT_EQ(Flags(u"ROADS_"), TrDictionary::kOnMap.partly | TrDictionary::kSearched.partly);

  ASSERT_TRUE(dictionary.SetGroupFlag(dictionary.FindObjByCode(12), TrDictionary::kOnMap, false));
  EXPECT_EQ(Flags(u"FAST__") & 0x10000010, 0u);
  EXPECT_EQ(Flags(u"FOOD__") & 0x10000010, 0x10000010u);  // its own classes agree, a category below differs
  ASSERT_TRUE(dictionary.SetGroupFlag(dictionary.FindCategoryByAcron(u"FOOD__"), TrDictionary::kOnMap, false));
  EXPECT_EQ(Flags(u"CAFE__"), 0xE0u);
  EXPECT_TRUE(dictionary.GetAllFlags() & 0x10);
  ASSERT_TRUE(dictionary.SetGroupFlag(dictionary.FindObjByCode(20), TrDictionary::kOnMap, false));
  EXPECT_FALSE(dictionary.GetAllFlags() & 0x10);
  EXPECT_FALSE(dictionary.SetGroupFlag(dictionary.FindAttrDef(200), TrDictionary::kOnMap, true));
  EXPECT_FALSE(dictionary.SetGroupFlag(TrDictionary::kNone, TrDictionary::kOnMap, true));

  dictionary.SetGroupAll(TrDictionary::kOnMap, true);
  EXPECT_EQ(dictionary.GetCodes(0x10), (std::vector<uint16_t>{10, 11, 12, 20, 21}));
  EXPECT_EQ(dictionary.GetCodes(0x20), (std::vector<uint16_t>{10, 11, 12}));
  EXPECT_TRUE(dictionary.HasCode(12) && !dictionary.HasCode(20));
  EXPECT_EQ(dictionary.GetSelectedObjects(), std::vector<int32_t>{dictionary.FindObjByCode(11)});
}

TEST_F(Dictionary, WalksOnlyWhatTheMapsShow) {
  const uint16_t codes[] = {12, 99};
  dictionary.SetObjectsVisible(codes);
  const int32_t food = dictionary.FirstCategory(dictionary.Top(), true);
  EXPECT_EQ(dictionary.GetAcron(food), u"FOOD__");
  EXPECT_EQ(dictionary.NextCategory(food, true), TrDictionary::kNone);
  EXPECT_EQ(dictionary.FirstObj(food, true), TrDictionary::kNone);
  EXPECT_EQ(dictionary.FirstObj(dictionary.FirstCategory(food, true), true), dictionary.FindObjByCode(12));
  EXPECT_EQ(dictionary.GetAcron(dictionary.NextCategory(food)), u"ROADS_");
  EXPECT_EQ(dictionary.NextObj(dictionary.FirstObj(food)), dictionary.FindObjByCode(11));
  dictionary.ClearShown();
  EXPECT_EQ(dictionary.FirstCategory(dictionary.Top(), true), TrDictionary::kNone);
}

TEST_F(Dictionary, KeepsSwitchesForTheSameVersionOnly) {
  const uint16_t shown[] = {10, 11, 12, 20, 21};
  dictionary.SetObjectsVisible(shown);
  dictionary.SetGroupFlag(dictionary.FindObjByCode(10), TrDictionary::kOnMap, false);
  dictionary.SetGroupFlag(dictionary.FindObjByCode(11), TrDictionary::kOnMap, false);
  ASSERT_TRUE(dictionary.Save(kSaved));

  TrDictionary next;
  EXPECT_FALSE(next.LoadSaved(kSaved, {8}));
  ASSERT_TRUE(next.LoadSaved(kSaved, {7}));
  // The category has a class below that is on; that doesn't switch the others on again.
  EXPECT_EQ(next.GetCodes(0x10), (std::vector<uint16_t>{12, 20}));
  EXPECT_EQ(next.FirstCategory(next.Top(), true), TrDictionary::kNone);
  EXPECT_FALSE(next.LoadSaved(u"\\Navi\\missing.bxml", {7}));
}

TEST(DictionaryText, MayBeDamaged) {
  TempDevice device;
  TrDictionary dictionary;
  EXPECT_FALSE(dictionary.ParseText(u"<d><objects<", 1));
  EXPECT_TRUE(dictionary.ParseText(u"<d><attrDef code=\"7\" acron=\"A\" type=\"1\"/></d>", 1));
  EXPECT_EQ(dictionary.GetAttrDefType(7), 1);
  dictionary.SetGroupAll(TrDictionary::kOnMap, true);

  std::u16string deep = u"<d><objects>";
  for (int i = 0; i < 20000; ++i) deep += u"<category acron=\"A\" flags=\"0b1\">";
  ASSERT_TRUE(dictionary.ParseText(deep, 1));
  EXPECT_TRUE(dictionary.SetGroupFlag(dictionary.FindCategoryByAcron(u"A"), TrDictionary::kOnMap, true));
}

TEST_F(Dictionary, IsSearchedByKeywords) {
  PoiTagIndex tags;
  EXPECT_FALSE(tags.Add(u"CAFE__", u"cafe"));
  tags.Reset(&dictionary);
  EXPECT_TRUE(tags.Add(u"CAFE__", u"cafe, coffee ,tea"));
  EXPECT_TRUE(tags.Add(u"BAR___", u"bar"));
  EXPECT_TRUE(tags.Add(u"FOOD__", u"eat,,restaurant"));
  EXPECT_FALSE(tags.Add(u"HOTEL_", u"hotel"));
  tags.Sort();

  constexpr struct {
    std::u16string_view text;
    size_t rest;
    std::u16string_view codes;
  } kCases[] = {
      {u"", 0, u""},
      {u"CA", 0, u"\u000A"},
      {u"cafe", 0, u"\u000A"},
      {u"cafe central", 5, u"\u000A"},
      {u"cafe - ", 7, u"\u000A"},
      {u"cafeteria", 0, u""},
      {u"coffee ", 0, u"\u000A"},
      {u"Eat here", 4, u"\u000A\u000B\u000C"},
      {u"hotel", 0, u""},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(std::string(c.text.begin(), c.text.end()));
    EXPECT_EQ(tags.Match(c.text), c.rest);
    EXPECT_EQ(dictionary.GetCodes(0x40), std::vector<uint16_t>(c.codes.begin(), c.codes.end()));
    EXPECT_FALSE(dictionary.IsAllSearched());
  }
  tags.Match(u"c");
  EXPECT_EQ(tags.GetKeyword(dictionary.FindObjByCode(10)), u"cafe");
  EXPECT_FALSE(tags.GetKeyword(dictionary.FindObjByCode(11)).data());
  dictionary.SetGroupAll(TrDictionary::kSearched, true);
  EXPECT_TRUE(dictionary.IsAllSearched());

  std::u16string letters = u"AD";
  tags.MergeInitials(letters);
  EXPECT_EQ(letters, u"ABCDERT");
}
