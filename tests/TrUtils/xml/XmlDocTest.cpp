#include "TrUtils/xml/XmlDoc.h"

#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/files/ZipArchive.h"
#include "platform/Files.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

std::string Bytes(std::u16string_view text) { return {reinterpret_cast<const char*>(text.data()), text.size() * 2}; }

// Documents in a language pack.
struct XmlDocPack : testing::Test {
  TempDevice device;
  ZipArchive pack;

  ~XmlDocPack() override { XmlDoc::SetArchive(nullptr); }
  void Write(std::u16string_view menus) {
    pack.Close();
    ASSERT_TRUE(WriteTestZip(device.Root() + "/Navi/LangPack.rsr",
                             {{"general/menus.xml", Bytes(menus)}, {"general/empty.xml", ""}}));
    ASSERT_TRUE(pack.Open(u"\\Navi\\LangPack.rsr"));
    XmlDoc::SetArchive(&pack);
  }
};

constexpr std::u16string_view kMenus = u"\\Navi\\LangPack.rsr\\General/Menus.xml";
constexpr std::u16string_view kMenusCache = u"\\Navi\\Menus.bxml";

// A skin in small.
struct XmlDocCursor : testing::Test {
  XmlDoc doc;

  XmlDocCursor() {
    EXPECT_TRUE(
        doc.LoadText(uR"(<skin><menu name="main" w="12px" h="abc"><items><item k="a"/><item k="b"/></items></menu>)"
                     uR"(<Menu name="find"/><menu name="map"><props k="p"/></menu></skin>)"));
    doc.GoRoot();
  }
  std::u16string Here(std::u16string_view attr) const { return std::u16string(doc.GetAttr(attr, u"-")); }
};

}  // namespace

TEST_F(XmlDocPack, ParsesOnceAndLoadsItsCacheUntilTheEntryChanges) {
  Write(u"\uFEFF<skin><menu name=\"main\"/></skin>");
  XmlDoc doc;
  ASSERT_TRUE(doc.Load(kMenus));
  EXPECT_FALSE(doc.Tree().FromCache());
  XmlDoc again;
  ASSERT_TRUE(again.Load(kMenus));
  EXPECT_TRUE(again.Tree().FromCache());
  EXPECT_TRUE(again.Find(u"\\\\menu:name=main"));

  // The same name, size and time.
  Write(u"\uFEFF<skin><menu name=\"quit\"/></skin>");
  again.Clear();
  EXPECT_FALSE(again.IsLoaded());
  ASSERT_TRUE(again.EnsureLoaded());
  EXPECT_FALSE(again.Tree().FromCache());
  EXPECT_TRUE(again.Find(u"\\\\menu:name=quit"));

  again.SetAttr(u"name", u"exit");
  ASSERT_TRUE(again.Load(kMenus));
  EXPECT_EQ(again.GetAttr(u"name"), u"exit");
  // What was set on an element of one document says nothing about another's.
  ASSERT_TRUE(again.Load(u"\\General/Menus.xml"));
  EXPECT_EQ(again.GetAttr(u"name"), u"quit");
}

TEST_F(XmlDocPack, AFailureLeavesNoHalfDocument) {
  XmlDoc doc;
  EXPECT_FALSE(doc.EnsureLoaded());
  XmlDoc::SetArchive(nullptr);
  EXPECT_FALSE(doc.Load(kMenus));
  Write(u"\uFEFF<skin>\n<menu name=\"main\"/>\n<menu /></skin>");
  EXPECT_FALSE(doc.Load(kMenus));
  EXPECT_FALSE(doc.IsLoaded());
  EXPECT_FALSE(doc.Load(u"\\Navi\\LangPack.rsr\\general/empty.xml"));
  EXPECT_FALSE(doc.Load(u"\\Navi\\LangPack.rsr\\general/missing.xml"));
  platform::FileEntry entry;
  EXPECT_FALSE(platform::FindEntry(kMenusCache, entry));
  std::vector<uint8_t> log;
  ASSERT_TRUE(ReadWholeFile(u"\\Navi\\Log\\errors.txt", log));
  EXPECT_NE(std::string(log.begin(), log.end()).find("Error loading '\\Navi\\LangPack.rsr\\General/Menus.xml': line 3"),
            std::string::npos);
}

TEST_F(XmlDocCursor, FindsElementsByNamePathAndAttribute) {
  const struct {
    const char16_t* name;
    int32_t n;
    const char16_t* attr;
    const char16_t* value;  // null: not found
  } cases[] = {
      {u"menu", 0, u"name", u"main"},
      {u"MENU", 1, u"name", u"find"},
      {u"menu", 3, u"name", nullptr},
      {u"menu", -1, u"name", nullptr},
      {u"menu:name=map", 0, u"name", u"map"},
      {u"menu:name=ma", 0, u"name", nullptr},
      {u"menu:name=", 2, u"name", u"map"},
      {u"menu\\items\\item:k=b", 0, u"k", u"b"},
      {u"menu\\items\\", 0, u"k", nullptr},
      {u"", 0, u"k", nullptr},
      {u"\\\\menu:name=map\\props", 0, u"k", u"p"},
      {u"\\\\skin", 0, u"name", nullptr},
  };
  for (const auto& c : cases) {
    doc.GoRoot();
    EXPECT_EQ(doc.Find(c.name, c.n), c.value != nullptr);
    if (c.value) {
      EXPECT_EQ(Here(c.attr), c.value);
    } else {
      EXPECT_EQ(doc.Current(), 0);
    }
  }
}

