// Passes every finished frame, of the map or of a dialog, to the window.
//
// If the settings ask for it, each frame also shows how much memory is free, and a gauge when memory runs low. Core
// thread only.
#pragma once

#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreContext.h"
#include "platform/Window.h"

// Shows a rectangle of a picture, as platform::Window::Present does.
using PresentPixels = std::function<void(const uint16_t* pixels, int stride, platform::PixelRect rect)>;

class FramePresenter final : public RepaintListener, public FrameSink {
public:
  explicit FramePresenter(PresentPixels present) : present_(std::move(present)) {}

  void OnRepaint(jGraphics& picture) override;
  bool Present(jGraphics& picture, const MapRect& clip) override;

private:
  PresentPixels present_;
};

// Both draw over the picture. The gauge shows only when less than so many megabytes are free: one segment for each.
void DrawMemoryTexts(jGraphics& picture);
void DrawMemoryGauge(jGraphics& picture, uint32_t thresholdMb);
