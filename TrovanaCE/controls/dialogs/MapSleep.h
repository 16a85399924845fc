// Suspends the map view while a screen covers it. Screens nest, so the destructor restores the state that was found.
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
