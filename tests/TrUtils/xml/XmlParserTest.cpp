#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/xml/XmlTree.h"
#include "platform/Text.h"
#include "support/TempDevice.h"

namespace {

// Every node as TAG.attribute=value, indented by its depth; a comma goes on with a run.
std::string Dump(const XmlTree& tree) {
  std::string all;
  for (uint32_t i = 0; i < tree.Count(); ++i) {
    int32_t node = static_cast<int32_t>(i);
    for (int32_t up = tree.Parent(node); up != XmlTree::kNone; up = tree.Parent(up)) all += '-';
    all += platform::ToUtf8(tree.TagName(node));
    if (tree.AttrName(node).data()) all += "." + platform::ToUtf8(tree.AttrName(node));
    if (tree.Value(node).data()) all += "=" + platform::ToUtf8(tree.Value(node));
    all += tree.NextAttr(node) == XmlTree::kNone ? ' ' : ',';
  }
  return all;
}

}  // namespace

TEST(XmlParser, ReadsItsSubset) {
  const struct {
    const char16_t* text;
    const char* nodes;
  } cases[] = {
      {u"", ""},
      {u"\uFEFF<?xml version=\"1.0\"?>\n<!-- <x> -- > --><r><a/></r>\n", "r -a "},
      {u"<r><a x=\"1\" y=\"2\"><b/></a></r>", "r -a.x=1,-a.y=2 --b "},
      {u"<a>\n  <b/>\n</a>", "a -b "},
      {u"<a> x </a>", "a=x  "},
      {u"<a>one<b/>two / \"=\"</a>", "a=two / \"=\" -b "},
      {u"<a x=\"&lt;b&gt; &amp;amp; \\ c&copy;&quot;&apos;\"/>", "a.x=<b> &amp;  c&copy;\"' "},
      {u"<a\tx =\r\n\"\"\n  y=\"/=\"\n><b/></a>", "a.x =,a.y=/= -b "},
      {u"ignored / <a/> \"=\" <b/>", "a b "},
      {u"<a><b>text", "a -b "},
      {u"<a x=\"1\"/><b y=\"cut", "a.x=1 "},
  };
  for (const auto& c : cases) {
    XmlTree tree;
    EXPECT_TRUE(tree.ParseText(c.text, u"doc")) << c.nodes;
    EXPECT_EQ(Dump(tree), c.nodes);
  }
}

TEST(XmlParser, NamesTheLineOfTheFirstError) {
  const struct {
    const char16_t* text;
    int32_t line;
  } cases[] = {
      {u"<a />", 1},
      {u"<r>\n<a x=\"1\" y></a>", 2},
      {u"<r>\n\n<a>x > y</a></r>", 3},
      {u"<a></b>", 1},
      {u"<a></a\n>", 1},
      {u"</a>", 1},
      {u"<a x='1'/>", 1},
      {u"<a x=\"<\"/>", 1},
      {u"<a x=\"1\"/ >", 1},
      {u"<!-- \n -- >", 2},
      {u"<? \n\n", 3},
      {u"<!DOCTYPE x>", 1},
      {u"<a x=\"1\"\n\n", 3},
      {u"<a\n<b/>", 2},
      {u"\n<a>", 2},
  };
  for (const auto& c : cases) {
    XmlTree tree;
    int32_t line = 0;
    EXPECT_FALSE(tree.ParseText(c.text, u"doc", &line)) << platform::ToUtf8(c.text);
    EXPECT_EQ(line, c.line) << platform::ToUtf8(c.text);
  }
}

TEST(XmlParser, HoldsItsLimits) {
  const auto parse = [](std::u16string text) {
    XmlTree tree;
    return tree.ParseText(text, u"doc");
  };
  const auto value = [](size_t size) { return u"<a x=\"" + std::u16string(size, u'v') + u"\"/>"; };
  EXPECT_TRUE(parse(value(511)));
  EXPECT_FALSE(parse(value(512)));
  // A name that is too long isn't kept, so its end tag can't match.
  const auto element = [](size_t size) {
    const std::u16string name(size, u'n');
    return u"<" + name + u"></" + name + u">";
  };
  EXPECT_TRUE(parse(element(255)));
  EXPECT_FALSE(parse(element(256)));
  EXPECT_TRUE(parse(u"<" + std::u16string(256, u'n') + u"/>"));
  // One element more than the tree holds refuses the document instead of losing its end.
  std::u16string many = u"<r>";
  for (uint32_t i = 1; i < XmlTree::kMaxNodes; ++i) many += u"<a/>";
  EXPECT_TRUE(parse(many + u"</r>"));
  EXPECT_FALSE(parse(many + u"<a/></r>"));
}

TEST(XmlParser, FilesNeedTheirMark) {
  TempDevice device;
  const std::u16string text = u"\uFEFF<t><location AllowLog=\"1\"/></t>";
  XmlTree tree;
  ASSERT_TRUE(WriteWholeFile(u"\\Navi\\a.xml", text.data(), text.size() * 2));
  ASSERT_TRUE(WriteWholeFile(u"\\Navi\\b.xml", text.data() + 1, text.size() * 2 - 2));
  EXPECT_FALSE(tree.LoadFile(u"\\Navi\\b.xml", u"trace"));
  EXPECT_FALSE(tree.LoadFile(u"\\Navi\\missing.xml", u"trace"));
  EXPECT_TRUE(tree.LoadFile(u"\\Navi\\a.xml", u"trace"));
  EXPECT_EQ(Dump(tree), "t -location.AllowLog=1 ");
}
