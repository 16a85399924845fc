#include "navi/NaviRoute.h"

#include <algorithm>

#include "TrUtils/files/Paths.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/manager/RouteKeeper.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "guidance/voice/VoicePrompts.h"
#include "mapdata/MapsDocument.h"
#include "netsvc/traffic/JamManager.h"
#include "netsvc/traffic/TariRecordList.h"
#include "skin/TrResources.h"

NaviRoute::NaviRoute(WorkSpace& workSpace, const TrCamera& camera, TrScene3D* scene)
    : workSpace_(workSpace), points_(&camera), line_(scene) {}

NaviRoute::~NaviRoute() = default;

void NaviRoute::InitRouting(MapsDocument& maps) {
  upload_.reset();
  manager_.reset();
  jams_.reset();
  SrvProtProcessManager* const processes = workSpace_.GetProcessManager();
  if (processes) {
    jams_ = std::make_unique<JamManager>(maps, *processes);
    jams_->SetJamsFolder(JamsPath());
    jams_->SetJamsShown(GetApp().IsJamsShown() && GetApp().IsReceiveUpdates());
  }
  manager_ = std::make_unique<jRouteManager>(maps, jams_.get());
  manager_->SetRouteHooks(this);
  manager_->SetGuidance(&guidance_);
  manager_->SetWavePlayer(workSpace_.GetVoicePrompts());
  manager_->SetRouteSet(&points_);
  line_.SetRouteManager(manager_.get());
  if (processes) upload_ = std::make_unique<TariRecordList>(manager_->Passages(), *processes);
}

void NaviRoute::ShowJamsAt(GeoPoint place) {
  if (!jams_) return;
  const std::vector<int> charts = jams_->GetMapsDocument().FindNeighbours(place, RouteKeeper::kTrafficReachM);
  if (charts.empty()) return;
  jams_->SetListenerCharts(RouteKeeper::kCarChartKey, charts);
  jams_->SelectForward(charts.front());
}

void NaviRoute::OnRouteChanged() {
  if (!GetApp().IsMapCovered()) wantsRedraw_ = true;
}

void NaviRoute::OnRoutePointReached(GeoPoint point, std::u16string_view text) {
  if (GetApp().GetReplayState()) return plan_.PassPoint();
  markers_.Add({point, std::u16string(text)});
}

void NaviRoute::DrawRoute(const Frame& frame, bool isUserMove) {
  wantsRedraw_ = false;
  frame.Draw(line_);
  if (isUserMove) return DrawPoints(frame);
  if (jams_ && frame.params.IsFull()) frame.Draw(jams_->GetRenderer());
}

void NaviRoute::DrawPoints(const Frame& frame) {
  points_.SetMarks(Localize(u"@start_mark", u"S"), Localize(u"@finish_mark", u"F"));
  frame.Draw(points_);
}

void NaviRoute::DrawRouteManager(const Frame& frame) {
  if (manager_) manager_->Draw(frame.device.Graphics());
}

void NaviRoute::DrawOverlays(const Frame& frame) {
  if (manager_) arrows_.DrawManeuverArrows(frame.device, frame.params, frame.camera, manager_->GetRouteView());
  frame.Draw(markers_);
  DrawPoints(frame);
  car_.SetApproachDistance(GetApp().IsViewCarZone() ? static_cast<uint32_t>(std::max(GetApp().GetWarnApproach(), 0))
                                                    : 0);
  frame.Draw(car_);
  frame.Draw(track_);
}
