#include "View/MapRenderer.h"

#include <utility>

#include "View/MapObjects.h"
#include "View/SceneHost.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "style/TrResCatalog.h"

namespace {

// Symbols and names lie on sheets above it, and so over all roads.
constexpr uint32_t kHighestRoadOrder = 20000;

WalkFilter ReadFilter(const ParamXml& catalog, std::u16string_view section, WalkFilter filter) {
  catalog.GetParam(section, u"LineBox", filter.lineBox);
  catalog.GetParam(section, u"AreaBox", filter.areaBox);
  catalog.GetParam(section, u"GapBuild", filter.buildingGap);
  catalog.GetParam(section, u"Gap", filter.gap);
  return filter;
}

// Changes when a chart is added, removed, or switched on or off.
uint32_t SignatureOfUsableCharts(const MapsDocument& maps) {
  uint32_t signature = 0;
  for (int i = 0; i < maps.GetChartCount(); ++i) {
    const ChartRecord& chart = *maps.GetChart(i);
    signature = signature * 31 + (chart.IsUsable() ? chart.mapId + 1 : 0);
  }
  return signature;
}

}  // namespace

TrMapRenderer::TrMapRenderer(TrResCatalog& catalog, SceneHost& host, TrScene3D& scene)
    : host_(host), scene_(scene), nightColors_(catalog), roads_(catalog, nightColors_), lines_(roads_) {
  constexpr WalkFilter kRough = {.lineBox = 10, .areaBox = 20, .buildingGap = 3, .gap = 3};
  constexpr WalkFilter kDetailed = {.lineBox = 2, .areaBox = 5, .buildingGap = 1, .gap = 3};
  catalog.GetParam(u"filtering2d", u"ScaleSoftStrong", softAbove_);
  rough_ = {ReadFilter(catalog, u"filtering2dRoughSoft", kRough),
            ReadFilter(catalog, u"filtering2dRoughStrong", kRough)};
  detailed_ = {ReadFilter(catalog, u"filtering2dDetailedSoft", kDetailed),
               ReadFilter(catalog, u"filtering2dDetailedStrong", kDetailed)};
  growthAbove_ = catalog.ReadParamDouble(u"filtering3dZones", u"ScaleStart", 70000, 30000, 200000);
  growth_ = catalog.ReadParamDouble(u"filtering3dZones", u"CoeffScale", 0.2, 0.1, 0.5);
  const auto road = [&](const char16_t* key, double byDefault, double minimum, double maximum) {
    return catalog.ReadParamDouble(u"view_roads_scales", key, byDefault, minimum, maximum);
  };
  roadScales_ = {.startReduce = road(u"ScaleStartReduce", 300000, 50000, 1000000),
                 .stopReduce = road(u"ScaleStopReduce", 500000, 300000, 10000000),
                 .reduce = road(u"CoeffReduce", 0.5, 0.1, 1),
                 .startBroaden = road(u"ScaleStartBroaden", 30000, 10000, 100000),
                 .stopBroaden = road(u"ScaleStopBroaden", 3000, 1000, 10000),
                 .broaden = road(u"CoeffBroaden", 1.5, 1, 3)};
}

void TrMapRenderer::SuppressNames(std::u16string_view first, std::u16string_view second) {
  suppressed_[0] = first;
  suppressed_[1] = second;
}

double TrMapRenderer::RoadFactor(double scale) const {
  const auto& [startReduce, stopReduce, reduce, startBroaden, stopBroaden, broaden] = roadScales_;
  if (scale > stopReduce) return reduce;
  if (scale > startReduce) return 1 - (scale - startReduce) * (1 - reduce) / (stopReduce - startReduce);
  if (scale < stopBroaden) return broaden;
  if (scale < startBroaden) return 1 + (startBroaden - scale) * (broaden - 1) / (startBroaden - stopBroaden);
  return 1;
}

