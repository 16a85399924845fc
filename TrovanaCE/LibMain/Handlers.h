// What the core does about each event: under the map screen and, a little different, while a dialog is open.
//
// Core thread only, without any lock, so handlers may post events and open dialogs.
#pragma once

#include "core/CoreLoop.h"
#include "platform/Window.h"

class CoreHandlers : public EventHandlers {
public:
  explicit CoreHandlers(platform::Window& window) : window_(window) {}

  void OnMapScreen(SystemMessage& message) override;
  void OnModal(ModalClient& dialog, SystemMessage& message) override;

private:
  platform::Window& window_;
};
