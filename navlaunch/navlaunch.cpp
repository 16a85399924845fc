// Starts one other program and ends: the first that exists among those which small list files name, one path a line.
//
// The lists are looked for beside the launcher, in the first-level folder of the device that holds it, and in the device's
// root: the folder that NAVI_DEVICE names, or else "device" beside the launcher. A line without a separator is a file
// beside the launcher, and any other is a path on the device. The program is started directly, never through a shell,
// without arguments and in its own folder. The launcher shows nothing and always ends with 0.
#include <spawn.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr const char* kLists[] = {"run.ini", "nav.ini", "shell.ini"};
constexpr const char* kDefaultProgram = "Wendora.exe";
constexpr size_t kMaxListCharacters = 261;  // of a whole list, without its line ends

struct Folders {
  fs::path own;
  fs::path root;
};

void readPathsFromFile(const fs::path& list, std::vector<std::string>& candidates) {
  std::ifstream file(list, std::ios::binary);
  std::string line;
  size_t count = 0;
  for (char c; count < kMaxListCharacters && file.get(c);) {
    if (c != '\r' && c != '\n') {
      line += c;
      ++count;
    } else if (!line.empty()) {
      candidates.push_back(line);
      line.clear();
    }
  }
  if (!line.empty()) candidates.push_back(line);
}

// For a launcher outside the device that is its own folder.
fs::path FirstLevelFolder(const Folders& folders) {
  const fs::path inside = folders.own.lexically_relative(folders.root);
  return inside.empty() || *inside.begin() == ".." ? folders.own : folders.root / *inside.begin();
}

std::vector<std::string> ListCandidates(const Folders& folders) {
  std::vector<std::string> candidates;
  for (const char* list : kLists) readPathsFromFile(folders.own / list, candidates);
  candidates.push_back(kDefaultProgram);
  readPathsFromFile(FirstLevelFolder(folders) / kLists[0], candidates);
  for (const char* list : kLists) readPathsFromFile(folders.root / list, candidates);
  return candidates;
}

fs::path Locate(std::string candidate, const Folders& folders) {
  std::ranges::replace(candidate, '\\', '/');
  if (candidate.find('/') == candidate.npos) return folders.own / candidate;
  return folders.root / fs::path('/' + candidate).lexically_normal().relative_path();
}

// False for what is missing, a folder or no program.
bool RunFile(const fs::path& file) {
  std::string name = file.string();
  char* const arguments[] = {name.data(), nullptr};
  return chdir(file.parent_path().c_str()) == 0 &&
         posix_spawn(nullptr, name.c_str(), nullptr, nullptr, arguments, environ) == 0;
}

}  // namespace

int main() {
  std::error_code error;
  Folders folders;
  folders.own = fs::read_symlink("/proc/self/exe", error).parent_path();
  if (error) return 0;
  const char* device = std::getenv("NAVI_DEVICE");
  folders.root = fs::weakly_canonical(fs::absolute(device && *device ? device : folders.own / "device", error), error);
  // The program starts in another folder, where a relative name would mean another device.
  if (device && *device) setenv("NAVI_DEVICE", folders.root.c_str(), 1);

  for (const std::string& candidate : ListCandidates(folders)) {
    if (RunFile(Locate(candidate, folders))) break;
  }
  return 0;
}
