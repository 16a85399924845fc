// The connection, traffic jams, and updates of the maps.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppTraffic : public virtual TrApp {
public:
};
