#include "guidance/panels/NavJunctionPanel.h"

#include <utility>

#include "skin/ImageContainer.h"

void NavJunctionPanel::SetPicture(const jBitmap* picture) {
  if (std::exchange(picture_, picture) == picture) return;
  open_ = picture != nullptr;
  flushes_.reset();
}

// The cell scales the picture to its own size.
bool NavJunctionPanel::Refresh() {
  constexpr std::u16string_view kImage = u"JunctionImage";
  ImageContainer& images = GetImageContainer();
  if (std::exchange(flushes_, images.GetFlushCount()) != images.GetFlushCount()) {
    picture_ ? images.SetImage(kImage, *picture_) : images.SetSlot(kImage, nullptr);
  }
  return TrPanel::Refresh();
}
