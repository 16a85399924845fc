// A question that lies over the map as a panel, so that the drive goes on beneath it. It closes by itself after some twenty
// seconds, which a progress bar of the panel counts. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class MapPanelMessage {
public:
  // The text may be a key of the skin. Without a map screen nothing happens.
  void Show(std::u16string_view panel, std::u16string_view text);
  // Advances the countdown. Call it on every tick of the core.
  void Tick();

private:
  std::u16string panel_;
  std::optional<uint32_t> stepTick_;  // It is set while the countdown runs.
  int percent_ = 0;
};
