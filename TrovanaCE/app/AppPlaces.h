// Places on the map and the screens about places and charts.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppPlaces : public virtual TrApp {
public:
};
