// The panel with a picture of the junction ahead, for devices that have such pictures. Core thread only.
#pragma once

#include "controls/dialogs/TrPanel.h"

class jBitmap;

class NavJunctionPanel final : public TrPanel {
public:
  using TrPanel::TrPanel;

  // A new picture opens the panel, and null closes it. The picture must live until the next call.
  void SetPicture(const jBitmap* picture);
  // It stays closed until another picture comes.
  void Close() { open_ = false; }
  bool IsOpen() const { return open_; }

  bool Refresh() override;

private:
  const jBitmap* picture_ = nullptr;
  bool open_ = false;
  std::optional<uint32_t> flushes_;  // The skin's count when the picture was published.
};
