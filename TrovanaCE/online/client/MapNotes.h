// Keeps the monitored objects other than users: their names, about which the client asks, and the map notes that the
// service sends back. Core thread only.
#pragma once

#include <string>
#include <vector>

#include "TrUtils/MapTypes.h"

class TrApp;

struct MonitoredObject {
  std::u16string name;
  double itemsTime = 0;  // This is the time of the last item list, in days since 1899-12-30.
};

// Returns an object for each non-empty line of the UTF-16 file.
std::vector<MonitoredObject> LoadMonitoredObjects(std::u16string_view path);

struct MapNote {
  uint32_t id = 0;
  GeoPoint point;
  double expiry = 0;  // days since 1899-12-30
  std::u16string text;
};

// The application is given the whole list after every change.
class MapNotes {
public:
  explicit MapNotes(TrApp& app) : app_(app) {}

  void Add(MapNote note);
  void RemoveExpired();

private:
  void Publish();

  TrApp& app_;
  std::vector<MapNote> notes_;
};
