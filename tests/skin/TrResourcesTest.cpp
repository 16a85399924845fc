#include "skin/TrResources.h"

#include <gtest/gtest.h>

#include "skin/ScreenPalette.h"
#include "support/TestSkin.h"

namespace {

std::string XmlEntry(std::u16string elements) {
  std::ranges::replace(elements, u'\'', u'"');
  const std::u16string text = u"\uFEFF<skin>" + elements + u"</skin>";
  return {reinterpret_cast<const char*>(text.data()), text.size() * 2};
}

struct Resources : testing::Test {
  TestSkin skin;
  TrResources& resources = GetSkinResources();
};

TEST_F(Resources, FollowsAliasesAndFallsBack) {
  skin.Add(u"<stringtable><table/></stringtable>");
  const std::pair<const char16_t*, const char16_t*> entries[] = {
      {u"ok", u"Fine"}, {u"alias", u"@ok"}, {u"lost", u"@gone"}, {u"self", u"@SELF"},
      {u"ne", u"One"},  {u"empty", u""},    {u"a", u"@b"},       {u"b", u"@a"}};
  for (const auto& [key, text] : entries) resources.SetString(key, text);
  const struct {
    std::u16string_view key, plain, withFallback;
  } cases[] = {{u"Hello", u"Hello", u"Hello"},
               {u"", u"", u""},
               {u"@@", u"@", u"@"},
               {u"@@x", u"@x", u"?"},
               {u"@ok", u"Fine", u"Fine"},
               {u"@OK", u"OK", u"?"},
               {u"@alias", u"Fine", u"Fine"},
               {u"@lost", u"gone", u"?"},
               {u"@self", u"self", u"?"},
               {u"@ne", u"One", u"One"},
               {u"@empty", u"empty", u"?"},
               {u"@a", u"a", u"?"}};
  for (const auto& [key, plain, withFallback] : cases) {
    EXPECT_EQ(Localize(key), plain);
    EXPECT_EQ(Localize(key, u"?"), withFallback);
  }
  EXPECT_EQ(resources.PeekPublished(u"@empty"), u"");
  EXPECT_EQ(resources.PeekPublished(u"@lost"), u"gone");
  EXPECT_EQ(resources.FormatPathTitle(u"Menu", u"ok"), u"Menu \u203A Fine");
  EXPECT_EQ(resources.LocalizeString(std::u16string(300, u'x')).size(), 254u);
}

TEST_F(Resources, LanguagesAndDocumentsComeBackAfterTheyWereReleased) {
  const auto language = [](std::u16string id, std::u16string name, std::u16string yes) {
    return XmlEntry(u"<langname id='" + id + u"' name='" + name + u"' sname='" + name +
                    u"'/><stringtable><table langid='" + id + u"'><string name='yes' value='" + yes +
                    u"'/></table></stringtable><menu name='main'><props title='" + name + u"'/></menu>");
  };
  skin.OpenPack(
      {{"en.xml", language(u"1", u"en", u"Yes")}, {"ru.xml", language(u"2", u"ru", u"Да")}, {"bad.xml", "<<"}});
  EXPECT_TRUE(resources.AddDocument(u"pack\\en.xml"));
  EXPECT_FALSE(resources.AddDocument(u"pack\\bad.xml"));
  EXPECT_TRUE(resources.AddDocument(u"pack\\ru.xml"));
  resources.SetLanguage(1);
  resources.SetString(u"shown", u"1");
  EXPECT_EQ(Localize(u"@yes"), u"Yes");

  resources.ReleaseDocuments();
  EXPECT_EQ(resources.SetLanguage(2), 1u);
  EXPECT_EQ(Localize(u"@yes"), u"Да");
  EXPECT_EQ(Localize(u"@shown"), u"shown");
  EXPECT_EQ(resources.GetLanguageShortName(1), u"en");

  resources.ReleaseDocuments();
  TrResources::MenuTexts texts;
  const TrResources::ShownMenu menu(texts);
  resources.LoadMenuProps(u"main", texts);
  EXPECT_EQ(Localize(u"@title"), u"ru") << "The later document wins.";
}

TEST_F(Resources, AMenuReplacesTheTextsOfTheMenuBefore) {
  skin.Add(
      u"<stringtable><table><string name='curpalette' value='day_2x'/><string name='t' "
      u"value='Text'/></table></stringtable>"
      u"<menu name='two'><props title='Two' nextmenu='one' zoom='3'/><items><item name='a' tip='@t' image='x'/>"
      u"<item name='b' image='general:y'/></items></menu>"
      u"<menu name='one'><props layout='l'/><items><item name='c'/></items></menu>"
      u"<menu name='bare'><props title='Bare'/></menu>");
  const auto shown = [this](std::initializer_list<std::u16string_view> keys) {
    std::u16string texts;
    for (const auto key : keys) texts.append(resources.PeekPublished(key)).append(u"|");
    return texts;
  };
  TrResources::MenuTexts texts;
  const TrResources::ShownMenu menu(texts);
  ASSERT_TRUE(resources.LoadMenuProps(u"two", texts));
  EXPECT_EQ(shown({u"@zoom", u"@icon1_text", u"@icon1_image", u"@icon2_image", u"@icon2_invoke", u"@icon32_text"}),
            u"3|Text|day_2x:x|general:y|b||");
  const std::shared_ptr<XmlDoc> one = resources.OpenNode(u"menu", u"one");
  ASSERT_TRUE(one->Find(u"items\\item"));
  one->SetAttr(u"tip", u"Set");
  ASSERT_TRUE(resources.LoadMenuProps(u"one", texts));
  EXPECT_EQ(shown({u"@title", u"@nextmenu", u"@layout", u"@icon1_text", u"@icon2_invoke"}), u"||l|Set||");
  EXPECT_FALSE(resources.LoadMenuProps(u"bare", texts));
  EXPECT_FALSE(resources.LoadMenuProps(u"missing", texts));
  EXPECT_EQ(shown({u"@title", u"@icon1_invoke"}), u"Bare|c|");
}

TEST_F(Resources, ThePixelCountChoosesTheImages) {
  const std::pair<int, std::u16string_view> cases[] = {{1081, u"day"},    {1082, u"day_1.5x"}, {2961, u"day_1.5x"},
                                                       {5035, u"day_2x"}, {18000, u"day_3x"},  {18001, u"day_4x"}};
  GetCoreContext().screenHeight = 100;
  for (const auto& [width, folder] : cases) {
    GetCoreContext().screenWidth = width;
    EXPECT_EQ(GetPaletteForScreen(), folder);
  }
}

}  // namespace
