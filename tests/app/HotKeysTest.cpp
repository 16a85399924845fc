#include "screens/HotKeys.h"

#include <gtest/gtest.h>

#include <fstream>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"

TEST(HotKeys, ComeBackFromTheirFile) {
  TempDevice device;
  HotKeys keys;
  EXPECT_FALSE(keys.Load());
  keys.Keys()[0x26] = {u"Up", u"Arrow", u"zoomin"};
  ASSERT_TRUE(keys.Save());
  std::vector<uint8_t> bytes;
  ASSERT_TRUE(ReadWholeFile(ProgramPath(u"HotKeys.dat"), bytes));
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "1|HotKeys|65001\n26 \"Arrow\" \"Up\" \"zoomin\"\n");

  keys.Keys()[0x0D] = {u"Ввод", u"a \"word\"\nor two", u"menu"};
  keys.Keys()[0x70] = {std::u16string(300, u'x'), u"too long", u"menu"};
  ASSERT_TRUE(keys.Save());
  HotKeys read;
  ASSERT_TRUE(read.Load());
  EXPECT_EQ(read.Keys().size(), 2u);
  EXPECT_EQ(*read.Find(0x26), *keys.Find(0x26));
  EXPECT_EQ(*read.Find(0x0D), (HotKey{u"Ввод", u"a  word  or two", u"menu"}));
  EXPECT_EQ(read.Find(0x70), nullptr);
}

TEST(HotKeys, AreReadAsTheyWereWrittenBefore) {
  const struct {
    const char* text;
    uint32_t key;
    HotKey hotKey;
  } cases[] = {
      {"1|HotKeys|65001\r\n26 \"Arrow\" \"Up\" \"zoomin\"\r\n", 0x26, {u"Up", u"Arrow", u"zoomin"}},
      {"26 \"\xC2\xE2\" \"Up\" \"zoomin\"", 0x26, {u"Up", u"Вв", u"zoomin"}},  // no header: an old code page
      {"1|HotKeys|\n26 \"bc\" \"de\" \"fg\"\n", 0x26, {u"de", u"bc", u"fg"}},
      {"41 \"a\" \"bc\" \"de\"\n", 0x41, {u"de", u"bc", u""}},  // one letter is no text
      {"41 \"\" \"bc\" \"de\" \"fg\" \"hi\"\n", 0x41, {u"de", u"bc", u"fg"}},
      {"26 \"ab\" \"cd\" \"ef\"\n26 \"gh\" \"ij\" \"kl\"\n", 0x26, {u"ij", u"gh", u"kl"}},
      {"zz \"xy\" \"..\"\n", 0xFFFFFFFF, {}},
      {"1|HotKeys|65001", 0, {}},
  };
  for (const auto& test : cases) {
    TempDevice device;
    std::ofstream(device.Root() + "/Navi/HotKeys.dat", std::ios::binary) << test.text;
    HotKeys keys;
    EXPECT_TRUE(keys.Load());
    const HotKey* hotKey = keys.Find(test.key);
    EXPECT_TRUE((hotKey ? *hotKey : HotKey()) == test.hotKey) << test.text;
  }
}
