#include "poidata/warnings/DinPoiStore.h"

#include <algorithm>
#include <ranges>
#include <tuple>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "style/TrResCatalog.h"

namespace {

constexpr uint16_t kLimitsKmh[] = {5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 60, 70, 80, 90, 100, 110, 120, 130};
constexpr double kSlowerKmh = 5;

constexpr std::u16string_view kLaneSign = u"TRLMAN";
constexpr uint16_t kLanesAttribute = 102;
constexpr int32_t kLaneSignBesideRouteM = 10;
constexpr std::pair<std::u16string_view, uint32_t> kLaneLetters[] = {
    {u"FF", lane::kStraight},   {u"LL", lane::kLeft},        {u"LB", lane::kSharpLeft},
    {u"LF", lane::kSlightLeft}, {u"LU", lane::kUturnLeft},   {u"RR", lane::kRight},
    {u"RB", lane::kSharpRight}, {u"RF", lane::kSlightRight}, {u"RU", lane::kUturnRight}};

// "LL,FF,FFRR" are three lanes, of which the last leads straight on and to the right.
void ReadLanes(std::u16string_view text, LaneRecord& record) {
  for (const auto part : std::views::split(text, u',')) {
    uint32_t allowed = 0;
    for (std::u16string_view rest(part.begin(), part.end()); rest.size() >= 2; rest.remove_prefix(2)) {
      for (const auto& [letters, direction] : kLaneLetters) allowed |= rest.starts_with(letters) ? direction : 0;
    }
    if (allowed != 0) record.Add({allowed});
  }
}

}  // namespace

DinPoiStore::DinPoiStore(TrResCatalog& catalog, ObjectLayers& objects) : catalog_(catalog), objects_(objects) {
  ListSigns();
  ListCameras();
}

void DinPoiStore::ListSigns() {
  const TrDictionary* signs = catalog_.GetDictionary(GetLayerName(ObjectLayer::kSigns));
  if (!signs) return;
  const auto add = [&](Kind kind, std::u16string_view acronym, uint16_t limitKmh) {
    const int32_t node = signs->FindObjByAcron(acronym);
    kinds_.push_back({kind, signs->GetCode(node), signs->GetAcron(node), limitKmh, signs, node});
  };
  for (const uint16_t limit : kLimitsKmh) add(kSpeedLimit, FormatWide(u"SPD%03d", int{limit}), limit);
  add(kNoOvertaking, u"OBGONZ", 0);
}

void DinPoiStore::ListCameras() {
  const TrDictionary* cameras = catalog_.GetDictionary(GetLayerName(ObjectLayer::kCameras));
  if (!cameras) return;
  for (int32_t node = cameras->FirstObj(cameras->FindCategoryByAcron(u"RADAR_")); node != TrDictionary::kNone;
       node = cameras->NextObj(node)) {
    kinds_.push_back({kCamera, cameras->GetCode(node), cameras->GetAcron(node), 0, cameras, node});
  }
}

const DinPoiStore::KindEntry* DinPoiStore::FindKind(uint16_t code) const {
  const auto found = std::ranges::find(kinds_, code, &KindEntry::code);
  return found == kinds_.end() || code == TrDictionary::kNoCode ? nullptr : &*found;
}

// A cycle

void DinPoiStore::BeginCycle() {
  previousAhead_.swap(ahead_);
  previousActive_ = active_;
  Clear();
}

void DinPoiStore::Clear() {
  ahead_.clear();
  active_ = {};
  isPromptDue_ = false;
}

void DinPoiStore::AddRoadSpeedLimit(double limitKmh) {
  if (limitKmh < 0 || limitKmh == DBL_MAX) return;
  AddLimit({.id = DangerId::Of({ObjectLayer::kSigns}), .isPassed = true}, RoundCast<uint32_t>(limitKmh) / 10 * 10);
}

void DinPoiStore::AddAheadObject(const DangerZone& zone) {
  WarnObject object = {zone.id,
                       zone.code,
                       zone.acronym,
                       SaturateCast<uint32_t>(zone.distanceM),
                       SaturateCast<uint32_t>(zone.lengthM),
                       zone.routeOffsetM,
                       zone.isPassed,
                       zone.speedKmh,
                       zone.turnedDeg,
                       zone.reportMinute};
  const KindEntry* entry = FindKind(object.code);
  const bool isCamera = entry && entry->kind == kCamera;
  if (!isCamera || IsShown(*entry)) {
    ahead_.push_back(object);
    AddWarning(object);
  }
  if (!isCamera || object.speedKmh == 0) return;
  // A camera's limit holds before it, while a sign's holds behind it.
  object.id = DangerId::Of({ObjectLayer::kOwnSigns});
  object.isPassed = !object.isPassed;
  AddLimit(object, object.speedKmh);
}

