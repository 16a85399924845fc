#include "VmJCore/Route/manager/RouteKeeper.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "mapdata/MapsDocument.h"
#include "platform/Files.h"

namespace {

// So many of the route's charts get traffic, and have their routers made on demand.
constexpr size_t kTrafficCharts = 2;

RouteOptions ReadOptions() {
  static const SettingField<RouteOptions> kFields[] = {
      {u"jams", &RouteOptions::traceJams},
      {u"brta", &RouteOptions::journal},
      {u"brta_folder", &RouteOptions::journalFolder},
      {u"tari", &RouteOptions::recordPassages},
      {u"make_route_timing_ticks", &RouteOptions::slowMakeMs},
      {u"draw_exception", &RouteOptions::drawException},
  };
  RouteOptions options;
  LoadSettings<RouteOptions>(ProgramPath(u"rtlog.ini"), kFields, options);
  return options;
}

std::u16string StatePath() { return ProgramPath(u"rmstate.bin"); }

// The settings that routers work into their roads when they read them.
auto RoadsOf(const RouteSettingsRecord& s) {
  return std::tie(s.routeType, s.useLimits, s.usePaidRoads, s.useGroundRoads, s.useSideWays);
}

// Sets a flag for as long as it lives, also when an exception ends that.
class Raised {
public:
  explicit Raised(bool& flag) : flag_(flag), before_(std::exchange(flag, true)) {}
  ~Raised() { flag_ = before_; }
  Raised(const Raised&) = delete;
  Raised& operator=(const Raised&) = delete;

private:
  bool& flag_;
  const bool before_;
};

}  // namespace

RouteKeeper::RouteKeeper(MapsDocument& maps, JamStore* jams)
    : maps_(maps), jams_(jams), options_(ReadOptions()), journal_(fixTick_) {
  maps.AddListener(this);
  maps.SetRouterFactory(this);
  NewMaker(StatePath());
  platform::DeleteFile(ProgramPath(u"route.ini"));  // older versions kept the settings there
  if (jams_) jams_->SetTraceFlag(options_.traceJams);
  if (options_.journal) journal_.Open(options_.journalFolder.empty() ? ProgramPath(u"RtaLog") : options_.journalFolder);
}

RouteKeeper::~RouteKeeper() {
  if (jams_) jams_->SetErrorSink({});
  maps_.Document().SetRouterFactory(nullptr);
  maps_.Document().RemoveListener(this);
}

void RouteKeeper::SetGuidanceHooks(GuidanceHooks* guidance) {
  guidanceHooks_ = guidance;
  if (!guidance) return;
  guidance->SetPlayer(voice_ ? &voice_->ForTurns() : nullptr);
  guidance->SetWarnings(settings_);
}

void RouteKeeper::SetVoice(VoicePlayer* voice) {
  voice_ = voice;
  if (guidanceHooks_) guidanceHooks_->SetPlayer(voice ? &voice->ForTurns() : nullptr);
  SetJamErrorVoice();
}

void RouteKeeper::SetJamErrorVoice() {
  if (!jams_) return;
  if (!voice_ || !settings_.sayJamUpdateError) return jams_->SetErrorSink({});
  jams_->SetErrorSink([voice = voice_](std::string_view word) { voice->Say(MbToWcs(word), false); });
}

const RouteLegendData& RouteKeeper::Legend() {
  if (!legend_) legend_ = BuildRouteLegend(maps_, maker_->Records());
  return *legend_;
}

void RouteKeeper::SetFixTick(uint32_t tick) {
  constexpr uint32_t kLateFixMs = 1000;
  if (fixTick_ == 0 || fixTick_ - tick > kLateFixMs) fixTick_ = tick;
}

// ---- Routers

std::shared_ptr<MapRouterBase> RouteKeeper::CreateMapRouter(SizeBudget& budget, int chart, RouterKind kind) {
  return MapRouter::Create(maps_.Document(), budget, chart, settings_, kind);
}

// The new router gets the traffic that is known already. That is no reason for another route, and whoever asked for the
// router may be reading the present one.
void RouteKeeper::OnRouterMade(int chart) {
  const Raised busy(isMaking_);
  if (jams_) jams_->NotifyListeners(chart);
}

std::shared_ptr<MapRouter> RouteKeeper::GetMapRouter(int chart, RouterKind layer) const {
  const bool isOfRoute = std::ranges::count(maker_->GetMapIndexArray(kTrafficCharts), chart) != 0;
  return isOfRoute ? maps_.GetRouter(chart, layer) : maps_.FindRouter(chart, layer);
}

bool RouteKeeper::GetElementInfo(int chart, RouterKind layer, uint32_t element, RoadElementInfo& info) const {
  info = {};
  const std::shared_ptr<MapRouter> router = maps_.FindRouter(chart, layer);
  if (!router || !router->Cache() || !router->Cache()->GetInfo(static_cast<int32_t>(element), info)) return false;
  if (layer == RouterKind::kYards) {
    constexpr double kYardSpeedKmh = 5;
    info = {.meanSpeed = kYardSpeedKmh, .meanSpeedBack = kYardSpeedKmh};  // nothing else is known of a yard
  } else {
    const uint32_t along = jNdxGraph::StateOf(static_cast<int32_t>(element));
    info.meanSpeed = router->Jams().MeanSpeedKmh(along);
    info.meanSpeedBack = router->Jams().MeanSpeedKmh(jNdxGraph::ReverseOf(along));
  }
  const std::vector<bool>& flags = maker_->GetElementFlags(chart, layer);
  info.isOnRoute = element < flags.size() && flags[element];
  return true;
}

