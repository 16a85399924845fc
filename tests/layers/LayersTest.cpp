// Holds the folders in their order: the order is what lets a newcomer read the program from the bottom up, and every
// library be built and tested without those above it.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <sstream>

#include "support/Folders.h"

namespace fs = std::filesystem;

namespace {

const fs::path kSource = SourceFolder();

// Each folder with the number of its line, counted from the top.
std::map<std::string, int> ReadLayers() {
  std::map<std::string, int> layers;
  std::ifstream file(kSource / "TrovanaCE/layers");
  std::string line;
  for (int number = 0; std::getline(file, line); ++number) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream words(line);
    std::string folder;
    words >> folder;  // the library's name
    while (words >> folder) layers[folder] = number;
  }
  return layers;
}

std::vector<std::string> Includes(const fs::path& path) {
  static const std::regex pattern("^\\s*#\\s*include\\s*[<\"]([^>\"]+)[>\"]");
  std::vector<std::string> found;
  std::ifstream file(path);
  std::smatch match;
  for (std::string line; std::getline(file, line);) {
    if (std::regex_search(line, match, pattern)) found.push_back(match[1]);
  }
  return found;
}

// The line of the nearest folder above this file that has one.
std::optional<int> LayerOf(const std::map<std::string, int>& layers, const fs::path& file) {
  for (fs::path folder = file.parent_path(); !folder.empty(); folder = folder.parent_path()) {
    if (const auto found = layers.find(folder.string()); found != layers.end()) return found->second;
  }
  return std::nullopt;
}

bool IsSource(const fs::path& path) { return path.extension() == ".h" || path.extension() == ".cpp"; }

}  // namespace

TEST(Layers, NoIncludePointsUp) {
  const auto layers = ReadLayers();
  ASSERT_GT(layers.size(), 20u);
  for (const auto& entry : fs::recursive_directory_iterator(kSource / "TrovanaCE")) {
    if (!IsSource(entry.path())) continue;
    const fs::path file = fs::relative(entry.path(), kSource / "TrovanaCE");
    if (!file.has_parent_path()) continue;
    const std::optional<int> own = LayerOf(layers, file);
    ASSERT_TRUE(own) << file << " has no line in TrovanaCE/layers";
    for (const std::string& include : Includes(entry.path())) {
      EXPECT_GE(LayerOf(layers, include).value_or(*own), *own) << file << " includes " << include;
    }
  }
}

TEST(Layers, ThePlatformKnowsNothingOfTheProgram) {
  const auto layers = ReadLayers();
  for (const auto& entry : fs::recursive_directory_iterator(kSource / "platform")) {
    if (!IsSource(entry.path())) continue;
    for (const std::string& include : Includes(entry.path())) {
      EXPECT_FALSE(LayerOf(layers, include)) << entry.path() << " includes " << include;
    }
  }
}

// One door to the system: only the platform, and the socket transport, see its headers.
TEST(Layers, OnlyThePlatformIncludesTheSystem) {
  static const std::regex system(
      "^(platform/machine/|sys/|SDL|unistd\\.h|fcntl\\.h|dirent\\.h|pthread\\.h|termios\\.h|netinet/|arpa/).*");
  for (const auto& entry : fs::recursive_directory_iterator(kSource / "TrovanaCE")) {
    if (!IsSource(entry.path()) || entry.path().string().find("/netsvc/") != std::string::npos) continue;
    for (const std::string& include : Includes(entry.path())) {
      EXPECT_FALSE(std::regex_match(include, system)) << entry.path() << " includes " << include;
    }
  }
}
