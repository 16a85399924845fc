#include "LibMain/Provisioning.h"

#include <gtest/gtest.h>

#include <fstream>

#include "TrUtils/files/IniStore.h"
#include "support/TempDevice.h"

namespace {

constexpr std::string_view kKey = "twelve bytes";

std::string Scramble(std::string_view text) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string value;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<uint8_t>(text[i] ^ kKey[i % kKey.size()]);
    value += {kDigits[byte >> 4], kDigits[byte & 15]};
  }
  return value;
}

void WriteIni(const std::string& path, std::u16string text) {
  text += std::u16string(2, u'\0');
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(text.data()), text.size() * 2);
}

}  // namespace

TEST(Provisioning, Descrambles) {
  const auto descramble = [](std::string_view value) { return DescrambleLogin(value, kKey); };
  EXPECT_EQ(descramble(Scramble("fleet-0042|long enough|or not")), (Login{"fleet-0042", "long enough|or not"}));
  EXPECT_EQ(descramble(Scramble("fleet")), (Login{"fleet", ""}));
  EXPECT_EQ(descramble(Scramble("|secret")), (Login{"|secret", ""}));
  EXPECT_EQ(descramble("12345"), std::nullopt);
  EXPECT_EQ(descramble("12 45x"), std::nullopt);
  EXPECT_EQ(DescrambleLogin("1234", ""), std::nullopt);
}

TEST(Provisioning, FillsOnlyWhatTheUserLeftEmpty) {
  TempDevice device;
  std::ofstream(device.Root() + "/device.ini") << "login_key=" << kKey << "\n";
  std::ofstream(device.Root() + "/Navi/TrovanaCE.ini")
      << "\r\n  settings\\updlogin=" << Scramble("fleet|secr\xE5t") << " \r\n";
  WriteIni(device.Root() + "/Navi/default.ini", u"programver=7.3.0\r\nlanguage_id=25966\r\nsubset_login=mine\r\n");
  ProvisionSettings();

  IniStore saved;
  ASSERT_TRUE(saved.Open(u"settings.ini"));
  EXPECT_EQ(saved.GetString(u"subset_login", u""), u"mine");
  EXPECT_EQ(saved.GetString(u"subset_password", u""), u"secr\u00E5t");
  EXPECT_LT(saved.GetString(u"programver", u""), u"7") << "or the first start would skip its reset";
  EXPECT_EQ(saved.GetInt(u"language_id", 0), 25966) << "the new file hides the defaults, so it has them too";
}
