#include <gtest/gtest.h>

#include <cstring>

#include "TrUtils/files/Seal.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/xml/XmlTree.h"
#include "support/TempDevice.h"
#include "support/XmlWalk.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr std::u16string_view kPath = u"\\Navi\\styles.bxml";

struct XmlCache : testing::Test {
  TempDevice device;
  XmlTree tree;

  Bytes Saved() {
    Bytes bytes;
    EXPECT_TRUE(tree.SaveBinary(kPath) && ReadWholeFile(kPath, bytes));
    return bytes;
  }
  bool Loads(const Bytes& bytes) {
    // In place where the size allows it: making a file anew waits for the disk.
    UtilFile file;
    if (file.OpenUpdate(kPath) && file.Size() == bytes.size()) {
      EXPECT_TRUE(file.Write(bytes.data(), bytes.size()) && file.Close());
    } else {
      EXPECT_TRUE(WriteWholeFile(kPath, bytes.data(), bytes.size()));
    }
    return tree.LoadBinary(kPath);
  }
  void Parse(std::u16string_view text) {
    tree.Clear();
    ASSERT_TRUE(tree.ParseText(text, u"d"));
  }
};

template <class T>
void Put(Bytes& bytes, std::initializer_list<T> values) {
  const uint8_t* begin = reinterpret_cast<const uint8_t*>(values.begin());
  bytes.insert(bytes.end(), begin, begin + values.size() * sizeof(T));
}

}  // namespace

TEST_F(XmlCache, WritesTheLayoutThatOthersRead) {
  Parse(u"<a n=\"7\"><b/></a>");
  tree.SetStamp(0x5A216000);
  ASSERT_TRUE(tree.TypeDecimal({u"n"}) && tree.BuildIndex());
  const uint32_t none = 0xFFFFFFFF;
  Bytes expected = {'M', 'X', 'r', 'T'};
  Put<uint32_t>(expected, {2, 104, 0x5A216000, tree.Checksum(), 0, 1, 1});
  Put<uint32_t>(expected, {104, 2, 144, 2, 148, 2, 164, 4, 172, 1, 180, 2, 184, 2, 188, 2, 192, 5});
  Put<uint32_t>(expected, {0xC0000000});
  Put<uint16_t>(expected, {0, 0, 0, 0xFFFF, 1, 0xFFFF, 0xFFFF, 0xFFFF});
  Put<uint32_t>(expected, {none});
  Put<uint16_t>(expected, {0, 2, 0xFFFF, 0, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF});
  Put<char16_t>(expected, {'d', 0});
  Put<uint32_t>(expected, {0, none, 2, none});
  Put<char16_t>(expected, {'a', 0, 'b', 0});
  Put<uint32_t>(expected, {0, none});
  Put<char16_t>(expected, {'n', 0, '7', 0});
  Put<uint16_t>(expected, {0, 1});
  Put<uint8_t>(expected, {1, 7, 0, 0, 0});
  AppendSeal(expected);
  EXPECT_EQ(Saved(), expected);

  tree.Clear();
  const Bytes empty = Saved();
  EXPECT_EQ(empty.size(), 104 + kSealBytes);
  EXPECT_TRUE(Loads(empty));
  EXPECT_TRUE(tree.Empty() && tree.FromCache());
}

TEST_F(XmlCache, ComesBackAsItWasSaved) {
  Parse(u"<p><obj code=\"7\" name=\"Road\"/><obj code=\"3\" name=\"River &amp; Lake\">text</obj></p>");
  ASSERT_TRUE(tree.TypeDecimal({u"code"}) && tree.BuildIndex());
  const Bytes saved = Saved();
  ASSERT_TRUE(tree.Compact());
  EXPECT_EQ(Saved(), saved);
  ASSERT_TRUE(Loads(saved));
  EXPECT_EQ(Saved(), saved);
  EXPECT_EQ(tree.FindByPath(u"d", u"obj", u"code", 7), 1);
  EXPECT_TRUE(tree.SetTypedValue(1, 8));
  int32_t code = 0;
  EXPECT_TRUE(tree.GetAttrTypedValue(1, u"code", code));
  EXPECT_EQ(code, 8);
  EXPECT_FALSE(tree.ParseText(u"<x/>", u"more"));  // not before Clear
  EXPECT_EQ(tree.CountChildren(0, u"obj"), 2);
}

TEST_F(XmlCache, RefusesWhatIsDamaged) {
  Parse(u"<p><obj code=\"7\" name=\"Road\"/><g><a/></g><obj code=\"3\"/></p>");
  ASSERT_TRUE(tree.TypeDecimal({u"code"}) && tree.BuildIndex());
  Bytes good = Saved();
  for (size_t at = 0; at < good.size() - kSealBytes; ++at) {
    Bytes bad = good;
    bad[at] ^= 1;
    EXPECT_FALSE(Loads(bad)) << at;
  }

  // The rest is about the caches of writers that don't seal them.
  good.resize(good.size() - kSealBytes);
  EXPECT_TRUE(Loads(good));
  EXPECT_FALSE(tree.LoadBinary(u"\\Navi\\missing.bxml"));
  for (size_t size = 0; size < good.size(); size += 7) EXPECT_FALSE(Loads(Bytes(good.begin(), good.begin() + size)));
  Bytes longer = good;
  longer.push_back(0);
  EXPECT_FALSE(Loads(longer));
  EXPECT_TRUE(tree.Empty());
  Bytes log;
  ASSERT_TRUE(ReadWholeFile(u"\\Navi\\Log\\errors.txt", log));
  EXPECT_NE(std::string(log.begin(), log.end()).find("'\\Navi\\styles.bxml' is not restored"), std::string::npos);

  // Whatever single byte is wrong, the file is refused or every walk and look-up ends.
  for (size_t at = 0; at < good.size(); ++at) {
    for (const uint8_t change : {0x01, 0x80, 0xFF}) {
      Bytes bad = good;
      bad[at] ^= change;
      if (!Loads(bad)) continue;
      EXPECT_LT(WalkXml(tree, tree.Root()), 1000u) << at;
      tree.FindByPath(u"d", u"obj", u"code", 3);
      tree.FindOwnerElement(u"d", u"obj", u"name", u"road");
      tree.BuildIndex();
    }
  }
  // A root that is its own sibling, and an index that leads out of the tree.
  Bytes circle = good;
  circle[104 + 14] = circle[104 + 15] = 0;
  EXPECT_FALSE(Loads(circle));
  const size_t checksumAt = 16;
  Bytes sealed = circle;  // A seal vouches for it, whatever the checksum says.
  sealed[checksumAt] ^= 1;
  AppendSeal(sealed);
  EXPECT_TRUE(Loads(sealed));
  EXPECT_EQ(tree.NextSibling(0), XmlTree::kNone);
  Bytes index = good;
  uint32_t indexAt;
  std::memcpy(&indexAt, good.data() + 88, 4);
  index[indexAt] = 7;
  EXPECT_FALSE(Loads(index));
}
