// What the core does about each event: under the map screen and, a little different, while a dialog is open.
//
// Core thread only, without any lock, so handlers may post events and open dialogs. The map view may be missing.
#pragma once

#include "core/CoreLoop.h"

class CoreHandlers : public EventHandlers {
public:
  void OnMapScreen(SystemMessage& message) override;
  void OnModal(ModalClient& dialog, SystemMessage& message) override;
};
