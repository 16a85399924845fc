// Helps the layers of online data to draw a point: it finds the point on the screen and walks through its styles.
//
// A painter lives for one Draw of one layer. The styles of a point are tried in their order. When the first finds no room
// the point is left out; after it each style is drawn or skipped by itself. Core thread only.
#pragma once

#include <array>
#include <optional>

#include "View/MapLayer.h"
#include "style/TrPresentation.h"

class TrDictionary;
class TrResCatalog;

// The styles of a topic of the catalogue, and what the user has switched on of it.
class TopicLook {
public:
  TopicLook(TrResCatalog* catalog, std::u16string_view topic, uint32_t scale);

  // True when the topic has styles for the scale.
  bool HasStyles() const { return presentation_ && presentation_->ScaleInRange(scale_); }
  // Without a dictionary everything is switched on.
  bool IsAnyOn() const;
  bool IsOn(uint32_t code) const;
  // A class without styles of its own gets the topic's default ones. FindVariant answers null where HasObject is false,
  // and also for a class that has nothing for this scale. Both require HasStyles.
  bool HasObject(uint32_t code) const { return FindObject(code) != TrPresentation::kNone; }
  TrPresentation::Variant* FindVariant(uint32_t code) const;
  // Returns night colours for texts whose styles give none: the catalogue's background, and letters that show on it.
  StyleColors NightColors() const;

private:
  int32_t FindObject(uint32_t code) const;

  TrResCatalog* catalog_;
  TrPresentation* presentation_;
  TrDictionary* dictionary_;
  uint32_t scale_;
};

class PointPainter {
public:
  static constexpr uint8_t kFaint = 0x80;  // This is the opacity of half-transparent icons.
  static constexpr uint32_t kNightGrey = 0x606060;

  // The grid is the layer's own, and is cleared here. Without one the points lie over each other.
  PointPainter(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid* grid);

  MapOutputDevice& Device() const { return device_; }
  bool IsNight() const { return params_.night; }

  // Moves on to a point. False when it lies beyond what a tilted view shows.
  bool MoveTo(MapPoint place);
  ScreenPoint At() const { return at_; }
  bool IsPointTaken() const;

  // Hands each style to draw(style), which answers whether it found room, and then takes the room that was reserved.
  template <class Draw>
  void DrawStyles(TrPresentation::Variant& variant, Draw draw) {
    for (TrPresentation::Style& style : variant.styles) {
      if (!draw(style) && &style == variant.styles.data()) break;
    }
    MarkReserved();
  }

  // ---- Each of these answers false when there is no room, and reserves it otherwise
  bool DrawSymbol(SymbolStyle symbol, uint32_t nightBackground);
  // The icon of the user's own point is faint, and always finds room.
  bool DrawIcon(IconStyle& icon, bool isOwn = false);
  // Only places the text, beside the point's icon.
  bool PlaceText(TextStyle& style, std::u16string_view text);

  // ---- For layers that draw in their own way
  void SetIconSize(TextSize size) { iconSize_ = size; }
  TextSize GetIconSize() const { return iconSize_; }
  bool IsFree(const MapRect& box) const;
  void Reserve(const MapRect& box);
  void MarkReserved();

private:
  MapOutputDevice& device_;
  const TrDrawParams& params_;
  const TrCamera& camera_;
  TrDeclutterGrid* const grid_;
  ScreenPoint at_;
  TextSize iconSize_ = {};
  std::array<MapRect, 32> reserved_;  // Further styles of one point are drawn, but keep no room.
  size_t reservedCount_ = 0;
};
