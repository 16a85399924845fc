#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "support/Folders.h"
#include "support/TempDevice.h"

namespace fs = std::filesystem;

namespace {

// A launcher in \Card\Nav, among programs that tell their name, their folder and the number of their arguments.
std::string Launch(const std::map<std::string, std::string>& lists, bool hasDefault = false) {
  const TempDevice device;
  const fs::path root = device.Root();
  fs::create_directories(root / "Card/Nav/folder");
  fs::copy_file(BuildFolder() + "/navlaunch", root / "Card/Nav/navlaunch");
  for (const std::string name :
       {"Card/Nav/a", "Card/Nav/b; c", "Card/d", hasDefault ? "Card/Nav/Wendora.exe" : "unused"}) {
    std::ofstream(root / name) << "#!/bin/sh\necho \"${0##*/} in ${PWD##*/} $#\"\n";
    fs::permissions(root / name, fs::perms::owner_all);
  }
  std::ofstream(root / "Card/Nav/text") << "echo run by a shell\n";
  fs::permissions(root / "Card/Nav/text", fs::perms::owner_all);
  for (const auto& [name, text] : lists) std::ofstream(root / name) << text;

  // The pipe stays open until the started program has ended too.
  FILE* output =
      popen(("NAVI_DEVICE=" + root.string() + " " + (root / "Card/Nav/navlaunch").string() + " ignored").c_str(), "r");
  std::string said;
  for (int c; (c = std::fgetc(output)) != EOF;) said += static_cast<char>(c);
  EXPECT_EQ(pclose(output), 0);
  return said;
}

}  // namespace

TEST(Launcher, StartsTheFirstCandidateThatIsAProgram) {
  EXPECT_EQ(Launch({}), "");
  EXPECT_EQ(Launch({{"Card/Nav/nav.ini", "missing\r\n\r\nfolder\r\ntext\r\nb; c\r\na"}}), "b; c in Nav 0\n");
  EXPECT_EQ(Launch({{"Card/Nav/shell.ini", "a"}, {"Card/Nav/run.ini", "\\Card\\d"}}, true), "d in Card 0\n");
  EXPECT_EQ(Launch({{"Card/run.ini", "a"}}, true), "Wendora.exe in Nav 0\n");
  EXPECT_EQ(Launch({{"Card/run.ini", "a"}, {"run.ini", "\\Card\\d"}}), "a in Nav 0\n");
  EXPECT_EQ(Launch({{"Card/nav.ini", "a"}, {"shell.ini", "\\Card\\d"}}), "d in Card 0\n");
  EXPECT_EQ(Launch({{"nav.ini", "/bin/echo\n\\..\\..\\..\\..\\bin\\echo\n/Card/d"}}), "d in Card 0\n");
}

TEST(Launcher, ReadsOnlySoMuchOfAList) {
  EXPECT_EQ(Launch({{"nav.ini", std::string(260, 'x') + "\r\nabc"}}), "a in Nav 0\n");
  EXPECT_EQ(Launch({{"nav.ini", std::string(261, 'x') + "\r\na"}}), "");
}