TEST_F(XmlDocCursor, LoopsGoOnAfterWhatWasReadInside) {
  std::u16string seen;
  for (int32_t n = 0; doc.Find(u"menu", n); ++n) {
    seen += Here(u"name") + u":";
    EXPECT_FALSE(doc.Find(u"absent"));
    if (doc.Find(u"items")) {
      for (int32_t i = 0; doc.Find(u"item", i); ++i) seen += Here(u"k");
      doc.Leave();
      doc.Leave();
    }
    seen += u' ';
  }
  EXPECT_EQ(seen, u"main:ab find: map: ");
  doc.Leave();
  EXPECT_EQ(doc.Current(), 0);
  // A jump ends the loop: its next step would otherwise look among the wrong siblings.
  EXPECT_TRUE(doc.Find(u"menu", 0));
  EXPECT_TRUE(doc.Find(u"\\\\menu:name=main\\items"));
  EXPECT_TRUE(doc.Find(u"item", 1));
  EXPECT_EQ(Here(u"k"), u"b");
}

// Layouts are loaded cell by cell, each leaving its own element, and panels lie in panels.
TEST(XmlDoc, LoopsWorkAmongElementsOfOneName) {
  XmlDoc doc;
  ASSERT_TRUE(doc.LoadText(
      u"<r><p k=\"a\"><p k=\"b\"><x/></p><p k=\"c\"/></p><x/><p k=\"d\"><p k=\"e\"/></p><p k=\"f\"/></r>"));
  std::u16string seen;
  const auto leaving = [&](const auto& load) -> void {
    seen += doc.GetAttr(u"k");
    const int32_t count = doc.CountChildren(u"p");
    for (int32_t n = 0; n < count; ++n) {
      ASSERT_TRUE(doc.Find(u"p", n));
      load(load);
    }
    doc.Leave();
  };
  doc.GoRoot();
  leaving(leaving);
  EXPECT_EQ(seen, u"abcdef");
  EXPECT_EQ(doc.Current(), XmlTree::kNone);

  seen.clear();
  const auto goingOn = [&](const auto& load) -> void {
    seen += doc.GetAttr(u"k");
    int32_t n = 0;
    while (doc.Find(u"p", n)) {
      load(load);
      ++n;
    }
    if (n) doc.Leave();
  };
  doc.GoRoot();
  goingOn(goingOn);
  EXPECT_EQ(seen, u"abcdef");
  EXPECT_EQ(doc.Current(), 0);
}

TEST_F(XmlDocCursor, RemembersPositions) {
  EXPECT_FALSE(doc.PopPos());
  doc.PushPos();
  EXPECT_TRUE(doc.Find(u"menu", 0));
  doc.SaveState();
  EXPECT_TRUE(doc.PopPos());
  EXPECT_EQ(doc.Current(), 0);
  doc.RestoreState();
  EXPECT_TRUE(doc.Find(u"menu", 1));
  EXPECT_EQ(Here(u"name"), u"find");
}

TEST_F(XmlDocCursor, ReadsAndOverridesAttributes) {
  ASSERT_TRUE(doc.Find(u"menu"));
  EXPECT_EQ(doc.GetAttr(u"x", u"10"), u"10");
  EXPECT_EQ(doc.GetAttrInt(u"w", 7), 12);
  EXPECT_EQ(doc.GetAttrInt(u"h", 7), 7);
  EXPECT_EQ(doc.GetAttrInt(u"x", 7), 7);
  doc.SetAttr(u"x", u"20");
  doc.SetAttr(u"w", u"30");
  EXPECT_EQ(doc.GetAttr(u"x", u"10"), u"20");

  AttrMap map = doc.Attributes();
  EXPECT_EQ(map.Count(), 4u);
  EXPECT_EQ(map.ScanInt(u"w", 1), 30);
  EXPECT_EQ(map.ScanInt(u"h", 1), 1);
  EXPECT_EQ(map.GetString(u"name"), u"main");
  EXPECT_EQ(map.GetString(u"Name", u"?"), u"?");
  map.Set(u"name", {});
  EXPECT_EQ(*map.Find(u"name"), u"");
  EXPECT_TRUE(doc.Find(u"items"));
  EXPECT_EQ(doc.GetAttr(u"x", u"10"), u"10");
  EXPECT_EQ(doc.FirstChildTag(), u"item");
  EXPECT_TRUE(doc.Attributes().Empty());
}
