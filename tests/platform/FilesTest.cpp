#include "platform/Files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/Text.h"
#include "support/TempDevice.h"

namespace fs = std::filesystem;
using namespace platform;

namespace {

class FilesTest : public testing::Test {
protected:
  void Put(const std::string& name, const std::string& content) {
    fs::create_directories(fs::path(device_.Root() + "/" + name).parent_path());
    std::ofstream(device_.Root() + "/" + name) << content;
  }
  std::string OnDisk(const std::string& name) {
    std::ifstream file(device_.Root() + "/" + name);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  bool Exists(const std::string& name) { return fs::exists(device_.Root() + "/" + name); }

  TempDevice device_;
};

std::string Read(std::u16string_view path) {
  const File file(OpenFile(path, "rb"));
  char buffer[64];
  return file ? std::string(buffer, std::fread(buffer, 1, sizeof buffer, file.get())) : "(none)";
}

bool Write(std::u16string_view path, const std::string& text, const char* mode = "wb") {
  const File file(OpenFile(path, mode));
  return file && std::fwrite(text.data(), 1, text.size(), file.get()) == text.size();
}

}  // namespace

TEST_F(FilesTest, FindsNamesWithoutRegardToCase) {
  Put("Navi/TrMaps/City.trmap", "city");
  Put("Navi/Карты/Ёлка.txt", "cyrillic");
  Put("Navi/Straße ÄÖ.txt", "latin");
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"\\Navi\\TrMaps\\City.trmap", "city"},
      {u"\\NAVI\\trmaps\\CITY.TRMAP", "city"},
      {u"/navi/TrMaps//city.trmap", "city"},
      {u"navi\\trmaps\\.\\city.trmap", "city"},
      {u"\\navi\\other\\..\\trmaps\\city.trmap", "city"},
      {u"\\..\\..\\navi\\trmaps\\city.trmap", "city"},
      {u"\\navi\\КАРТЫ\\ёЛКА.TXT", "cyrillic"},
      {u"\\navi\\STRAßE äö.txt", "latin"},
      {u"\\navi\\trmaps", "(none)"},
      {u"\\navi\\trmaps\\city", "(none)"},
      {u"\\navi\\trmaps\\city.trmap\\x", "(none)"},
  };
  for (const auto& [path, content] : cases) EXPECT_EQ(Read(path), content) << ToUtf8(path);
  EXPECT_EQ(HostPath(u"\\navi\\trmaps\\city.trmap"), device_.Root() + "/Navi/TrMaps/City.trmap");
  EXPECT_EQ(HostPath(u"\\navi\\none"), "");
}

TEST_F(FilesTest, TheExactSpellingWinsAndChangesAreSeen) {
  Put("a/File.txt", "upper");
  Put("a/file.txt", "lower");
  EXPECT_EQ(Read(u"\\a\\file.txt"), "lower");
  EXPECT_EQ(Read(u"\\a\\FILE.TXT"), "upper");
  EXPECT_EQ(Read(u"\\A\\NEW.txt"), "(none)");
  for (int i = 0; i < 20; ++i) {
    Put("a/new.txt", "new");
    EXPECT_EQ(Read(u"\\A\\NEW.txt"), "new");
    fs::rename(device_.Root() + "/a/new.txt", device_.Root() + "/a/newer.txt");
    EXPECT_EQ(Read(u"\\A\\NEW.txt"), "(none)");
    EXPECT_EQ(Read(u"\\A\\NEWER.txt"), "new");
  }
}

TEST_F(FilesTest, RefusesNamesThatNoFileCanHave) {
  EXPECT_FALSE(Write(std::u16string(u"\\") + std::u16string(260, u'a'), "x"));
  EXPECT_FALSE(Write(std::u16string_view(u"\\a\0b", 4), "x"));
  EXPECT_FALSE(Write(u"\\", "x"));
  EXPECT_FALSE(Write(u"\\missing\\file", "x"));
  EXPECT_FALSE(Exists("a"));
}

