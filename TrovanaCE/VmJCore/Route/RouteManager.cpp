#include "VmJCore/Route/RouteManager.h"

#include "VmJCore/Graphics/text/drawText.h"
#include "VmJCore/Route/follow/RouteTracking.h"
#include "VmJCore/Route/manager/RouteKeeper.h"
#include "VmJCore/Route/traffic/RouteTraffic.h"

jRouteManager::jRouteManager(MapsDocument& maps, JamStore* jams)
    : keeper_(std::make_unique<RouteKeeper>(maps, jams)),
      tracking_(std::make_unique<RouteTracking>(*keeper_)),
      traffic_(std::make_unique<RouteTraffic>(*keeper_, *tracking_)),
      view_(keeper_->Guidance()),
      access_(*keeper_) {}

jRouteManager::~jRouteManager() = default;

void jRouteManager::SetGuidance(GuidanceHooks* guidance) { keeper_->SetGuidanceHooks(guidance); }

void jRouteManager::SetWavePlayer(VoicePlayer* player) { keeper_->SetVoice(player); }

void jRouteManager::SetRouteHooks(RouteHooks* hooks) { keeper_->SetHooks(hooks); }

void jRouteManager::SetRouteSet(SavedRoutes* points) {
  keeper_->Guard().Run("SetRouteSet", [&] {
    keeper_->Journal().WriteSetRouteSet(points);
    keeper_->Maker().SetRouteSet(points);
    keeper_->MakeRouteCore(MakeReason::kNewPoints);
  });
}

bool jRouteManager::MakeRoute() {
  return keeper_->Guard().Run("MakeRoute", [&] {
    keeper_->Journal().WriteMakeRoute(keeper_->Maker().GetRouteSet());
    keeper_->StartRouting();
    return keeper_->MakeRouteCore(MakeReason::kNewPoints);
  });
}

RouteSettingsRecord jRouteManager::GetRouteSettings() const {
  RouteSettingsRecord record;
  keeper_->Settings().Fill(record);
  return record;
}

void jRouteManager::SetRouteSettings(const RouteSettingsRecord& record) {
  keeper_->Guard().Run("SetRouteSettings", [&] {
    keeper_->Journal().WriteSettings(record);
    keeper_->ApplySettings(record);
  });
}

bool jRouteManager::CalcStateOnRoute(const RouteEndpoint& fix, uint32_t tick) {
  return keeper_->Guard().Run("CalcStateOnRoute", [&] { return tracking_->CalcStateOnRoute(fix, tick); });
}

void jRouteManager::SetTick(uint32_t tick) { keeper_->SetFixTick(tick); }

bool jRouteManager::GetCurEdgeInfo(RoadElementInfo& info) {
  return keeper_->Guard().Run("GetCurEdgeInfo", [&] { return tracking_->GetCurEdgeInfo(info); });
}

void jRouteManager::AnswerJamSuspicion(bool isJam) {
  keeper_->Guard().Run("AnswerJamSuspicion", [&] {
    if (PassageLog* passages = tracking_->Passages()) passages->AnswerJamSuspicion(isJam);
  });
}

void jRouteManager::Bypass() {
  keeper_->Guard().Run("Bypass", [&] { traffic_->Bypass(); });
}

TariDataSource& jRouteManager::Passages() { return *traffic_; }

bool jRouteManager::IsRoute() const { return !keeper_->Maker().Records().empty(); }

RouteOutcome jRouteManager::GetOutcome() const { return keeper_->Maker().GetOutcome(); }

const RouteLegendData& jRouteManager::Legend() {
  static const RouteLegendData kNone;
  const RouteLegendData* legend = keeper_->Guard().Run("Legend", [&] { return &keeper_->Legend(); });
  return legend ? *legend : kNone;
}

std::vector<int> jRouteManager::GetMapIndexArray(size_t maximum) const {
  return keeper_->Maker().GetMapIndexArray(maximum);
}

uint32_t jRouteManager::GetMakeCounter() const { return keeper_->Maker().GetMakeCounter(); }

void jRouteManager::Draw(jGraphics& graphics) {
  if (!keeper_->Options().drawException) return;
  const std::u16string banner = keeper_->Guard().GetBanner();
  constexpr double kSize = 18;
  constexpr ScreenPoint kAt = {20, 138};
  constexpr uint32_t kColor = 0xE8E8E8, kHaloColor = 0;
  if (banner.empty() || !SetFont(graphics, {}, {}, kSize)) return;
  SetTextAlign(graphics, kAlignBaseline);
  DrawTextOutlined(graphics, kAt.x, kAt.y, banner, kColor, kHaloColor);
}
