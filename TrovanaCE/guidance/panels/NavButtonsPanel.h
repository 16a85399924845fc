// The buttons over the map: zoom, tilt, the menus, and the main button that switches the receiver on or leads back to the
// car. The application's state decides which are offered. The layout reads each button's icon, action and text from keys
// of the skin; one that isn't offered has no icon, no text and an action that does nothing. Core thread only.
#pragma once

#include "controls/dialogs/TrPanel.h"
#include "guidance/panels/PanelImage.h"

class NavButtonsPanel final : public TrPanel {
public:
  explicit NavButtonsPanel(std::u16string_view screenName);

  // Asks the application, and publishes the buttons.
  void Update(bool pointMenuOpen);

private:
  std::vector<PanelImage> icons_;  // There is one for each row of the table of buttons.
  PanelImage mainIcon_{u"navPanel_mf_image"};
};
