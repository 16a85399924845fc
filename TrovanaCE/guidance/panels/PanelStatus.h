// Publishes what all panels of the map screen may show: the status icons, the trip's distance and time, and the clock.
// Images and texts go to the skin under fixed keys. Core thread only.
#pragma once

#include <array>

#include "guidance/panels/PanelImage.h"

struct DeviceStatus {
  // Asks the application for the present status.
  static DeviceStatus Current();

  int routeType = -1;
  double gpsState = -2;  // This is the HDOP, or a negative status of the receiver.
  int jamsIcon = 0;
  int batteryIcon = -1;
  int phoneIcon = -1;
};

class StatusIcons {
public:
  void Update(const DeviceStatus& status);
  void Publish(std::u16string_view prefix);

private:
  enum { kJams, kGps, kRouteType, kBattery, kPhone };
  std::array<PanelImage, 5> icons_ = {PanelImage(u"navPanel_jams"), PanelImage(u"navPanel_GPS"),
                                      PanelImage(u"navPanel_routetype"), PanelImage(u"navPanel_battery"),
                                      PanelImage(u"navPanel_GSM")};
};

// "850" metres, "1.2" or "12" kilometres; the unit is a key of the skin. Both are empty for a negative distance.
struct DistanceText {
  std::u16string number;
  std::u16string_view unit;
};
DistanceText FormatDistance(int metres);

struct TripInfo {
  int distanceM = -1;
  int timeSec = 0;       // It is 0 when the time isn't known.
  double speedKmh = -1;  // A negative one isn't shown.
};
void PublishTripTexts(const TripInfo& trip);
// Publishes time and date, or empty texts.
void PublishClock(bool shown);
