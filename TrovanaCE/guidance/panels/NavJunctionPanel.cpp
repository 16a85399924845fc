#include "guidance/panels/NavJunctionPanel.h"

#include <utility>

#include "TrFind/Base/ImageContainer.h"

void NavJunctionPanel::SetPicture(const jBitmap* picture) {
  if (std::exchange(picture_, picture) == picture) return;
  open_ = picture != nullptr;
  published_ = false;
}

// The cell scales the picture to its own size.
bool NavJunctionPanel::Refresh() {
  constexpr std::u16string_view kImage = u"JunctionImage";
  if (!std::exchange(published_, true)) {
    picture_ ? GetImageContainer().SetImage(kImage, *picture_) : GetImageContainer().SetSlot(kImage, nullptr);
  }
  return TrPanel::Refresh();
}
