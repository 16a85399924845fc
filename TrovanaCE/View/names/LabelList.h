// The names of the map. They are gathered while a frame is drawn and come on top of it at its end.
//
// As long as the map only turns or moves a little, the names of the last frame keep their places on it, and new ones must
// find room between them: so they don't flicker. Core thread only, and once warmed up nothing allocates.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "View/MapLayer.h"
#include "VmJCore/Graphics/StyleRecords.h"
#include "geo/Directions.h"
#include "geo/camera/TrCamera.h"

class NightColors;

struct MapLabel {
  TextStyle style;  // placed; its texts are copied
  std::u16string_view text;
  DirectionD direction;   // of a name along a line
  bool isOfRoad = false;  // Its road has other places for it, or bears it more than once.
  std::array<ShapeStyle, 2> boxes = {ShapeStyle{.shape = ShapeStyle::kNothing}, {.shape = ShapeStyle::kNothing}};
};

// Marks the room of a placed name in the grid. False when it isn't free or reaches out of the view.
bool TakeRoom(TrDeclutterGrid& grid, const MapRect& view, const PlacedBox& placed, const DirectionD& direction);
// True when it would lie across a place. The grid may be null.
bool CrossesPlace(const TrDeclutterGrid* placeRoom, const PlacedBox& placed, const DirectionD& direction);

class TrLabelList {
public:
  // Keeps the last frame's names that are still valid, moves them to their new places and marks these in the grid. When
  // the view has changed too much, it drops them all.
  void BeginFrame(const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid& grid,
                  const TrDeclutterGrid* placeRoom);
  void Clear();

  // An object has one name only. Ask before another one takes room.
  bool HasNameOf(uint64_t object) const;
  // True when a road within so many pixels bears the same name: both carriageways of a street do.
  bool IsRepeatedNear(ScreenPoint anchor, int32_t distance, std::u16string_view text) const;
  void Add(const TrCamera& camera, uint64_t object, const MapLabel& label);
  void DrawAll(MapOutputDevice& device) const;

private:
  struct Item {
    uint64_t object;
    MapPoint place;
    TextStyle style;
    DirectionD direction;
    bool isOfRoad;
    std::array<ShapeStyle, 2> boxes;
    size_t text;  // its place, and behind it that of the font's name
    uint32_t textLength;
    uint32_t fontLength;
  };

  bool CanKeep(const TrDrawParams& params, const TrCamera& camera) const;
  bool MoveTo(const TrCamera& camera, const MapRect& view, Item& item) const;
  std::u16string_view TextOf(const Item& item) const { return {text_.data() + item.text, item.textLength}; }
  std::u16string_view FontOf(const Item& item) const {
    return {text_.data() + item.text + item.textLength, item.fontLength};
  }

  std::vector<Item> items_;
  std::u16string text_;
  // The camera and the look of the frame in which the list was last empty.
  CameraState reference_;
  bool night_ = false;
  uint32_t styleScale_ = 0;
  double unitMm_ = 0;
};
