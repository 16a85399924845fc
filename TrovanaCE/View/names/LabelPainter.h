// Places the symbols and names of the map. Each name needs room of its own: the first to ask gets it. Core thread only.
//
// So a street's name is missing when another took its room, when it is longer than the street on the screen, when it
// stands right beside already, on the other carriageway, or when the chart doesn't have it at this scale.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "View/DrawPass.h"
#include "View/names/LabelList.h"

class LabelPainter {
public:
  // Names that begin like one of these aren't drawn.
  std::array<std::u16string_view, 2> suppressed;

  // Symbols are drawn at once, names go to the list.
  void DrawSymbol(DrawPass& pass);
  void AddPointName(DrawPass& pass, TrLabelList& names);
  void AddLineName(DrawPass& pass, TrLabelList& names);

private:
  struct Place {
    ScreenPoint anchor;
    DirectionD direction = {};  // along a line of this length
    int32_t length = 0;
  };
  // These return false when the name would lie across that of a place, so that it may try elsewhere.
  bool AddName(DrawPass& pass, TrLabelList& names, const Place& place);
  bool AddAlong(DrawPass& pass, TrLabelList& names, std::span<const ScreenPoint> line);
  bool ReadLabel(const DrawPass& pass, MapLabel& label, int32_t& boxKind) const;
  bool IsSuppressed(std::u16string_view name) const;

  std::vector<ScreenPoint> half_;  // It is kept for its memory only.
};
