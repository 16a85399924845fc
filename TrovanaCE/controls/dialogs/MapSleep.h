// Keeps the map view from working while a screen lies over it. Screens nest, so it gives back the state that it found.
#pragma once

#include "core/TrApp.h"

class MapSleep {
public:
  MapSleep() { GetApp().SetMapActive(false); }
  ~MapSleep() { GetApp().SetMapActive(wasActive_); }
  MapSleep(const MapSleep&) = delete;
  MapSleep& operator=(const MapSleep&) = delete;

private:
  const bool wasActive_ = GetApp().IsMapActive();
};
