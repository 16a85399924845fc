// Lists the services that the server simulates. A new one is a file in services/ and a line in Service.cpp.
#pragma once

#include <filesystem>
#include <functional>

#include "navserv/Connection.h"

namespace navserv {

struct Service {
  std::string role;  // This is its key in the program's servers.ini. Each role has a port of its own.
  std::string tag;   // A client sends these four bytes first.
  // Serves one exchange after the tag has been read. Several may run at once, each on a thread of its own.
  std::function<void(Connection&)> serve;
};
using Services = std::vector<Service>;

// The services answer from the files of the folder, which are read for each exchange and may change in between.
Services AllServices(const std::filesystem::path& folder);

// catalog.txt lists the downloads, a line each: kind|map id|version|subversion|title|file. Kind 4 is a map and 3 a
// package; the files lie beside the list.
void AddDownloadServices(Services& services, const std::filesystem::path& folder);
// For the map with the id N, N.jams lists jams, a line each: way, next way or 0, minutes it lasts, km/h. N.snapshot
// holds a speed byte for every state and link instead, and N.upd a road update. Uploaded passages are appended to
// passages.txt.
void AddTrafficServices(Services& services, const std::filesystem::path& folder);
// The community, under the roles dpoi, addp, mess, moni, news, sosa and taxi. Contacts, mail and reports last as long as
// the server. It believes the login in a packet's head, since the packets carry no password. It reads these tables:
//   friends.txt  users that it plays, as community/PlayedFriend.h tells
//   reports.txt  kind|latitude|longitude|age in minutes|text, if it is a text
//   adverts.txt  id|code|latitude|longitude|label|text|P, with the pictures P0.bmp to P3.bmp and P0_mask.bmp to P3_mask.bmp
//   news.txt     id|day count|caption|text|web address, the oldest first
//   tariffs.txt  kind|minimum price|included km|price of a km|chart title
// The messages of the packet cue.bin go once to the user whom its head names. It keeps backups in files, and appends to
//   sos.txt      login|kind|name|phone|comment|latitude longitude
//   orders.txt   login|1 for a sober driver|name|phone|comment|price
//   shown.txt    login|chart|half hour of the day|advertised place|state|ms
void AddCommunityServices(Services& services, const std::filesystem::path& folder);

// Returns nothing when the file is missing or can't be read.
std::optional<Bytes> ReadFile(const std::filesystem::path& path);

}  // namespace navserv
