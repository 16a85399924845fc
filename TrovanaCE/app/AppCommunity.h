// The online community: messages, road reports, backups, and what the services send for the map.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppCommunity : public virtual TrApp {
public:
};
