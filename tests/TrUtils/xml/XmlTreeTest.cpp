#include "TrUtils/xml/XmlTree.h"

#include <gtest/gtest.h>

namespace {

using Numbers = std::vector<int32_t>;

// A map style in small: two documents with repeated names, numbers, and attributes in runs.
struct StyleTree : testing::Test {
  XmlTree tree;

  StyleTree() {
    EXPECT_TRUE(
        tree.ParseText(uR"(<p><obj code="7" flags="0x10"/><Obj code="3" flags="0x20" name="Road"/>)"
                       uR"(<obj code="12"/><group><obj code="5"/></group></p>)",
                       u"TrMap"));
    EXPECT_TRUE(tree.ParseText(uR"(<obj code="3" name="other"/>)", u"Signs"));
  }
};

}  // namespace

TEST_F(StyleTree, WalksElementsAndTheirAttributes) {
  EXPECT_EQ(tree.CountChildren(tree.Root(), u"OBJ"), 3);
  Numbers found;
  for (int32_t n = 0; n < 4; ++n) found.push_back(tree.NthChild(0, n, u"obj"));
  EXPECT_EQ(found, (Numbers{1, 3, 6, XmlTree::kNone}));

  bool checkFirst = true;
  found.clear();
  for (int32_t node = 1; (node = tree.FindNextTagged(node, u"obj", checkFirst)) != XmlTree::kNone;)
    found.push_back(node);
  EXPECT_EQ(found, (Numbers{1, 3, 6}));

  EXPECT_EQ(tree.Value(tree.FindAttr(3, u"name")), u"Road");
  EXPECT_EQ(tree.FindAttr(3, u"Name"), XmlTree::kNone);
  EXPECT_EQ(tree.FindAttr(1, u"name"), XmlTree::kNone);
  EXPECT_EQ(tree.NextSibling(tree.Root()), 9);
  EXPECT_EQ(tree.PrevSibling(7), 6);
  EXPECT_EQ(tree.PrevSibling(1), XmlTree::kNone);
}

TEST(XmlTree, FindsNothingWhereThereIsNoNode) {
  const XmlTree tree;
  for (const int32_t node : {XmlTree::kNone, 0, 70000, INT32_MAX, INT32_MIN}) {
    EXPECT_EQ(tree.Parent(node), XmlTree::kNone);
    EXPECT_EQ(tree.NextAttr(node), XmlTree::kNone);
    EXPECT_EQ(tree.PrevSibling(node), XmlTree::kNone);
    EXPECT_EQ(tree.TagName(node).data(), nullptr);
    EXPECT_EQ(tree.Value(node).data(), nullptr);
    EXPECT_EQ(tree.CountChildren(node, u"a"), 0);
    EXPECT_EQ(tree.GetUserData(node), 0xFFFFFFFF);
  }
}

// --- Numbers and the index

TEST_F(StyleTree, TurnsTextsIntoNumbers) {
  ASSERT_TRUE(tree.TypeDecimal({u"code", u"absent"}));
  ASSERT_TRUE(tree.TypeHex({u"flags"}));
  int32_t number = 0;
  double real = 0;
  std::u16string_view text;
  EXPECT_TRUE(tree.GetAttrTypedValue(3, u"flags", number));
  EXPECT_EQ(number, 0x20);
  EXPECT_FALSE(tree.GetAttrTypedValue(3, u"flags", text));
  EXPECT_FALSE(tree.GetAttrTypedValue(3, u"name", number));
  EXPECT_TRUE(tree.GetAttrTypedValue(3, u"name", text));
  EXPECT_EQ(text, u"Road");
  EXPECT_EQ(tree.Value(3).data(), nullptr);

  EXPECT_TRUE(tree.SetTypedValue(3, 4));
  EXPECT_FALSE(tree.SetTypedValue(3, 4.5));
  EXPECT_FALSE(tree.SetTypedValue(5, 4));
  EXPECT_EQ(tree.ModCount(), 1u);
  EXPECT_TRUE(tree.GetAttrTypedValue(3, u"code", number));
  EXPECT_EQ(number, 4);

  // Compacting doesn't end the typing, indexing does.
  XmlTree other;
  ASSERT_TRUE(other.ParseText(u"<a w=\"0b101\" h=\"-2.5\"/>", u"doc") && other.Compact());
  EXPECT_TRUE(other.TypeBinary({u"w"}) && other.TypeDouble({u"h"}) && other.BuildIndex());
  EXPECT_TRUE(other.GetAttrTypedValue(0, u"w", number) && other.GetAttrTypedValue(0, u"h", real));
  EXPECT_EQ(number, 5);
  EXPECT_EQ(real, -2.5);
  EXPECT_FALSE(other.TypeDecimal({u"w"}));
}

TEST_F(StyleTree, FindsByPathAndValue) {
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"obj"), XmlTree::kNone);  // not before the index
  ASSERT_TRUE(tree.TypeDecimal({u"code"}) && tree.BuildIndex());
  EXPECT_EQ(tree.FindByPath(u"trmap", u"OBJ", u"Code"), 3);  // 3 sorts first
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"obj", u"code", 5), 8);
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"obj", u"code", 4), XmlTree::kNone);
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"obj", u"code", u"5"), XmlTree::kNone);
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"obj", u"name", u"ROAD"), 5);
  EXPECT_EQ(tree.FindOwnerElement(u"TrMap", u"obj", u"name", u"road"), 3);
  EXPECT_EQ(tree.FindByPath(u"Signs", u"obj"), 9);
  EXPECT_EQ(tree.FindByPath(u"TrMap", u"p"), 0);
  EXPECT_EQ(tree.FindOwnerElement(u"TrMap", u"p"), XmlTree::kNone);
  for (const auto* absent : {u"", u"a", u"objects", u"z"}) EXPECT_EQ(tree.FindByPath(u"TrMap", absent), XmlTree::kNone);
  ASSERT_TRUE(tree.ParseText(u"<x/>", u"more"));
  EXPECT_EQ(tree.FindByPath(u"Signs", u"obj"), XmlTree::kNone);
}

TEST_F(StyleTree, KeepsAWordForTheCaller) {
  EXPECT_TRUE(tree.SetUserData(3, 42));
  EXPECT_EQ(tree.GetUserData(3), 42u);
  EXPECT_EQ(tree.GetUserData(4), 0xFFFFFFFF);
  tree.ResetUserData();
  EXPECT_EQ(tree.GetUserData(3), 0xFFFFFFFF);
}