// The highest sign stands in for a limit that has none of its own.
void DinPoiStore::AddLimit(WarnObject object, uint32_t limitKmh) {
  const KindEntry* sign = nullptr;
  for (const KindEntry& entry : kinds_) {
    if (entry.kind == kSpeedLimit && (!sign || sign->limitKmh != limitKmh)) sign = &entry;
  }
  if (!sign) return;
  object.code = sign->code;
  object.acronym = sign->acronym;
  AddWarning(object);
}

void DinPoiStore::AddWarning(const WarnObject& object) {
  const KindEntry* entry = object.id.IsReport() ? nullptr : FindKind(object.code);
  if (!entry) return;
  std::optional<WarnObject>& active = active_[entry->kind];
  if (entry->kind != kSpeedLimit) {
    if (!active || entry->kind == kNoOvertaking || !object.isPassed) active = object;
    return;
  }
  if (speedKmh_ < entry->limitKmh || !object.isPassed) return;
  isPromptDue_ |= IsTooFast(*entry);
  if (active && active->speedKmh <= entry->limitKmh) return;
  active = object;
  active->speedKmh = entry->limitKmh;
}

bool DinPoiStore::IsTooFast(const KindEntry& sign) const {
  const int toleranceKmh = GetApp().GetWarnSpeed();
  return toleranceKmh != 0 && speedKmh_ >= sign.limitKmh + toleranceKmh && IsShown(sign);
}

// True when the user has switched this kind's warning on the screen on.
bool DinPoiStore::IsShown(const KindEntry& entry) const {
  return entry.dictionary->GetFlags(entry.node) & TrDictionary::kSpeedPrompt.on;
}

void DinPoiStore::EndCycle() {
  const auto looks = [](const WarnObject& object) { return std::tuple(object.id, object.code, object.distanceM); };
  const auto codeOf = [](const std::optional<WarnObject>& object) { return object ? object->code : -1; };
  std::ranges::sort(ahead_, {}, looks);
  UpdateSpeedAlarm();
  KeepLimitWhileSlowing();
  isChanged_ = !std::ranges::equal(ahead_, previousAhead_, {}, looks, looks) ||
               !std::ranges::equal(active_, previousActive_, {}, codeOf, codeOf);
}

void DinPoiStore::UpdateSpeedAlarm() {
  const std::optional<WarnObject>& limit = active_[kSpeedLimit];
  const double alarmKmh = limit ? limit->speedKmh + GetApp().GetWarnSpeed() : 0;
  if (limit && (!alarm_ || alarm_->limitKmh != limit->speedKmh || alarm_->alarmKmh != alarmKmh)) {
    alarm_ = {limit->speedKmh, alarmKmh, !isPromptDue_ && speedKmh_ < alarmKmh};
  } else if (isPromptDue_) {
    isPromptDue_ = std::exchange(alarm_->isArmed, false);
  } else if (alarm_ && speedKmh_ < alarm_->alarmKmh - kSlowerKmh) {
    alarm_->isArmed = true;
  }
}

// Keeps a limit's sign up while the car is just below the limit. Otherwise it would flicker.
void DinPoiStore::KeepLimitWhileSlowing() {
  const std::optional<WarnObject>& before = previousActive_[kSpeedLimit];
  if (active_[kSpeedLimit] || !before) return;
  if (speedKmh_ >= before->speedKmh - kSlowerKmh && speedKmh_ <= before->speedKmh) active_[kSpeedLimit] = before;
}

void DinPoiStore::AddLanes(std::vector<LaneRecord>& records) {
  for (const WarnObject& sign : ahead_) {
    if (sign.acronym != kLaneSign || !sign.deviationM || std::abs(*sign.deviationM) > kLaneSignBesideRouteM) continue;
    const ObjectRef ref = sign.id.Ref();
    const auto signs = objects_.GetObjectLayer(ref.layer, ref.chart);
    lanesText_.clear();
    if (signs) signs->AppendObjectText(ref.object, kLanesAttribute, lanesText_);
    LaneRecord record = {LaneRecord::kFromSign, static_cast<double>(sign.distanceM), sign.turnedDeg};
    ReadLanes(lanesText_, record);
    if (record.count > 0) records.push_back(record);
  }
}
