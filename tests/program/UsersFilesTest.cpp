// Whatever happens to a file, nothing that the user has saved is lost, and what the program couldn't read is kept. The
// soak tests kill the program at random moments too, and change the files at random.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <map>

#include "core/TrApp.h"
#include "support/Story.h"
#include "support/UsersFiles.h"

namespace {

const std::u16string kNewMark = u"mark_000001";

struct UsersFilesTest : testing::Test {
  UsersFilesTest() {
    Put(kOldMark);
    Put(kNewMark);
    for (const UsersFile& file : UsersFiles()) EXPECT_TRUE(Has(file, kOldMark) && Has(file, kNewMark)) << file.name;
    story.Stop();
    for (const UsersFile& file : UsersFiles()) before[file.name] = device.Read(file.name);
  }

  void Put(const std::u16string& mark) {
    story.Do([&] { PutEverywhere(mark); });
  }
  bool Has(const UsersFile& file, const std::u16string& mark) {
    bool has = false;
    story.Do([&] { has = file.has(mark); });
    return has;
  }
  void ExpectKept(const UsersFile& file, const std::string& bytes) {
    const std::string name = std::string(file.name) + ".bad1";
    std::error_code missing;
    std::filesystem::permissions(device.Path(name), std::filesystem::perms(0600), missing);
    EXPECT_EQ(device.Read(name), bytes) << name;
    const std::string inLog = name.substr(name.rfind('/') + 1);
    EXPECT_NE(device.Read("Log/errors.txt").find(inLog), std::string::npos) << name;
  }

  Story story;
  DemoDevice& device = story.Device();
  std::map<std::string, std::string> before;
};

// Nobody can keep root from reading a file. So root lets the program run as somebody else, who owns the device.
class OrdinaryUser {
public:
  explicit OrdinaryUser(const std::string& device) {
    if (geteuid() != 0) return;
    constexpr uid_t kNobody = 65534;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(device)) Give(entry.path(), kNobody);
    Give(device, kNobody);
    EXPECT_EQ(seteuid(kNobody), 0);
  }
  ~OrdinaryUser() { EXPECT_EQ(seteuid(getuid()), 0); }

private:
  static void Give(const std::string& path, uid_t user) { EXPECT_EQ(lchown(path.c_str(), user, user), 0) << path; }
};

}  // namespace

TEST_F(UsersFilesTest, OutlastAStartThatCannotReadThem) {
  const OrdinaryUser user(device.Root());
  const auto allow = [&](std::filesystem::perms mode) {
    for (const UsersFile& file : UsersFiles()) std::filesystem::permissions(device.Path(file.name), mode);
  };
  allow(std::filesystem::perms::none);
  ASSERT_TRUE(story.Start());
  allow(std::filesystem::perms(0600));
  story.Do([] { (void)GetApp().SaveHotKeys(); });
  Put(u"mark_000002");
  story.Stop();
  for (const UsersFile& file : UsersFiles()) ExpectKept(file, before[file.name]);
}

TEST_F(UsersFilesTest, LoseNoMoreThanADamagedLineAndKeepThatToo) {
  for (const UsersFile& file : UsersFiles()) {
    const std::string sound = before[file.name];
    file.damage(before[file.name]);
    EXPECT_NE(before[file.name], sound) << file.name;
    device.Write(file.name, before[file.name]);
  }
  ASSERT_TRUE(story.Start());
  for (const UsersFile& file : UsersFiles()) { EXPECT_TRUE(!file.isReadInLines || Has(file, kNewMark)) << file.name; }
  story.Do([] { (void)GetApp().SaveHotKeys(); });
  Put(u"mark_000002");
  story.Stop();
  for (const UsersFile& file : UsersFiles()) ExpectKept(file, before[file.name]);
}

TEST_F(UsersFilesTest, OutlastAFullDisk) {
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit full = {10, usual.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_TRUE(story.Start());
  Put(u"mark_000002");
  story.Stop();
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, handler);
  for (const UsersFile& file : UsersFiles()) EXPECT_EQ(device.Read(file.name), before[file.name]) << file.name;
}
