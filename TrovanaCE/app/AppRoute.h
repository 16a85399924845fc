// The route: its points, its options and its colours.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppRoute : public virtual TrApp {
public:
  TrMarkersLayer* GetHistoryLayer() override;
};
