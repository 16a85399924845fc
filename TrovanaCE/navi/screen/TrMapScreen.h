// Owns the panels that lie over the map, and routes touches and keys. The panels are asked first, and a plain tap on
// the map opens the menu of that point.
//
// The panels are the point's menu, the drive panel, the buttons, the junction's picture, and a menu panel such as the
// quick menu. TrNavPanels fills them for each frame. The navigation view has one map screen. Core thread only.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "core/Settings.h"
#include "guidance/panels/NavButtonsPanel.h"
#include "guidance/panels/NavDrivePanel.h"
#include "guidance/panels/NavJunctionPanel.h"
#include "navi/screen/PanelModes.h"

class MapOutputDevice;

class TrMapScreen {
public:
  TrMapScreen();

  // ---- Choosing the panels
  // Reads the skin's panel modes and selects the present one again. False when the skin lacks them, or that one.
  bool SelectNavScreen(std::u16string_view controller = u"nav_screen");
  // False for an unknown mode; the panels then stay as they are.
  bool SetMode(std::u16string_view mode);
  const std::u16string& GetMode() const { return mode_; }
  std::vector<std::u16string> GetModes() const;
  // Takes the mode's panels for a drive with or without a route.
  void ApplyRoutePanels();

  // ---- The menu panel
  void ShowMenuPanel(std::u16string_view screenName);
  // Given a name, it hides the panel only when that one is shown.
  void HideMenuPanel(std::u16string_view screenName = {});
  void HideMenuPanelUnlessKept();
  // Keeps it open beyond the next release of the finger.
  void SetKeepMenuPanel(bool keep) { keepMenu_ = keep; }
  // Without a name, true when any menu panel is shown.
  bool IsCurrentPanel(std::u16string_view screenName = {}) const;

  // ---- The tapped point
  // Opens or closes the point's menu.
  void SetTapMode(bool open);
  bool IsPointMenuOpen() const { return pointMenuSince_.has_value(); }
  bool IsTapMarkerShown() const { return markerShown_; }
  ScreenPoint GetTapPoint() const { return tapPoint_; }
  // Shows or hides the marker alone, without the menu.
  void SetTapMarker(bool shown, ScreenPoint point) { markerShown_ = shown, tapPoint_ = point; }
  // It is asked before the point's menu opens, and answers true when it has dealt with the tap itself.
  void SetTapHandler(std::function<bool(ScreenPoint)> handler) { tapHandler_ = std::move(handler); }

  // ---- Input. True when the map isn't to get it. A pressed button is drawn on the device at once.
  bool OnPointerDown(ScreenPoint point, MapOutputDevice* device);
  bool OnPointerMove(ScreenPoint point);
  void OnPointerUp(ScreenPoint point, bool mapDragged);
  bool OnKey(int key);
  // Closes the point's menu, the marker and the status bar when their time is up.
  void OnTimer(uint32_t now);

  // ---- Drawing
  NavDrivePanel& DrivePanel() { return drive_; }
  NavButtonsPanel& ButtonsPanel() { return buttons_; }
  NavJunctionPanel& JunctionPanel() { return junction_; }
  void DrawTapMarker(MapOutputDevice& device) const;
  // The drive panel takes touches only while it is drawn.
  void DrawDrivePanel(MapOutputDevice& device, bool shown);
  void DrawPanels(MapOutputDevice& device);
  void DrawMenuPanel(MapOutputDevice& device);
  // Notes what the buttons and the drive panel cover, once they have been drawn. False when that is the same as before.
  bool UpdateCovered();
  // The rectangles, for those who keep names off them.
  std::span<const MapRect> Covered() const { return covered_; }

private:
  // Whatever the cells of the panels depend on.
  struct PanelState {
    uint32_t textChanges = 0;
    uint32_t imageChanges = 0;
    uint32_t styleChanges = 0;
    MapRect screen;
    bool driveShown = false;

    bool operator==(const PanelState&) const = default;
  };

  void EndMenuClick();
  bool DispatchPress(ScreenPoint point, MapOutputDevice* device);
  bool DispatchRelease(ScreenPoint point);
  void OnTap(ScreenPoint point, uint32_t heldMs);
  void OnMapKey(int key);
  TrPanel& ButtonsOrJunction();

  const bool keysSteer_;  // The device has no touch screen, so its keys work the panels.
  PanelModes modes_;
  std::u16string mode_;
  PanelSet set_;

  TrPanel pointMenu_{set_.contextMenu.name};
  NavDrivePanel drive_{set_.navNoRoute.name};
  NavButtonsPanel buttons_{set_.buttonsNoRoute.name};
  NavJunctionPanel junction_{set_.junctionView.name};
  SettingsList menuSettings_;  // The menu panel's items show their values.
  TrPanel menu_;               // It is shown while it has a screen's name.
  bool driveShown_ = true;
  std::vector<MapRect> covered_;
  std::vector<MapRect> newlyCovered_;  // It is kept for its memory only.
  PanelState coveredBy_;               // What covered_ was found for.
  bool menuJustOpened_ = false;        // The touch that is being handled has opened it.
  bool keepMenu_ = false;

  std::function<bool(ScreenPoint)> tapHandler_;
  ScreenPoint tapPoint_ = {-1, -1};
  ScreenPoint pressPoint_;  // The tapped place is where the finger came down.
  bool markerShown_ = false;
  // These are tick counts.
  std::optional<uint32_t> pointMenuSince_;
  std::optional<uint32_t> markerSince_;
  std::optional<uint32_t> pressedSince_;  // None when the release belongs to a press that a dialog got.
  uint32_t lastRelease_ = 0;
  bool captured_ = false;  // A panel took the press.
};
