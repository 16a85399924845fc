#include "TrUtils/files/UserFile.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"

namespace {

constexpr std::u16string_view kPath = u"\\Navi\\data.xml";

// Empty for a missing file too.
std::string Read(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  ReadWholeFile(path, bytes);
  return {bytes.begin(), bytes.end()};
}

std::u16string Copy(char16_t number) { return std::u16string(kPath) + u".bad" + number; }

bool Save(UserFile& file, std::string_view text) { return file.Save(kPath, text.data(), text.size()); }

std::filesystem::perms Mode(const std::string& path) { return std::filesystem::status(path).permissions(); }

}  // namespace

TEST(UserFileTest, KeepsWhateverWasNotTakenInWhole) {
  const TempDevice device;
  const auto refuse = [](UserFile& file) { file.Refuse(); };
  const auto loseALine = [](UserFile& file) { file.Take(1); };
  const auto take = [](UserFile& file) { file.Take(0); };
  const struct {
    std::string text;
    void (*onLoaded)(UserFile&);
    int copies;
  } steps[] = {
      {"first", take, 0}, {"second", refuse, 1}, {"third", take, 1}, {"fourth", loseALine, 2}, {"", refuse, 2}};
  for (const auto& [text, onLoaded, copies] : steps) {
    ASSERT_TRUE(WriteWholeFile(kPath, text.data(), text.size()));
    UserFile file;
    EXPECT_EQ(file.LoadText(kPath), text);
    onLoaded(file);
    EXPECT_TRUE(Save(file, "new"));
    EXPECT_TRUE(Save(file, "newer"));
    EXPECT_EQ(std::ssize(ListFiles(u"\\Navi", u"data.xml.bad*")), copies) << text;
  }
  EXPECT_EQ(Read(kPath), "newer");
  EXPECT_EQ(Read(Copy(u'1')), "second");
  EXPECT_EQ(Read(Copy(u'2')), "fourth");
  EXPECT_EQ(Mode(device.Root() + "/Navi/data.xml"), std::filesystem::perms(0600));
  EXPECT_EQ(Mode(device.Root() + "/Navi/data.xml.bad1"), std::filesystem::perms(0600));
  EXPECT_NE(Read(LogPath(u"errors.txt")).find("kept as '\\Navi\\data.xml.bad2'"), std::string::npos);

  // A later attempt to read it may succeed, but the program has gone on with other values by then.
  UserFile late;
  platform::DeleteFile(kPath);
  EXPECT_FALSE(late.LoadText(kPath));
  ASSERT_TRUE(WriteWholeFile(kPath, "late", 4));
  EXPECT_EQ(late.LoadText(kPath), "late");
  EXPECT_TRUE(Save(late, "newer"));
  EXPECT_EQ(Read(Copy(u'3')), "late");

  // One that nobody has read isn't removed or replaced either.
  UserFile unread;
  unread.Delete(kPath);
  EXPECT_TRUE(Save(unread, "other"));
  EXPECT_EQ(Read(Copy(u'4')), "newer");
  unread.Delete(kPath);
  EXPECT_EQ(Read(kPath), "");

  // Nor is one whose size is damaged. It may be larger than the memory, so it isn't read at all.
  constexpr uintmax_t kHuge = uintmax_t{3} << 30;
  ASSERT_TRUE(WriteWholeFile(kPath, "huge", 4));
  std::filesystem::resize_file(device.Root() + "/Navi/data.xml", kHuge);
  UserFile huge;
  EXPECT_FALSE(huge.LoadText(kPath));
  EXPECT_TRUE(Save(huge, "new"));
  EXPECT_EQ(std::filesystem::file_size(device.Root() + "/Navi/data.xml.bad5"), kHuge);
}
