#include "guidance/warnings/TrWarnings.h"

#include <algorithm>
#include <cmath>

#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "style/TrResCatalog.h"

namespace {

constexpr double kNoCourse = -7200;
constexpr uint32_t kObjectRestMs = 60000, kWordRestMs = 15000, kUrgentWordRestMs = 5000;
constexpr std::u16string_view kSpeedWord = u"warnhighspeed";

// The index is the kind of a report. The first word is for the kinds that have none of their own.
constexpr std::u16string_view kReportWords[] = {u"approach",      u"radars",          u"appr2patrol", u"appr2badroad",
                                                u"appr2accident", u"appr2closedroad", u"appr2tug",    u"appr2danger"};
constexpr uint16_t kPatrol = 2;

// These signs mark a spot on the road, so one beside the route belongs to another road.
constexpr std::u16string_view kSignsOnTheRoad[] = {u"BUMPSP", u"DNGMHV"};

constexpr struct {
  double beyondM;
  std::u16string_view word;
} kDistanceWords[] = {{1200, u"in1500"}, {950, u"in1000"}, {850, u"in0900"}, {750, u"in0800"}, {650, u"in0700"},
                      {550, u"in0600"},  {450, u"in0500"}, {350, u"in0400"}, {250, u"in0300"}, {150, u"in0200"}};

std::vector<uint16_t> SignCodes(TrResCatalog& catalog, std::span<const std::u16string_view> acronyms) {
  std::vector<uint16_t> codes;
  if (const TrDictionary* signs = catalog.GetDictionary(GetLayerName(ObjectLayer::kSigns))) {
    for (const std::u16string_view acronym : acronyms) codes.push_back(signs->GetCode(signs->FindObjByAcron(acronym)));
  }
  std::erase(codes, TrDictionary::kNoCode);
  return codes;
}

}  // namespace

bool WarningRepeatGuard::Allow(std::u16string_view word, DangerId object, uint32_t intervalMs) {
  const uint32_t now = platform::TickCount();
  const auto said = words_.find(word);
  if (said != words_.end() && now - said->second < intervalMs) return false;
  std::erase_if(objects_, [now](const auto& entry) { return now - entry.second > kObjectRestMs; });
  if (!objects_.try_emplace(object, now).second) return false;
  words_[std::u16string(word)] = now;
  return true;
}

bool WarningRepeatGuard::Remembers(DangerId object) const {
  const auto told = objects_.find(object);
  return told != objects_.end() && platform::TickCount() - told->second <= kObjectRestMs;
}

std::u16string_view WarningDistanceWord(double distanceM) {
  for (const auto& [beyondM, word] : kDistanceWords) {
    if (distanceM > beyondM) return word;
  }
  return {};
}

void TrWarnings::Init(ObjectLayers& objects, TrResCatalog& catalog, jDangerSource* reports) {
  dangers_.ClearSources();
  dangers_.AddSource(mapObjects_.emplace(objects, catalog));
  if (reports) dangers_.AddSource(*reports);
  dangers_.SetCorridorCodes(SignCodes(catalog, kSignsOnTheRoad));
  dangers_.SetWideCodes({kPatrol});
}

void TrWarnings::ResetDangerList() {
  dangers_.Reset();
  warned_.reset();
}

// Without a search nothing would ever end the zones that the car is in.
void TrWarnings::SetApproachDistance(uint32_t metres) {
  dangers_.SetRange(0, metres == 0 ? 0 : std::max(metres, 50u));
  if (metres == 0) ResetDangerList();
}

void TrWarnings::SetRouteDetectionDist(uint32_t metres) {
  if (metres != 0) corridorWidthM_ = metres;
}

bool TrWarnings::CheckWarnings(GeoPoint position, double courseDeg, double speedKmh, jRouteManager* routes,
                               WarnStore* store) {
  if (!mapObjects_) return false;
  RoadElementInfo road;
  const bool isOnRoad = routes && routes->GetCurEdgeInfo(road);
  const std::span<const DangerHit> hits =
      Search(GeoToMap(position), courseDeg, speedKmh, routes, isOnRoad ? road.street : 0);
  if (store) Feed(*store, speedKmh, isOnRoad ? road.usualSpeed : -1);

  const std::optional<DangerId> before = warned_;
  ChooseWarnedObject(hits);
  NameCameras();
  for (const DangerHit& hit : hits) {
    if (hit.id.IsCamera()) continue;
    if (!hit.id.IsReport()) {
      AnnounceMapObject(hit);
    } else if (&hit == hits.data()) {
      const uint32_t kind = hit.id.ReportKind();
      Say(kReportWords[kind < std::size(kReportWords) ? kind : 0], hit.id, hit.distanceM);
    }
  }
  return warned_ != before || (store && store->IsChanged());
}

