#include "navi/NaviWarnings.h"

#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "guidance/voice/VoicePrompts.h"
#include "skin/cells/MapIndicators.h"

namespace {

constexpr std::u16string_view kPanelCell = u"Warnings";
constexpr ScreenPoint kPanelOrigin = {50, 150};
constexpr int kLanesFromSigns = 1;

}  // namespace

NaviWarnings::NaviWarnings(WorkSpace& workSpace, const TrDinPoiLayer& reports)
    : workSpace_(workSpace), reports_(reports), warner_(workSpace.GetVoicePrompts()) {
  workSpace_.warnings = &warner_;
  lanes_.AddSource(routeLanes_);
}

NaviWarnings::~NaviWarnings() { workSpace_.warnings = nullptr; }

void NaviWarnings::SetObjects(ObjectLayers& objects) {
  TrResCatalog* catalog = workSpace_.GetResCatalog();
  if (!catalog || store_) return;
  warner_.Init(objects, *catalog, &reports_);
  lanes_.AddSource(store_.emplace(*catalog, objects));
  panel_.emplace(*store_, *catalog);
}

void NaviWarnings::Check(GeoPoint position, double courseDeg, double speedKmh, jRouteManager* routes) {
  if (store_) wantsRedraw_ |= warner_.CheckWarnings(position, courseDeg, speedKmh, routes, &*store_);
}

bool NaviWarnings::Forget() {
  const bool wasWarning = warner_.GetWarnedObject().has_value();
  warner_.ResetDangerList();
  if (store_) store_->Clear();
  return wasWarning;
}

void NaviWarnings::Publish() {
  if (store_) pictures_.Publish(store_->GetActiveWarnings());
}

std::optional<LaneRecord> NaviWarnings::FindLanes(const jRouteResult* route) {
  const int mode = GetApp().GetTrLane();
  if (mode == 0) return {};
  routeLanes_.Build(route);
  using enum LaneAggregator::Accept;
  return lanes_.Analyse(route, mode == kLanesFromSigns ? kSignsOnly : kEverything);
}

void NaviWarnings::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                        TrDeclutterGrid& grid) {
  wantsRedraw_ = false;
  if (!panel_ || GetApp().GetViewWarnPanel() == 0) return;
  const MapRect& room = MapIndicators::StateAt(kPanelCell);
  panel_->SetOrigin(room.IsEmpty() ? kPanelOrigin : ScreenPoint{room.left, room.top});
  panel_->Draw(device, params, camera, grid);
}

MapRect NaviWarnings::Covered() const {
  return panel_ && GetApp().GetViewWarnPanel() != 0 ? panel_->Covered() : MapRect();
}
