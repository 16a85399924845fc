// What each picture of a map view begins with: the parameters that follow from its camera, its device and its settings.
#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "View/MapRenderer.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapdata/ViewBoxes.h"
#include "mapview/TrView.h"
#include "style/TrResCatalog.h"

namespace {

constexpr int kBeyondEdge = 30;            // pixels
constexpr uint32_t kLargeScale = 150'000;  // things are drawn smaller from here on

// By size mode, and for large scales.
constexpr double kSizes[][2] = {{1, 0.7}, {0.8, 0.6}, {1.6, 1.3}, {0.6, 0.4}, {2, 1.5}};
// By how much the styles' scale differs from the map's.
constexpr double kTextSizes[] = {1, 2, 0.6, 3, 0.3};

}  // namespace

// False when so little ground is in sight that there is nothing to draw.
bool TrView::SetUpFrame(uint32_t styleScale) {
  params_.viewRect = viewRect_;
  params_.drawRect = {viewRect_.left - kBeyondEdge, viewRect_.top - kBeyondEdge, viewRect_.right + kBeyondEdge,
                      viewRect_.bottom + kBeyondEdge};
  params_.flatRect = params_.drawRect;
  TrPerspective& perspective = camera_.Perspective();
  params_.tilted = perspective.IsOn();
  if (params_.tilted && !perspective.SetupForView(viewRect_, params_.drawRect, params_.flatRect)) return false;

  const double textFactor = kTextSizes[static_cast<int>(params_.textSizeMode)];
  params_.scale = camera_.GetState().scale;
  params_.roadFactor = renderer_->RoadFactor(params_.scale);
  params_.visibleMap = *ViewBoxes(camera_.ScreenRectToMapRect(params_.flatRect)).begin();
  params_.styleScale = SaturateCast<uint32_t>((styleScale ? styleScale : params_.scale) * textFactor);
  params_.background = params_.night ? tuning_.nightBackground : tuning_.dayBackground;
  params_.textBackground = params_.night ? tuning_.nightTextBackground : tuning_.dayTextBackground;
  SetUpSizes();
  SetUpReach(textFactor);
  grid_.SetRect(viewRect_);
  ChooseImages();
  return true;
}

void TrView::SetUpSizes() {
  constexpr double kSizeUnitMm = 0.15, kRoadUnitMm = 0.003;
  const double size = kSizes[static_cast<int>(params_.sizeMode)][params_.scale > kLargeScale];
  params_.sizes.texts = size * tuning_.textSize;
  params_.sizes.poi = size * tuning_.poiSize;
  params_.unitMm = params_.sizes.texts * params_.resolutionFactor * kSizeUnitMm;
  params_.roadUnit = device_->MmToPixels(kRoadUnitMm) * params_.sizes.roads * params_.resolutionFactor;
  device_->SetUnitScale(params_.unitMm);
}

// How far a tilted view reaches.
void TrView::SetUpReach(double textFactor) {
  constexpr double kSteepDeg = 45;  // up to here everything is drawn to the far line
  const TrPerspective& perspective = camera_.Perspective();
  const int middle = viewRect_.left + (viewRect_.right - viewRect_.left) / 2;
  const int all = params_.flatRect.bottom - params_.flatRect.top;
  params_.depths = {.lines = all, .route = all, .texts = all, .pois = all, .jams = all};
  params_.textHorizon = INT32_MIN;
  if (!params_.tilted) return;

  const auto buildings = [&](double metres) { return SaturateCast<int32_t>(camera_.ScaleLength(metres) / textFactor); };
  params_.depths.buildings = buildings(tuning_.buildingMetres);
  params_.depths.buildings3D = buildings(tuning_.raisedBuildingMetres);
  ScreenPoint farthest;
  if (perspective.ProjectPointInt(ScreenPoint{middle, INT32_MIN}, farthest)) params_.textHorizon = farthest.y;
  if (camera_.GetState().pitchDeg <= kSteepDeg) return;

  const int horizon = perspective.HorizonY();
  const auto depth = [&](const ViewParams::Reach& reach) {
    const int row = horizon + SaturateCast<int>((1 - reach.screenPart) * (viewRect_.bottom - horizon));
    ScreenPoint flat;
    perspective.UnprojectPoint({middle, row}, flat);
    const int64_t rows = int64_t{perspective.NearBottom()} - flat.y;
    return std::max(SaturateCast<int32_t>(camera_.ScaleLength(reach.metres)), SaturateCast<int32_t>(1.0 * rows));
  };
  params_.depths.lines = depth(tuning_.lines);
  params_.depths.route = depth(tuning_.route);
  params_.depths.texts = depth(tuning_.texts);
  params_.depths.pois = depth(tuning_.pois);
  params_.depths.jams = depth(tuning_.jams);
}

// The images suit the screen and the time of day.
void TrView::ChooseImages() {
  const int palette = params_.night ? kNightPalette : kDayPalette;
  const double density = device_->GetPixelsPerMm() * params_.resolutionFactor;
  const bool small = density < tuning_.coarseScreen && device_->GetScreenDiagonal() < tuning_.smallScreen;
  ZipArchive* archive = workSpace_.GetLangPackArchive();
  ImageSet *icons = workSpace_.GetIcons(), *textures = workSpace_.GetTextures();
  if (icons && icons->ChooseIconFolder(archive, palette, density * params_.sizes.poi, small ? -1 : 0)) {
    if (workSpace_.GetResCatalog()) workSpace_.GetResCatalog()->ResetStyles();
  }
  if (textures && textures->ChooseTextureFolder(archive, palette, device_->GetWidth(), device_->GetHeight())) {
    sky_.ResetImage();
    scene_->InvalidateTextures();
  }
}
