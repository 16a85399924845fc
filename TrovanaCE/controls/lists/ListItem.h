// One entry of a menu grid: its name, caption, image and look, and how it paints itself. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"

class ImageContainer;
class jBitmap;
class jGraphics;
struct CellStyle;

// The step by which images are scaled on this screen: 1 for a shorter side of 240 pixels, 2 for 480.
double GetUiScale();

class ListItem {
public:
  enum class Kind : uint8_t { kEntry, kNextPage, kDone, kBack, kAction };

  // Each text colour is the inverse of its background, so that it can be read on it.
  void SetColors(uint32_t normal, uint32_t selected);

  // The name is also the item's action.
  const std::u16string& GetText() const { return name; }
  // A point on the border lies outside.
  bool Contains(ScreenPoint point) const;
  // The style class "prefix_class" is preferred to "class", and of each the variant for the item's state.
  void Paint(bool selected, ScreenPoint offset, jGraphics& target, std::u16string_view stylePrefix = {}) const;

  Kind kind = Kind::kEntry;
  MapRect rect;
  std::u16string name;
  std::u16string text;   // The caption; the name stands in for an empty one.
  std::u16string image;  // The name stands in for an empty one.
  std::u16string styleClass;
  std::u16string lang;      // The variant of the image.
  std::u16string subMenu;   // The menu that it opens, with a way back.
  std::u16string nextMenu;  // The menu that takes the place of this one.
  int32_t fontSize = 0;     // Before it is scaled to the screen; a style class has its own.
  bool disabled = false;
  ImageContainer* images = nullptr;  // Without one the item shows no image.

private:
  const CellStyle* FindStyle(bool selected, std::u16string_view prefix) const;
  std::shared_ptr<jBitmap> FindImage(bool selected) const;

  uint32_t textColor_ = 0;
  uint32_t selectedTextColor_ = 0xFFFFFF;
};
