// The panel that the driver looks at: the next two maneuvers with their distances, the streets, the lanes, the trip and
// the status icons. Its look is a layout of the skin; it only publishes the images and texts that the layout names.
//
// Setters store; Publish hands over what has changed. Core thread only.
#pragma once

#include "controls/dialogs/TrPanel.h"
#include "guidance/lanes/Lanes.h"
#include "guidance/panels/ManeuverPictograms.h"
#include "guidance/panels/PanelStatus.h"

class NavDrivePanel final : public TrPanel {
public:
  static constexpr size_t kMaxLanes = 9;

  explicit NavDrivePanel(std::u16string_view screenName);

  // Distances are metres, and negative when they aren't known.
  void SetFirstManeuver(const PanelManeuver& maneuver, int distanceM) { first_.Set(maneuver, distanceM); }
  void SetSecondManeuver(const PanelManeuver& maneuver, int distanceM) { second_.Set(maneuver, distanceM); }
  void SetStreets(std::u16string_view current, std::u16string_view next);
  void SetTrip(const TripInfo& trip) { trip_ = trip; }
  // The lanes are listed from left to right. An empty list clears the cells.
  void SetLanes(std::span<const LaneEntry> lanes);
  void SetStatus(const DeviceStatus& status, bool northUp, bool showClock);

  // The keys are the skin's, so the other panels may show them too, also while this one isn't drawn.
  void Publish();

private:
  // A maneuver's picture and distance. The layers are worked out again only for another maneuver.
  struct Maneuver {
    void Set(const PanelManeuver& maneuver, int metres);

    ImageLayers (*const makeLayers)(const PanelManeuver&);
    const std::u16string_view background;
    PanelImage image;
    int distanceM = -1;

    // A new route's items may lie where the old ones lay, so the places tell the maneuver.
    struct Identity {
      PanelKind kind;
      bool driveOnLeft;
      MapPoint from, junction, to;
      bool operator==(const Identity&) const = default;
    };
    std::optional<Identity> shown = {};
    bool isEmpty = true;
  };

  void SetLaneLayers(std::span<const ImageLayers> lanes);

  Maneuver first_ = {&FirstManeuverLayers, u"navPanel_m1_bg", PanelImage(u"navPanel_m1")};
  Maneuver second_ = {&SecondManeuverLayers, u"navPanel_m2_bg", PanelImage(u"navPanel_m2")};
  // The first row of cells is for an odd number of lanes, and the second for an even one.
  std::vector<PanelImage> lanes_;
  std::vector<LaneEntry> shownLanes_;
  PanelImage routeAuto_{u"navPanel_routeavto"};
  PanelImage northUp_{u"navPanel_northup"};
  PanelImage pointFlag_{u"navPanel_pointflag"};
  StatusIcons icons_;

  std::u16string currentStreet_;
  std::u16string nextStreet_;
  TripInfo trip_;
  std::u16string_view gpsMessage_;
  bool showClock_ = false;
};
