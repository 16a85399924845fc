#include "mapdata/packages/PackageManager.h"

#include <gtest/gtest.h>

#include "support/TempDevice.h"
#include "support/TestPackage.h"

namespace {

class PackageManagerTest : public testing::Test {
protected:
  std::vector<PackageInfo> Start() {
    PackageManager packages;
    packages.Refresh();
    return packages.GetPackagesOfType(PackageInfo::kVoicePack);
  }
  bool Exists(const std::string& path) const { return std::filesystem::exists(device.Root() + "/Navi/" + path); }

  TempDevice device;
  const std::string archive = device.Root() + "/Navi/new.pkg";
};

}  // namespace

TEST_F(PackageManagerTest, AVoicePackIsInstalledOnceAndNeverByAnOlderOne) {
  WriteVoicePackage(archive, u"anna\\", 2, {"sub/", "sub/empty", "deep/er/left.en.wav"});
  for (int start = 0; start < 2; ++start) {
    const std::vector<PackageInfo> voices = Start();
    ASSERT_EQ(voices.size(), 1);
    EXPECT_EQ(voices[0].name, u"Anna Maria");
    EXPECT_EQ(voices[0].folder, u"\\Navi\\Voice\\anna\\");
    EXPECT_EQ(voices[0].version, 2);
    EXPECT_TRUE(Exists("Voice/anna/sub/empty") && Exists("Voice/anna/deep/er/left.en.wav"));
    EXPECT_FALSE(Exists("new.pkg") || Exists("Voice/anna/old"));
    WriteVoicePackage(archive, u"anna\\", 1, {"old"});
  }
}

TEST_F(PackageManagerTest, APackageThatLeavesItsFolderWritesNothingAndStays) {
  const std::pair<std::u16string, std::string> cases[] = {
      {u"anna\\", "../../evil"}, {u"anna\\", "a\\..\\..\\evil"}, {u"anna\\", "c:evil"}, {u"..\\", "evil"}};
  for (const auto& [folder, member] : cases) {
    WriteVoicePackage(archive, folder, 1, {"good", member});
    EXPECT_TRUE(Start().empty()) << member;
    EXPECT_TRUE(Exists("new.pkg") && std::filesystem::is_empty(device.Root() + "/Navi/Voice") && !Exists("evil"));
  }
}

TEST_F(PackageManagerTest, ADownloadIsListedAfterARestartUnlessTheListIsDamaged) {
  PackageInfo package;
  EXPECT_FALSE(package.Read(u"Id=x\r\nName=X\r\nFolder=\r\nPackageType=7\r\nVersion=1"));
  ASSERT_TRUE(package.Read(u"Id=x\r\nnoise\r\nName = X\r\nFolder=\r\nData=1.5\r\nPackageType=7\r\nVersion=12"));
  ASSERT_TRUE(PackageManager().AddPackage(package, PackageManager::kKeepSource));

  PackageManager restarted;
  restarted.Refresh();
  const PackageInfo listed = restarted.GetPackagesOfType(7).at(0);
  EXPECT_EQ(std::tuple(listed.name, listed.data, listed.version, listed.installed), std::tuple(u"X", 1.5, 12, true));
  std::filesystem::resize_file(device.Root() + "/Navi/packages.dat", 30);
  restarted.Refresh();
  EXPECT_TRUE(restarted.GetPackagesOfType(7).empty());
}
