#include "TrUtils/files/Paths.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "support/TempDevice.h"

TEST(PathsTest, TakesPathsApart) {
  const struct {
    const char16_t *path, *folder, *name, *extension;
  } cases[] = {
      {u"\\a\\b\\file.txt", u"\\a\\b\\", u"file", u".txt"},
      {u"\\a.b/file", u"\\a.b/", u"file", u""},
      {u"a.b.c", u"", u"a.b", u".c"},
      {u"C:file.x", u"C:", u"file", u".x"},
      {u".cfg", u"", u".cfg", u""},
      {u"a.b.", u"", u"a", u".b."},
      {u"abc.", u"", u"abc.", u""},
      {u"\\a\\", u"\\a\\", u"", u""},
      {u"", u"", u"", u""},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(PathFolder(test.path), test.folder);
    EXPECT_EQ(PathName(test.path), test.name);
    EXPECT_EQ(PathExtension(test.path), test.extension);
    EXPECT_EQ(PathFile(test.path), std::u16string(test.name) + test.extension);
  }
  EXPECT_EQ(WithExtension(u"\\a.b\\file.xml", u".bxml"), u"\\a.b\\file.bxml");
  EXPECT_EQ(WithExtension(u"abc.", u".bxml"), u"abc..bxml");
  EXPECT_EQ(WithFile(u"\\a\\b.txt", u"x.dat"), u"\\a\\x.dat");
  EXPECT_EQ(WithSeparator(u"\\a\\b"), u"\\a\\b\\");
  EXPECT_EQ(WithSeparator(u"\\a\\b\\"), u"\\a\\b\\");
}

TEST(PathsTest, NamesFromOutsideStayBelowTheirFolder) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"map.upl", u"\\in\\map.upl"},
      {u"de/./map.upl", u"\\in\\de\\map.upl"},
      {u"a..b\\..c", u"\\in\\a..b\\..c"},
      {u"de/", u"\\in\\de"},
      {u"", u""},
      {u".", u""},
      {u"..", u""},
      {u"de/../../x", u""},
      {u"de\\..", u""},
      {u"/etc/passwd", u""},
      {u"\\Navi\\x", u""},
      {u"C:x", u""},
      {u"a\nb", u""},
  };
  for (const auto& [name, expected] : cases) EXPECT_EQ(ResolveBelow(u"\\in", name), expected);
  EXPECT_EQ(ResolveBelow(u"\\in\\", u"x"), u"\\in\\x");
}

TEST(PathsTest, MasksMatchInAnyCase) {
  EXPECT_TRUE(MatchFileMask(u"*.*", u"name"));
  EXPECT_TRUE(MatchFileMask(u"*.trmap", u"CITY.TRMAP"));
  EXPECT_TRUE(MatchFileMask(u"ab", u"abc"));
  EXPECT_TRUE(MatchFileMask(u"a*.x", u"abc.X"));
  EXPECT_TRUE(MatchFileMask(u"Routes*", u"ROUTES.xml"));
  EXPECT_FALSE(MatchFileMask(u"*.trmap", u"trmap"));
}

TEST(PathsTest, FindsFilesOfTheProgram) {
  TempDevice device;
  EXPECT_EQ(ProgramPath({}), u"\\Navi");
  EXPECT_EQ(ProgramPath(u"\\x"), u"\\Navi\\x");
  EXPECT_EQ(MapsDirNoCreate(), u"\\Navi\\TrMaps");
  EXPECT_FALSE(std::filesystem::exists(device.Root() + "/Navi/TrMaps"));
  EXPECT_EQ(MapsPath(u"A.trmap"), u"\\Navi\\TrMaps\\A.trmap");
  MakeDirTree(u"\\Navi\\TrMaps\\Land\\South\\");
  MakeDirTree(u"\\Navi\\TrMaps\\.hidden");
  for (const char* name :
       {"/A.trmap", "/b.TRMAP", "/notes.txt", "/Land/C.trmap", "/Land/South/d.trmap", "/.hidden/e.trmap"}) {
    std::ofstream(device.Root() + "/Navi/TrMaps" + name) << name;
  }

  using Paths = std::vector<std::u16string>;
  const std::u16string maps = MapsPath();
  EXPECT_EQ(
      FindFilesRecursive(maps, u"*.trmap", FindKind::kFiles, true),
      (Paths{maps + u"\\Land\\South\\d.trmap", maps + u"\\Land\\c.trmap", maps + u"\\a.trmap", maps + u"\\b.trmap"}));
  EXPECT_EQ(FindFilesRecursive(maps, u"*", FindKind::kFolders, false), (Paths{maps + u"\\land"}));
  EXPECT_EQ(FindFilesRecursive(maps, u"*", FindKind::kBoth, false).size(), 4u);
  EXPECT_TRUE(FindFilesRecursive(u"\\none", u"*", FindKind::kBoth, true).empty());

  const std::vector<FileRecord> listed = ListFiles(maps, u"*.trmap");
  ASSERT_EQ(listed.size(), 2u);
  EXPECT_EQ(listed[0].name, u"A.trmap");
  FileRecord again;
  ASSERT_TRUE(GetFileRecord(maps + u"\\a.trmap", again));
  EXPECT_EQ(again.time, listed[0].time);  // to the last bit: it tells maps apart
  EXPECT_FALSE(GetFileRecord(maps + u"\\none", again));
  EXPECT_FALSE(MoveFileChecked(maps + u"\\none", maps + u"\\x"));
}