TEST_F(FilesTest, NothingLeavesTheRoot) {
  const std::string outside = device_.Root() + "-outside";
  fs::create_directory(outside);
  std::ofstream(outside + "/secret.txt") << "secret";
  Put("real/inside.txt", "inside");
  fs::create_symlink(outside, device_.Root() + "/out");
  fs::create_symlink("../" + fs::path(outside).filename().string(), device_.Root() + "/up");
  fs::create_symlink(outside + "/secret.txt", device_.Root() + "/Secret.txt");
  fs::create_symlink("real", device_.Root() + "/near");
  fs::create_symlink(device_.Root() + "/real", device_.Root() + "/absolute");

  EXPECT_EQ(Read(u"\\near\\inside.txt"), "inside");
  EXPECT_EQ(Read(u"\\absolute\\INSIDE.txt"), "inside");
  EXPECT_TRUE(Write(u"\\absolute\\made.txt", "made"));
  EXPECT_EQ(OnDisk("real/made.txt"), "made");

  for (const char16_t* path :
       {u"\\out\\secret.txt", u"\\up\\secret.txt", u"\\Secret.txt", u"\\secret.txt", u"\\out\\SECRET.txt"}) {
    EXPECT_EQ(Read(path), "(none)") << ToUtf8(path);
    EXPECT_FALSE(Write(path, "changed")) << ToUtf8(path);
    FileEntry entry;
    EXPECT_FALSE(FindEntry(path, entry)) << ToUtf8(path);
    EXPECT_EQ(HostPath(path), "") << ToUtf8(path);
  }
  EXPECT_FALSE(Write(u"\\out\\new.txt", "new"));
  EXPECT_FALSE(MakeFolder(u"\\out\\folder"));
  EXPECT_FALSE(DeleteFile(u"\\out\\secret.txt"));
  EXPECT_FALSE(MoveFile(u"\\out\\secret.txt", u"\\stolen.txt"));
  EXPECT_FALSE(ReplaceFile(u"\\real\\inside.txt", u"\\out\\inside.txt"));
  EXPECT_TRUE(ListFolder(u"\\out").empty());
  std::string names;
  for (const FileEntry& entry : ListFolder(u"\\")) names += ToUtf8(entry.name) + " ";
  EXPECT_EQ(names, "absolute Navi near real ");
  std::vector<std::u16string> dead = FindDeadLinks(u"\\");
  std::ranges::sort(dead);
  EXPECT_EQ(dead, (std::vector<std::u16string>{u"Secret.txt", u"out", u"up"}));
  EXPECT_EQ(FindDeadLinks(u"\\OUT\\"), (std::vector<std::u16string>{u"out"}));
  EXPECT_TRUE(FindDeadLinks(u"\\near").empty());
  EXPECT_EQ(std::distance(fs::directory_iterator(outside), {}), 1);
  fs::remove_all(outside);
}

TEST_F(FilesTest, WritesTheFileThatIsThere) {
  Put("a/Log.txt", "one");
  EXPECT_TRUE(Write(u"\\a\\LOG.TXT", " two", "a"));
  EXPECT_EQ(OnDisk("a/Log.txt"), "one two");
  EXPECT_TRUE(Write(u"\\a\\log.txt", "O", "r+b"));
  EXPECT_EQ(OnDisk("a/Log.txt"), "One two");
  EXPECT_FALSE(Write(u"\\a\\log.txt", "x", "wbx"));
  EXPECT_TRUE(Write(u"\\a\\log.txt", "new", "w"));
  EXPECT_EQ(OnDisk("a/Log.txt"), "new");
  EXPECT_FALSE(Write(u"\\a\\none.txt", "x", "r+b"));
  EXPECT_EQ(ListFolder(u"\\a").size(), 1u);
}

TEST_F(FilesTest, MovesAndReplaces) {
  Put("a/from", "from");
  Put("a/To", "to");
  EXPECT_FALSE(MoveFile(u"\\a\\from", u"\\a\\TO"));
  EXPECT_EQ(OnDisk("a/To"), "to");
  EXPECT_TRUE(MoveFile(u"\\a\\from", u"\\a\\FROM"));  // only the letters change
  EXPECT_TRUE(Exists("a/FROM"));

  const File old(OpenFile(u"\\a\\to", "rb"));
  EXPECT_TRUE(ReplaceFile(u"\\a\\from", u"\\a\\to"));
  EXPECT_EQ(OnDisk("a/To"), "from");
  EXPECT_EQ(ListFolder(u"\\a").size(), 1u);
  EXPECT_EQ(FileSize(old.get()), 2u) << "whoever reads the old file keeps it";

  EXPECT_FALSE(ReplaceFile(u"\\a\\none", u"\\a\\to"));
  EXPECT_TRUE(DeleteFile(u"\\a\\TO"));
  EXPECT_FALSE(DeleteFile(u"\\a\\TO"));
  EXPECT_TRUE(MakeFolder(u"\\a\\folder"));
  EXPECT_FALSE(MakeFolder(u"\\A\\FOLDER"));
  EXPECT_FALSE(DeleteFile(u"\\a\\folder"));
}

TEST_F(FilesTest, AKeptFileOutlastsItsSuccessor) {
  Put("a/Routes", "old");
  Put("a/new", "new");
  Put("a/Taken", "taken");
  EXPECT_FALSE(KeepFileAs(u"\\a\\routes", u"\\a\\taken"));
  EXPECT_FALSE(KeepFileAs(u"\\a\\none", u"\\a\\kept"));
  ASSERT_TRUE(KeepFileAs(u"\\a\\routes", u"\\a\\kept"));
  EXPECT_EQ(OnDisk("a/Routes"), "old");
  ASSERT_TRUE(ReplaceFile(u"\\a\\new", u"\\a\\routes"));
  EXPECT_EQ(OnDisk("a/Routes") + OnDisk("a/kept") + OnDisk("a/Taken"), "newoldtaken");
}

