// The program on a language pack that lacks parts or means harm: screens stay empty, and the map always comes back.
#include <gtest/gtest.h>

#include "TrUtils/files/ZipArchive.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/TrApp.h"
#include "support/StoryScreens.h"
#include "support/TestZip.h"

namespace {

using Entries = std::vector<std::pair<std::string, std::string>>;

// Only what a screen of 800 x 480 reads, so that the pack is soon written.
Entries ReadPack() {
  ZipArchive pack;
  EXPECT_TRUE(pack.Open(u"\\Navi\\LangPack.rsr"));
  Entries entries;
  for (const ZipEntry& entry : std::vector(pack.Entries())) {
    const bool wanted = entry.name.starts_with("general/") || entry.name.starts_with("day_2x/");
    if (std::vector<uint8_t> bytes; wanted && pack.ReadMember({entry.name}, bytes)) {
      entries.emplace_back(entry.name, std::string(bytes.begin(), bytes.end()));
    }
  }
  return entries;
}

void Cut(Entries& entries, std::string_view namePart, size_t size) {
  for (auto& [name, content] : entries) {
    if (name.find(namePart) != name.npos) content.resize(std::min(size, content.size()));
  }
}

// A later document replaces the main menu, the rows of a page and the keyboard.
void ReplaceLayouts(Entries& entries, std::u16string_view attributes, std::u16string_view cells) {
  std::u16string xml = u"\uFEFF<skin>";
  for (const std::u16string name : {u"menu8", u"Boolean", u"RadioGroup", u"keys_latin", u"ring"}) {
    xml.append(u"<layout name='" + name + u"_hor'").append(attributes).append(u">").append(cells).append(u"</layout>");
  }
  xml += u"</skin>";
  std::ranges::replace(xml, u'\'', u'"');
  entries.emplace_back("general/zz.xml", std::string(reinterpret_cast<const char*>(xml.data()), xml.size() * 2));
}

TEST(DamagedSkin, LeavesScreensEmptyButNeverStopsTheProgram) {
  const std::pair<const char*, void (*)(Entries&)> damages[] = {
      {"no layouts", [](Entries& pack) { Cut(pack, "screens_", 0); }},
      {"no classes", [](Entries& pack) { Cut(pack, "layouts", 700); }},
      {"no menus", [](Entries& pack) { Cut(pack, "menus", 301); }},
      {"no texts", [](Entries& pack) { Cut(pack, "lang_", 0); }},
      {"cut images", [](Entries& pack) { Cut(pack, ".bmp", 60); }},
      {"ring", [](Entries& pack) { ReplaceLayouts(pack, u" ref='ring_hor'", u""); }},
      {"branching ring",
       [](Entries& pack) { ReplaceLayouts(pack, u"", u"<ScrollList ref='ring_hor'/><ScrollList ref='menu8_hor'/>"); }},
      {"flat", [](Entries& pack) { ReplaceLayouts(pack, u" height='0'", u"<Keyboard name='keyboard' height='-7'/>"); }},
      {"huge", [](Entries& pack) {
         ReplaceLayouts(pack, u" height='1e30#'",
                        u"<ImageLabel name='image' class='primary' type='text' text='x' width='9e9' height='9e9%'/>");
       }}};
  for (const auto& [what, damage] : damages) {
    SCOPED_TRACE(what);
    Story story({.started = false});
    Entries pack = ReadPack();
    damage(pack);
    std::filesystem::remove(story.Device().Path("LangPack.rsr"));
    ASSERT_TRUE(WriteTestZip(story.Device().Path("LangPack.rsr"), pack, 0, false));
    ASSERT_TRUE(story.Start());
    for (const std::u16string_view start : {u"mainscreens", u"settings_map", u"subset_login"}) {
      OpenMenu(story, start);
      story.Fling({400, 400}, {400, 100});
      story.Wait(500);
      story.Tap({400, 100});
      story.Press(kKeyDown);
      EXPECT_TRUE(CloseScreens(story));
      EXPECT_TRUE(story.IsRunning() && GetApp().IsMapActive());
    }
  }
}

}  // namespace
