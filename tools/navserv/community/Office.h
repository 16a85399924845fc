// Handles the requests that only read and write files: advertised places, news, tariffs, backups, calls for help and
// taxi orders.
#pragma once

#include "navserv/community/Visit.h"

namespace navserv {

void HandleAtOffice(Visit& visit, const OnlineMessage& message, const std::filesystem::path& folder);

}  // namespace navserv
