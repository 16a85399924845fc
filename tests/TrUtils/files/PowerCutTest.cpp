// In a car the power goes right behind the last tap.
#include <gtest/gtest.h>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UserFile.h"
#include "TrUtils/files/UtilFile.h"
#include "support/PowerCut.h"
#include "support/TempDevice.h"

namespace {

constexpr std::u16string_view kPath = u"\\Navi\\Poi.bkm";

std::string Read(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  return ReadWholeFile(path, bytes) ? std::string(bytes.begin(), bytes.end()) : "(none)";
}

struct PowerCutTest : testing::Test {
  void Save(std::string_view text) { ASSERT_TRUE(file.Save(kPath, text.data(), text.size())); }
  std::string AfterACut(std::u16string_view path = kPath) {
    power.Cut();
    power.Restore();
    return Read(path);
  }

  TempDevice device;
  PowerCut power;
  UserFile file;
};

}  // namespace

TEST_F(PowerCutTest, LeavesWhatWasSavedLast) {
  for (const char* text : {"home", "home, work"}) {
    Save(text);
    EXPECT_EQ(AfterACut(), text);
  }
  file.Delete(kPath);
  EXPECT_EQ(AfterACut(), "(none)");
}

TEST_F(PowerCutTest, LeavesTheCopyOfADamagedFile) {
  ASSERT_TRUE(WriteWholeFile(kPath, "damaged", 7));
  file.LoadText(kPath);
  file.Refuse();
  Save("home");
  EXPECT_EQ(AfterACut(), "home");
  EXPECT_EQ(Read(u"\\Navi\\Poi.bkm.bad1"), "damaged");
}

TEST_F(PowerCutTest, LeavesNewFoldersWithWhatIsInThem) {
  MakeDirTree(u"\\Navi\\A\\B");
  const std::u16string path = u"\\Navi\\A\\B\\Poi.bkm";
  ASSERT_TRUE(file.Save(path, "home", 4));
  EXPECT_EQ(AfterACut(path), "home");
}

TEST_F(PowerCutTest, NobodyWaitsForWhatTheDiskHolds) {
  Save("home");
  const int waits = power.CountWaits();
  Save("home");
  EXPECT_EQ(power.CountWaits(), waits);
}