WalkFilter TrMapRenderer::ChooseFilter(const TrDrawParams& params) const {
  const bool isStrong = params.scale <= softAbove_;
  const bool wantsDetails = params.textSizeMode == SizeMode::kLarge || params.textSizeMode == SizeMode::kLargest;
  WalkFilter filter;  // everything
  if (!params.IsFull()) {
    filter = isStrong ? rough_.strong : rough_.soft;
  } else if (!wantsDetails) {
    filter = isStrong ? detailed_.strong : detailed_.soft;
  } else if (!isStrong) {
    filter = detailed_.strong;
  }
  filter.growth = params.scale > growthAbove_ ? growth_ : 0;
  return filter;
}

// While the view follows the car its scale changes all the time, and buildings must not come and go with it.
bool TrMapRenderer::ShouldRaiseBuildings(const TrDrawParams& params) {
  if (!scene_.IsOpen() || !params.objects3D) return false;
  areBuildingsRaised_ = !params.followCar || params.styleScale <= params.minScaleDraw3dBuildings ||
                        (areBuildingsRaised_ && params.styleScale <= params.maxScaleDraw3dBuildings);
  return areBuildingsRaised_;
}

void TrMapRenderer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                         TrDeclutterGrid& grid) {
  if (!maps_) return;
  const uint32_t charts = SignatureOfUsableCharts(*maps_);
  if (std::exchange(namedCharts_, charts) != charts) names_.Clear();
  const bool raisesBuildings = ShouldRaiseBuildings(params);
  const bool hasCharts =
      walk_.BeginWalk(*maps_, camera, params, ChooseFilter(params), scene_.IsOpen() && params.junctions3D);
  const TrDeclutterGrid* const placeRoom = params.IsFull() && hasCharts ? host_.FindPlaceRoom() : nullptr;
  if (params.IsFull()) {
    names_.BeginFrame(params, camera, grid, placeRoom);
  } else {
    names_.Clear();
  }
  if (!hasCharts) return;

  DrawPass pass = {device, params, camera, grid, placeRoom, walk_, nightColors_, scene_, raisesBuildings};
  labels_.suppressed = {suppressed_[0], suppressed_[1]};
  DrawSheets(pass);
  host_.DrawScene();
  if (params.IsFull()) names_.DrawAll(device);
  host_.DrawRouteManager();
  SuppressNames({}, {});
}

void TrMapRenderer::DrawSheets(DrawPass& pass) {
  while (walk_.NextSheet()) {
    if (walk_.Sheet().drawOrder > kHighestRoadOrder) roads_.Flush(pass.device.Graphics());
    constexpr uint32_t kClassified = ChartRecord::kRoadsClassified | ChartRecord::kBinary;
    const ChartRecord* const chart = maps_->GetChart(walk_.Sheet().chart);
    const bool areRoadsClassified = chart && (chart->flags & kClassified) == kClassified;
    while (walk_.NextObject()) DrawObject(pass, areRoadsClassified);
  }
  walk_.EndWalk();
  roads_.Flush(pass.device.Graphics());
}

void TrMapRenderer::DrawObject(DrawPass& pass, bool areRoadsClassified) {
  const uint16_t objectClass = walk_.Object().Class();
  const bool isFull = pass.params.IsFull();
  switch (walk_.Object()->kind) {
    case SheetObjectKind::kPoint:
      if (isFull && objectClass == kSymbolClass) labels_.DrawSymbol(pass);
      if (isFull && objectClass == kLabelClass) labels_.AddPointName(pass, names_);
      break;
    case SheetObjectKind::kLine:
      // The lines of a sheet of buildings are their outlines on the ground.
      if (objectClass == kLineClass && !(pass.raisesBuildings && walk_.IsBuildingSheet())) {
        lines_.Draw(pass, areRoadsClassified);
      }
      if (isFull && objectClass == kLabelClass) labels_.AddLineName(pass, names_);
      break;
    case SheetObjectKind::kArea:
      if (objectClass == kAreaClass) areas_.Draw(pass);
      break;
    case SheetObjectKind::kNone:
      break;
  }
}