TEST_F(FilesTest, WhatRootMakesBelongsToTheOwnerOfTheFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kUser = 12345;
  ASSERT_EQ(chown((device_.Root() + "/Navi").c_str(), kUser, kUser), 0);
  EXPECT_TRUE(Write(u"\\Navi\\plain", "x"));
  EXPECT_TRUE(File(OpenOwnFile(u"\\Navi\\saved", true)));
  EXPECT_TRUE(MakeFolder(u"\\Navi\\folder"));
  EXPECT_TRUE(Write(u"\\Navi\\folder\\inner", "x"));
  for (const char* name : {"plain", "saved", "folder", "folder/inner"}) {
    struct stat status;
    ASSERT_EQ(stat((device_.Root() + "/Navi/" + name).c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, kUser) << name;
  }
}

TEST_F(FilesTest, ADeletedTreeTakesNothingAlongThatItOnlyLinksTo) {
  Put("a/tree/deep/file", "");
  Put("a/tree/File", "");
  Put("a/other/kept", "");
  fs::create_directory_symlink("../other", device_.Root() + "/a/tree/link");
  DeleteTree(u"\\a\\TREE");
  DeleteTree(u"\\a\\none");
  EXPECT_FALSE(Exists("a/tree"));
  EXPECT_TRUE(Exists("a/other/kept"));
}

TEST_F(FilesTest, ListsEntries) {
  Put("a/b.txt", "12345");
  Put("a/C.txt", "");
  Put("a/D/inner", "");
  Put("a/\xFF", "a name from another code page");
  fs::permissions(device_.Root() + "/a/C.txt", fs::perms::owner_read);
  const std::vector<FileEntry> entries = ListFolder(u"\\A");
  ASSERT_EQ(entries.size(), 3u);
  EXPECT_EQ(entries[0].name, u"b.txt");
  EXPECT_EQ(entries[0].size, 5u);
  EXPECT_EQ(entries[0].attributes, kNormal);
  EXPECT_EQ(entries[1].name, u"C.txt");
  EXPECT_EQ(entries[1].attributes, kReadOnly);
  EXPECT_EQ(entries[2].attributes, kFolder);

  // 2009-02-13 23:31:30 UTC
  const auto written = fs::file_time_type::clock::from_sys(std::chrono::sys_seconds(std::chrono::seconds(1234567890)));
  fs::last_write_time(device_.Root() + "/a/b.txt", written);
  FileEntry entry;
  ASSERT_TRUE(FindEntry(u"\\a\\B.TXT", entry));
  EXPECT_EQ(entry.name, u"b.txt");
  EXPECT_EQ(entry.lastWrite, (1234567890 + 11644473600) * int64_t{10000000});
  EXPECT_FALSE(FindEntry(u"\\a\\x", entry));
  EXPECT_TRUE(FindEntry(u"\\", entry));
}

TEST_F(FilesTest, AnOwnFileHasOneWriter) {
  Put("a/save", "left behind by a writer that died");
  File first(OpenOwnFile(u"\\a\\save", false));
  ASSERT_TRUE(first);
  EXPECT_EQ(OnDisk("a/save"), "");
  EXPECT_FALSE(File(OpenOwnFile(u"\\a\\save", false)));
  EXPECT_TRUE(ReplaceFile(u"\\a\\save", u"\\a\\saved"));
  // The name is free again, while the finished file is still open.
  const File second(OpenOwnFile(u"\\a\\save", true));
  EXPECT_TRUE(second);
  EXPECT_EQ(fs::status(device_.Root() + "/a/saved").permissions(), fs::perms(0644));
  EXPECT_EQ(fs::status(device_.Root() + "/a/save").permissions(), fs::perms(0600));

  const mode_t usual = umask(0077);
  EXPECT_TRUE(File(OpenOwnFile(u"\\a\\guarded", false)));
  umask(usual);
  EXPECT_EQ(fs::status(device_.Root() + "/a/guarded").permissions(), fs::perms(0600));
}

TEST(TextTest, ConvertsWhatIsValidAndReplacesTheRest) {
  const std::u16string text = u"a\u00E4\u0416\u20AC\U0001F697";
  EXPECT_EQ(ToUtf8(text), "a\xC3\xA4\xD0\x96\xE2\x82\xAC\xF0\x9F\x9A\x97");
  EXPECT_EQ(FromUtf8(ToUtf8(text)), text);
  EXPECT_EQ(ToUtf8(std::u16string(1, char16_t(0xD800)) + u"x"), "\xEF\xBF\xBDx");
  const std::pair<const char*, const char16_t*> broken[] = {
      {"\xC3", u"\uFFFD"},                      // cut
      {"\xC3x", u"\uFFFDx"},                    // no continuation
      {"\x80x", u"\uFFFDx"},                    // only a continuation
      {"\xC0\xAF", u"\uFFFD\uFFFD"},            // "/" in two bytes
      {"\xE0\x80\xAF", u"\uFFFD\uFFFD\uFFFD"},  // and in three
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},  // half a pair
      {"\xF5\x80\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
  };
  for (const auto& [bytes, expected] : broken) EXPECT_EQ(FromUtf8(bytes), expected);
}
