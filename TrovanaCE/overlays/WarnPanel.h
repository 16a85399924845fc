// Shows over the map what the driver is warned of: a strip with each object ahead and its distance, or a bare row of the
// signs that are in force. The symbols are those of the map. Core thread only.
#pragma once

#include <string>

#include "View/MapLayer.h"
#include "poidata/warnings/DinPoiStore.h"
#include "style/TrPresentation.h"

class WarnPanel final : public TrMapLayer {
public:
  enum class Mode { kPanel, kIconRow };

  // Both outlive it.
  WarnPanel(const DinPoiStore& store, TrResCatalog& catalog);

  void SetMode(Mode mode) { mode_ = mode; }
  // The upper left corner of the first symbol.
  void SetOrigin(ScreenPoint origin) { origin_ = origin; }
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;
  // What the strip covered when it was drawn last; empty when there was nothing to show.
  const MapRect& Covered() const { return covered_; }

private:
  struct Pass;

  // Answers the box around all items.
  MapRect LayOutItems(Pass pass);
  void LayOut(Pass& pass, SymbolStyle symbol) const;
  void LayOut(Pass& pass, IconStyle& icon) const;
  void LayOut(Pass& pass, const WarnObject& object, TextStyle text) const;
  void DrawStrip(MapOutputDevice& device, bool isNight);
  void DrawIconRow(MapOutputDevice& device, bool isNight);
  std::span<TrPresentation::Style> StylesOf(const WarnObject& object) const;

  const DinPoiStore& store_;
  TrResCatalog& catalog_;
  Mode mode_ = Mode::kPanel;
  ScreenPoint origin_ = {50, 30};
  MapRect covered_;
  uint32_t nightColor_ = 0x606060;
};

// Gives whole metres up close, then tens, and kilometres from the limit on. A distance behind the car is in
// parentheses.
std::u16string FormatPoiDistance(int32_t metres, int32_t limitM);
// "23:50" in the local time zone, for a minute of the day in universal time.
std::u16string FormatReportTime(int minute, int zoneOffsetMin);
