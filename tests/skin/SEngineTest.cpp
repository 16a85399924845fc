#include "skin/SEngine.h"

#include <gtest/gtest.h>

#include <set>

#include "TrUtils/text/WideString.h"
#include "mapdata/ObjectSets.h"
#include "skin/LetterCase.h"

namespace {

using Names = std::vector<std::u16string>;

void Fill(SEngineListSource& source, const Names& names) {
  for (const std::u16string& name : names) source.AddItem({.name = name});
  source.BuildWordIndex();
}

Names Rows(const SEngineListSource& source) {
  Names names;
  for (int row = 0; row < source.GetCount(); ++row) names.push_back(source.GetRow(row).name);
  return names;
}

Names Find(SEngineListSource& source, std::u16string_view text, const SEngineQueryOptions& options = {}) {
  EXPECT_TRUE(source.Query(text, options));
  return Rows(source);
}

}  // namespace

TEST(SEngine, FindsNamesByTheBeginningsOfTheirWords) {
  SEngineListSource source;
  Fill(source, {u"Lenina", u"Kalenina", u"Novaya Lenina", u"Šumska  cesta (stara)", u"Главная"});
  const std::pair<std::u16string_view, Names> cases[] = {
      {u"len", {u"Lenina", u"Novaya Lenina"}},
      {u"len nov", {u"Novaya Lenina"}},
      {u"LEN ", {u"Novaya Lenina"}},
      {u"c  š", {u"Šumska  cesta (stara)"}},
      {u"sum", {u"Šumska  cesta (stara)"}},
      {u"len  nov", {}},
      {u"stara", {}},
      {u"гЛ", {u"Главная"}},
  };
  for (const auto& [text, names] : cases) EXPECT_EQ(Find(source, text), names) << WcsToMb(text);
  EXPECT_EQ(Find(source, u"", {.filter = u"*"}).size(), 4u);
  EXPECT_EQ(Find(source, u"n", {.filter = u"Lenina"}), Names{u"Novaya Lenina"});
  EXPECT_EQ(Find(source, u"l", {.filter = u"Lenina"}), Names{});
}

TEST(SEngine, TellsWhereTheFirstHitMatches) {
  SEngineListSource source;
  Fill(source, {u"Kalenina Lenina", u"Lenina"});
  int matchAt = -1;
  source.Query(u"len", {.matchAt = &matchAt});
  EXPECT_EQ(matchAt, 9);
}

// Types and deletes at random, always with an offered letter.
TEST(SEngine, AgreesWithAPlainScanAndOffersOnlyLettersThatLeadOn) {
  std::minstd_rand random(7);
  Names names(300);
  for (std::u16string& name : names) name = RandomName(random);
  SEngineListSource source;
  Fill(source, names);
  const auto scan = [&names](const std::u16string& text) {
    Names typed = WStringSplit(ToPlainLetters(text) + u" ", u" "), found;
    std::ranges::copy_if(names, std::back_inserter(found), [&typed](const std::u16string& name) {
      const Names words = WStringSplit(ToPlainLetters(name), u" ");
      return words.size() >= typed.size() && std::ranges::all_of(typed, [&words](const std::u16string& start) {
               return std::ranges::any_of(words, [&start](const auto& word) { return word.starts_with(start); });
             });
    });
    return found;
  };
  std::u16string text;
  for (int key = 0; key < 300; ++key) {
    std::u16string letters;
    const Names found = Find(source, text, {.nextLetters = &letters});
    ASSERT_EQ(found, scan(text)) << WcsToMb(text);
    ASSERT_FALSE(found.empty()) << WcsToMb(text);
    if (letters.empty() || random() % 5 == 0) {
      text.resize(random() % (text.size() + 1));
    } else {
      text += letters[random() % letters.size()];
    }
  }
}

TEST(SEngine, OffersAnyLetterAmongVeryManyNames) {
  SEngineListSource source;
  Fill(source, Names(512, u"Mill Lane"));
  std::u16string letters;
  source.Query(u"", {.nextLetters = &letters});
  EXPECT_EQ(std::set(letters.begin(), letters.end()), (std::set{u'l', u'm'}));
  Fill(source, {u"One more"});
  source.Query(u"", {.nextLetters = &letters});
  EXPECT_EQ(letters, u"*");
}

TEST(SEngine, AChangedTableIsSearchedAnew) {
  SEngineListSource source;
  Fill(source, {u"Oak", u"Long"});
  EXPECT_EQ(Find(source, u"l"), Names{u"Long"});
  Fill(source, {u"Lodge"});
  EXPECT_EQ(Rows(source), Names{u"Long"});
  EXPECT_EQ(Find(source, u"lo"), (Names{u"Long", u"Lodge"}));
  source.Clear();
  Fill(source, {u"Lonely"});
  EXPECT_EQ(Find(source, u"lon"), Names{u"Lonely"});
  EXPECT_FALSE(SEngine().Query(u""));
}

TEST(SEngine, SortsWithoutRegardToCase) {
  SEngineListSource source;
  Fill(source, {u"b", u"A", u"ab", u"a"});
  source.Sort();
  EXPECT_EQ(Find(source, u""), (Names{u"A", u"a", u"ab", u"b"}));
}
