// The skin's sets of panels for the map screen. The user chooses among them by name. Core thread only.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

struct PanelEntry {
  std::u16string name;         // This names a menu of the skin.
  std::u16string prefix = {};  // The names of its images begin with this.
};

struct PanelSet {
  PanelEntry contextMenu = {u"ContextMenu"};
  PanelEntry junctionView = {u"JunctionView"};
  PanelEntry buttonsWithRoute = {u"ButtonsPanel"};
  PanelEntry buttonsNoRoute = {u"ButtonsPanelDrive"};
  PanelEntry navWithRoute = {u"NavPanel"};
  PanelEntry navNoRoute = {u"NavPanelDrive"};
};

using PanelModes = std::map<std::u16string, PanelSet, std::less<>>;

constexpr std::u16string_view kMainPanelMode = u"panels_main";

// None when the skin has no panel controller of this name.
std::optional<PanelModes> ReadPanelModes(std::u16string_view controller);
