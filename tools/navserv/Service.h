// The services that the server plays, as a table. A new one is a file in services/ and a line in Service.cpp.
#pragma once

#include <filesystem>
#include <functional>

#include "navserv/Connection.h"

namespace navserv {

struct Service {
  std::string role;  // its line in the program's servers.ini; each role has a port of its own
  std::string tag;   // the four bytes that a client sends first
  // Plays one exchange, from behind the tag. Several may run at once, each on a thread of its own.
  std::function<void(Connection&)> serve;
};
using Services = std::vector<Service>;

// They answer from the files of the folder, which are read for each exchange and may change in between.
Services AllServices(const std::filesystem::path& folder);

// catalog.txt lists the downloads, a line each: kind|map id|version|subversion|title|file. Kind 4 is a map and 3 a
// package; the files lie beside the list.
void AddDownloadServices(Services& services, const std::filesystem::path& folder);
// For the map with the id N, N.jams lists jams, a line each: way, next way or 0, minutes it lasts, km/h. N.snapshot
// holds a speed byte for every state and link instead, and N.upd a road update. Uploaded passages are appended to
// passages.txt.
void AddTrafficServices(Services& services, const std::filesystem::path& folder);

// Empty when there is no such file.
std::optional<Bytes> ReadFile(const std::filesystem::path& path);

}  // namespace navserv
