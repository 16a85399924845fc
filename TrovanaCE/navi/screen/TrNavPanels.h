// Fills the map screen's panels for each frame, from the route and the application, and draws them over the map.
//
// A panel may keep a part of the screen for itself, by naming the rest "Map". Core thread only.
#pragma once

#include "TrUtils/MapTypes.h"
#include "guidance/panels/PanelStatus.h"

class MapOutputDevice;
class TrMapScreen;
class jRouteResult;

class TrNavPanels {
public:
  explicit TrNavPanels(TrMapScreen& screen) : screen_(screen) {}

  // The route is null without a route manager; the speed is negative without a fix.
  void OnRouteUpdate(const jRouteResult* route, double speedKmh);
  // Draws nothing while a screen covers the map.
  void Draw(MapOutputDevice& device);
  // The screen has another size: every panel loads its layout and its images again.
  void OnResize();
  // Publishes the status icons that menus and any panel may show.
  void UpdateSharedIcons();

  // Returns the part of the screen that the last frame's panels left for the map. It is empty when the map has all of
  // it.
  const MapRect& GetMapRect() const { return mapRect_; }

private:
  std::u16string_view FirstLine(const jRouteResult* route);
  void PublishCarMenu();
  void TakeMapRect();

  TrMapScreen& screen_;
  StatusIcons sharedIcons_;
  std::u16string message_;  // It stands in for the street's name.
  MapRect mapRect_;
};
