// Draws the charts into a map view: areas, lines and roads first, then whatever its host draws amid them, names last.
//
// While the map moves, frames are quick ones, without names and small things. What a chart holds may be anything: it is
// drawn as far as it makes sense, and nothing outside the device's clip. Core thread only; once warmed up, a frame
// allocates nothing.
#pragma once

#include <string>

#include "View/AreaPainter.h"
#include "View/MapLayer.h"
#include "View/lines/LinePainter.h"
#include "View/lines/RoadPainter.h"
#include "View/names/LabelPainter.h"

class SceneHost;
class TrResCatalog;
class TrScene3D;

class TrMapRenderer final : public TrMapLayer {
public:
  // The arguments must outlive the renderer. The styles are read once.
  TrMapRenderer(TrResCatalog& catalog, SceneHost& host, TrScene3D& scene);

  // Without maps nothing is drawn.
  void SetMapsDocument(MapsDocument* maps) { maps_ = maps; }
  // Leaves names that begin with either text out of the next frame, because another layer shows them.
  void SuppressNames(std::u16string_view first, std::u16string_view second);
  // How much wider than their styles say roads are at this scale.
  double RoadFactor(double scale) const;
  // The first of the charts that the last frame showed; -1 for none.
  int FirstChart() const { return walk_.FirstChart(); }
  // Returns the width of each road class, in the units of the line styles.
  std::vector<uint32_t> RoadWidths() const { return roads_.Widths(); }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  // The filters of one kind of frame, for small scales and for large ones.
  struct FilterPair {
    WalkFilter soft;
    WalkFilter strong;
  };
  struct RoadScales {
    double startReduce, stopReduce, reduce;
    double startBroaden, stopBroaden, broaden;
  };

  WalkFilter ChooseFilter(const TrDrawParams& params) const;
  bool ShouldRaiseBuildings(const TrDrawParams& params);
  void DrawSheets(DrawPass& pass);
  void DrawObject(DrawPass& pass, bool areRoadsClassified);

  SceneHost& host_;
  TrScene3D& scene_;
  bool areBuildingsRaised_ = false;  // in the last frame that could raise them
  MapsDocument* maps_ = nullptr;

  double softAbove_ = 20000;  // scale
  FilterPair rough_;
  FilterPair detailed_;
  double growthAbove_;  // scale
  double growth_;
  RoadScales roadScales_;

  NightColors nightColors_;
  TrPolylineBatch walk_;
  AreaPainter areas_;
  RoadPainter roads_;
  LinePainter lines_;
  LabelPainter labels_;
  TrLabelList names_;
  uint32_t namedCharts_ = 0;  // the signature of the charts from which the kept names came
  std::u16string suppressed_[2];
};
