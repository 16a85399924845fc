#include "mapdata/packages/PackageManager.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "support/PowerCut.h"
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
  std::string Read(const std::string& path) const {
    std::ifstream file(device.Root() + "/Navi/" + path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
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
    EXPECT_TRUE(Exists("new.pkg.bad1") && std::filesystem::is_empty(device.Root() + "/Navi/Voice") && !Exists("evil"));
  }
}

// Its files are first unpacked beside the voices.
TEST_F(PackageManagerTest, ADamagedOrTooLargeVoiceLeavesTheOldOneAndIsTriedOnce) {
  WriteVoicePackage(archive, u"anna\\", 1, {"left.wav", "right.wav"}, "old");
  ASSERT_EQ(Start().size(), 1);

  const auto damage = [this] {
    std::fstream file(archive, std::ios::binary | std::ios::in | std::ios::out);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    file.seekp(static_cast<std::streamoff>(bytes.rfind("new voice")));
    file.put('N');
  };
  for (const bool isFull : {false, true}) {
    WriteVoicePackage(archive, u"anna\\", 2, {"left.wav", "right.wav"},
                      "new voice" + std::string(isFull ? 9000 : 0, '.'));
    if (!isFull) damage();
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full = {isFull ? 5000 : usual.rlim_cur, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    PackageManager packages;
    packages.Refresh();
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(packages.Refused(), std::vector<std::u16string>{u"Anna Maria"});
    EXPECT_EQ(packages.GetPackagesOfType(PackageInfo::kVoicePack).at(0).version, 1);
    EXPECT_EQ(Read("Voice/anna/left.wav") + Read("Voice/anna/right.wav"), "oldold");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(device.Root() + "/Navi/Voice"), {}), 1);

    packages = {};
    packages.Refresh();
    EXPECT_TRUE(packages.Refused().empty() && Exists("new.pkg.bad1"));
  }
}

// The archive is deleted in the same go.
TEST_F(PackageManagerTest, APowerCutRightBehindTheInstallationLeavesTheVoice) {
  std::vector<std::string> words;
  for (int i = 0; i < 50; ++i) words.push_back(std::to_string(i) + ".wav");
  WriteVoicePackage(archive, u"anna\\", 1, words, "word");
  PowerCut power;
  ASSERT_EQ(Start().size(), 1);
  EXPECT_LT(power.CountWaits(), 15) << "the map stands still meanwhile";
  power.Cut();
  power.Restore();
  EXPECT_EQ(Start().size(), 1);
  for (const std::string& word : words) EXPECT_EQ(Read("Voice/anna/" + word), "word");
}

TEST_F(PackageManagerTest, ADescriptionThatUnpacksToTooMuchIsNotRead) {
  for (const auto& [blanks, isRead] : {std::pair(1000, true), std::pair(10'000'000, false)}) {
    WriteVoicePackage(archive, std::u16string(blanks, u' ') + u"anna", 1, {});
    EXPECT_EQ(PackageInfo().Load(u"\\Navi\\new.pkg"), isRead);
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