void RouteKeeper::ReloadRouters() {
  for (int chart = 0; chart < maps_.GetMapCount(); ++chart) {
    // Also those of charts that are switched off: they may be switched on again.
    const auto router =
        std::static_pointer_cast<MapRouter>(maps_.Document().GetMapRouter(chart, RouterKind::kRoads, false));
    if (!router) continue;
    router->Reload();
    OnRouterMade(chart);
  }
}

// ---- Making the route

void RouteKeeper::NewMaker(std::u16string statePath) {
  SavedRoutes* const points = maker_ ? maker_->GetRouteSet() : nullptr;
  const uint32_t makeCounter = maker_ ? maker_->GetMakeCounter() + 1 : 0;
  const auto sayNewRoute = [this] {
    if (voice_) voice_->Say(u"newroute", false);
  };
  maker_ = std::make_unique<jRouteMaker>(maps_, settings_, RouteMakerSetup{jams_, sayNewRoute, std::move(statePath)});
  maker_->SetRouteSet(points);
  maker_->ContinueCounting(makeCounter);
}

void RouteKeeper::StartRouting() {
  if (std::exchange(routingStarted_, true)) return;
  // With a destination, the routers that the route needs ask for their traffic themselves.
  if (jams_ && maker_->HasNoDestination()) jams_->NotifyListeners();
}

bool RouteKeeper::MakeRouteCore(MakeReason reason, const RouteEndpoint* position) {
  if (isMaking_) return true;
  if (routingStarted_) {
    const std::string name = "make route: " + std::to_string(static_cast<uint32_t>(reason));
    const ProfileScope timing(name.c_str(), options_.slowMakeMs);
    {
      const Raised busy(isMaking_);
      maker_->Make(reason, position || !follower_ ? position : follower_->GetOnRouteFix());
    }
    if (follower_) follower_->OnRouteMade(reason);
    ApplyRoute(false);
    TellJamsOfRoute();
  }
  if (hooks_) hooks_->OnRouteChanged();
  return !routingStarted_ || maker_->Current();
}

void RouteKeeper::TellJamsOfRoute() {
  if (!jams_) return;
  const std::vector<int> charts = maker_->GetMapIndexArray(kTrafficCharts);
  jams_->SetListenerCharts(kRouteChartsKey, charts);
  if (!charts.empty()) jams_->SelectForward(charts.front());
}

std::shared_ptr<const ManeuverList> RouteKeeper::BuildManeuvers() {
  const std::span<const jRouteRecord> ahead = maker_->Ahead();
  if (ahead.empty()) return nullptr;
  const std::shared_ptr<MapRouter> router = maps_.GetRouter(ahead[0].chart, ahead[0].layer);
  if (guidanceHooks_ && router) {
    const jRouteRecord* next = ahead.size() > 1 && ahead[0].leg == ahead[1].leg ? &ahead[1] : nullptr;
    const std::shared_ptr<MapRouter> nextRouter = next ? maps_.GetRouter(next->chart, next->layer) : nullptr;
    auto built = guidanceHooks_->BuildManeuvers(*router, ahead[0], next, nextRouter.get());
    if (built) return built;
  }
  auto bare = std::make_shared<ManeuverList>();
  bare->route = ahead[0];
  return bare;
}

void RouteKeeper::ApplyRoute(bool fromRouteStart) {
  legend_.reset();
  RouteGuidance fresh;
  fresh.maneuvers = BuildManeuvers();
  if (fresh.maneuvers) {
    if (guidanceHooks_) fresh.items = guidanceHooks_->BuildRouteItems(*fresh.maneuvers);
    fresh.recordIndex = static_cast<uint32_t>(maker_->Records().size() - maker_->Ahead().size());
  }
  fresh.totals = fresh.state.totals = maker_->ComputeRouteTotals();
  fresh.matchDetail = guidance_.matchDetail;
  fresh.moving = guidance_.moving;
  fresh.lastTick = guidance_.lastTick;
  guidance_ = std::move(fresh);
  if (guidanceHooks_) guidanceHooks_->OnRouteSet(guidance_);
  if (follower_) follower_->OnRouteApplied(fromRouteStart);
}

void RouteKeeper::StopoverReached(const RouteEndpoint* position) {
  {
    const Raised busy(isMaking_);
    maker_->StopoverReached(position);
  }
  ApplyRoute(true);
}

void RouteKeeper::ApplySettings(const RouteSettingsRecord& record) {
  constexpr uint32_t kWalkersOffRouteM = 5;
  RouteSettingsRecord old;
  settings_.Fill(old);
  if (!record.IsValid() || record == old) return;
  settings_.Apply(record);
  if (settings_.routeType == kWalkingRoute) settings_.offRouteM = kWalkersOffRouteM;
  SetJamErrorVoice();
  if (follower_) follower_->OnSettingsChanged(old);
  if (guidanceHooks_) guidanceHooks_->SetWarnings(settings_);
  if (RoadsOf(record) != RoadsOf(old)) ReloadRouters();
  MakeRouteCore(MakeReason::kNewSettings);
}

// ---- The atlas

// Nothing may keep the old places of the charts. The old maker leaves its route in the state file, and until the new
// table is there an empty one stands in for it.
void RouteKeeper::OnAtlasCleared() {
  if (follower_) follower_->OnAtlasCleared();
  NewMaker({});
  ApplyRoute(false);
}

void RouteKeeper::OnAtlasRebuilt() {
  guard_.Run("OnAtlasChanged", [this] {
    NewMaker(StatePath());
    MakeRouteCore(MakeReason::kNewAtlas);
  });
}
