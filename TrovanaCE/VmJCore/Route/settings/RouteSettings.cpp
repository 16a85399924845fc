#include "VmJCore/Route/settings/RouteSettings.h"

#include <algorithm>
#include <array>
#include <bit>

#include "TrUtils/logs/ErrorLog.h"

namespace {

// Everything that settings and record share, but for the distance.
template <class Settings, class Record>
void ForEachShared(Settings& settings, Record& record, auto&& copy) {
  copy(settings.routeType, record.routeType);
  copy(settings.smoothRoute, record.smoothRoute);
  copy(settings.avoidTurns, record.avoidTurns);
  copy(settings.warnSec, record.warnSec);
  copy(settings.useLimits, record.useLimits);
  copy(settings.useYards, record.useYards);
  copy(settings.usePaidRoads, record.usePaidRoads);
  copy(settings.useGroundRoads, record.useGroundRoads);
  copy(settings.useSideWays, record.useSideWays);
  copy(settings.sayNewRoute, record.sayNewRoute);
  copy(settings.sayJamUpdateError, record.sayJamUpdateError);
  copy(settings.detailedRoute, record.detailedRoute);
  copy(settings.checkTwoWay, record.checkTwoWay);
  copy(settings.allowUturn, record.allowUturn);
  copy(settings.warnShortDist, record.warnShortDist);
  copy(settings.warnLongDist, record.warnLongDist);
  copy(settings.warnLongDistPeriodic, record.warnLongDistPeriodic);
}

}  // namespace

bool RouteSettingsRecord::IsValid() const {
  if (routeType < 3 && smoothRoute < 3 && avoidTurns < 3 && offRouteM < 0xFFFFF && warnSec < 600) return true;
  LogPrintf("VIn");
  return false;
}

bool RouteSettingsRecord::operator==(const RouteSettingsRecord& other) const {
  const auto bytes = [](RouteSettingsRecord record) {
    record.free1 = 0;
    std::ranges::fill(record.free2, 0);
    return std::bit_cast<std::array<uint8_t, sizeof record>>(record);
  };
  return bytes(*this) == bytes(other);
}

std::span<const SettingField<jRouteSettings>> jRouteSettings::Fields() {
  using S = jRouteSettings;
  static constexpr SettingField<S> kFields[] = {
      {u"routype", &S::routeType},
      {u"smooth_route", &S::smoothRoute},
      {u"avoid_turns", &S::avoidTurns},
      {u"xte_met", &S::offRouteM},
      {u"xte_met_cfg", &S::offRouteSetM},
      {u"warn_sec", &S::warnSec},
      {u"use_limits", &S::useLimits},
      {u"use_yards", &S::useYards},
      {u"use_paid_roads", &S::usePaidRoads},
      {u"use_ground_roads", &S::useGroundRoads},
      {u"use_side_ways", &S::useSideWays},
      {u"say_new_route", &S::sayNewRoute},
      {u"say_jam_update_error", &S::sayJamUpdateError},
      {u"calc_using_jams", &S::calcUsingJams},
      {u"calc_forecast", &S::calcForecast},
      {u"check_two_way", &S::checkTwoWay},
      {u"allow_uturn", &S::allowUturn},
      {u"warn_short_dist", &S::warnShortDist},
      {u"warn_long_dist", &S::warnLongDist},
      {u"warn_long_dist_periodic", &S::warnLongDistPeriodic},
      {u"update_file_near_map", &S::updateFileNearMap},
  };
  return kFields;
}

void jRouteSettings::Fill(RouteSettingsRecord& record) const {
  ForEachShared(*this, record, [](const auto& own, auto& stored) { stored = own; });
  record.offRouteM = offRouteSetM;
}

void jRouteSettings::Apply(const RouteSettingsRecord& record) {
  ForEachShared(*this, record, [](auto& own, const auto& stored) { own = stored; });
  offRouteM = offRouteSetM = record.offRouteM;
}
