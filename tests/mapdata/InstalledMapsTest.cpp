#include "mapdata/InstalledMaps.h"

#include <gtest/gtest.h>

#include "TrUtils/files/Paths.h"
#include "mapdata/MapFolder.h"
#include "support/FakeApp.h"

namespace {

struct App : FakeApp {
  std::u16string GetMapsFolder() const override { return folder; }
  std::u16string folder = u"\\maps";
};

}  // namespace

TEST(InstalledMaps, ListsTheNewestFileOfEachMap) {
  MapFolder folder;
  App app;
  const auto write = [&](const char* name, uint32_t id, uint32_t version, uint32_t subversion) {
    folder.Write(name, {.box = {1, 1, 2, 2}, .mapId = id, .version = version, .subversion = subversion, .title = name});
  };
  write("a.trmap", 7, 3, 2);
  write("b.trmap", 7, 3, 10);
  write("c.trmap", 7, 2, 99);
  write("d.trmap", 3, 1, 0);
  write("e.trmap", 0xFFFFFFFF, 1, 0);  // without an id
  write("f.trmap", 0xFFFFFFFF, 1, 0);
  folder.Write("damaged.trmap", Bytes(500));

  std::u16string titles;
  for (const MapFileInfo& file : ListMapFiles()) titles += file.title + u" ";
  EXPECT_EQ(titles, u"d.trmap b.trmap f.trmap e.trmap ");
  EXPECT_NE(folder.Log().find("damaged.trmap"), std::string::npos);

  // The program's own folder counts too, once.
  app.folder = MapsPath();
  EXPECT_TRUE(ListMapFiles().empty());
  std::filesystem::copy(folder.Path("d.trmap"), folder.Path("../Navi/TrMaps/d.trmap"));
  EXPECT_EQ(ListMapFiles().size(), 1u);
  app.folder = u"\\Maps";
  EXPECT_EQ(ListMapFiles().size(), 4u);
}