std::span<const DangerHit> TrWarnings::Search(MapPoint position, double courseDeg, double speedKmh,
                                              jRouteManager* routes, uint32_t roadId) {
  if (dangers_.GetRadius() < 1 || courseDeg == kNoCourse || !dangers_.NeedsUpdate(position, courseDeg)) return {};
  const bool hasRoute = routes && routes->IsRoute();
  routeAhead_.SetWidth(corridorWidthM_);
  if (hasRoute) routeAhead_.Update(*routes, LookAheadDistance(speedKmh));
  dangers_.SetRoad(roadId);
  const bool isOnRoute = hasRoute && routeAhead_.IsReady();
  return dangers_.Evaluate(position, courseDeg, speedKmh, isOnRoute ? &routeAhead_ : nullptr);
}

void TrWarnings::Feed(WarnStore& store, double speedKmh, double limitKmh) {
  store.BeginCycle();
  store.SetSpeed(speedKmh);
  store.AddRoadSpeedLimit(limitKmh);
  for (const DangerZone& zone : dangers_.GetZones()) store.AddAheadObject(zone);
  store.EndCycle();
  if (store.IsSpeedPromptDue() && guard_.Allow(kSpeedWord, {}, kUrgentWordRestMs) && voice_)
    voice_->Say(kSpeedWord, false);
}

// Signs and cameras go before places. One that isn't announced, such as a lane sign, takes the frame from no other.
void TrWarnings::ChooseWarnedObject(std::span<const DangerHit> hits) {
  const auto liesAhead = [this](DangerId id) {
    return std::ranges::any_of(dangers_.GetZones(), [id](const DangerZone& z) { return z.id == id && !z.isPassed; });
  };
  if (warned_ && !liesAhead(*warned_)) warned_.reset();
  for (const DangerHit& hit : hits) {
    const bool counts = hit.id.IsSign() || hit.id.IsCamera() || (&hit == hits.data() && !hit.id.IsReport());
    if (!counts || !liesAhead(hit.id)) continue;
    if (!warned_ || (mapObjects_->ClassOf(hit.id.Layer(), hit.code).flags & TrDictionary::kWarned.on)) warned_ = hit.id;
  }
}

// Several may come into reach together. The voice names them one after the other, the nearest first.
void TrWarnings::NameCameras() {
  const std::span<const DangerZone> zones = dangers_.GetZones();
  std::erase_if(namedCameras_, [&](DangerId id) { return std::ranges::count(zones, id, &DangerZone::id) == 0; });
  std::vector<DangerHit> unnamed;
  for (const DangerZone& zone : zones) {
    const bool isNamed = std::ranges::count(namedCameras_, zone.id) != 0;
    if (zone.id.IsCamera() && !isNamed) unnamed.push_back({zone.id, zone.distanceM, zone.code});
  }
  std::ranges::sort(unnamed, {}, &DangerHit::distanceM);
  for (const DangerHit& camera : unnamed) {
    // Each lane may have a camera of its own, and to the driver they are one.
    constexpr double kOnePlaceM = 20;
    const bool isNamed = std::ranges::any_of(zones, [&](const DangerZone& zone) {
      return zone.code == camera.code && std::fabs(zone.distanceM - camera.distanceM) < kOnePlaceM &&
             std::ranges::count(namedCameras_, zone.id) != 0;
    });
    if (!isNamed) AnnounceMapObject(camera);
    if (isNamed || guard_.Remembers(camera.id)) namedCameras_.push_back(camera.id);
  }
}

void TrWarnings::AnnounceMapObject(const DangerHit& hit) {
  if (hit.distanceM < 0) return;
  if (hit.id.IsSign() && !GetApp().IsTrafficSignWarned(WarnBy::kVoice)) return;
  if (hit.id.IsCamera() && !GetApp().IsRadarWarned(WarnBy::kVoice)) return;
  const DangerTraits kind = mapObjects_->ClassOf(hit.id.Layer(), hit.code);
  if (!(kind.flags & TrDictionary::kWarned.on)) return;
  Say(kind.acronym, hit.id, hit.id.IsSign() && !(kind.flags & kFlagWithDistance) ? 0 : hit.distanceM);
}

void TrWarnings::Say(std::u16string_view word, DangerId object, double distanceM) {
  if (word.empty() || !guard_.Allow(word, object, object.IsCamera() ? kUrgentWordRestMs : kWordRestMs) || !voice_)
    return;
  const std::u16string_view distance = WarningDistanceWord(distanceM);
  if (!distance.empty()) voice_->Say(distance, true);
  voice_->Say(word, false);
}
