#include "online/taxi/TaxiOrder.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/wire/OnlinePacket.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"

namespace {

std::u16string NameOrDash(const std::u16string& name) { return name.empty() ? u"-" : name; }

TaxiTrip PlanTrip(MapsDocument& document, GeoPoint from, GeoPoint to) {
  jRouteSettings settings;
  settings.routeType = kShortestRoute;
  const RouteMapSet maps(document);
  SavedRoutes points;
  points.SetStart(from);
  points.SetFinish(to);
  jRouteMaker maker(maps, settings);
  maker.SetRouteSet(&points);
  maker.Make(MakeReason::kNewPoints);
  const RouteTotals totals = maker.ComputeRouteTotals();
  return {RoundCast<int32_t>(totals.distToEndM + totals.restOfLegM),
          RoundCast<int32_t>(totals.timeToEndSec + totals.restOfLegSec),
          {}};
}

}  // namespace

int32_t TaxiTariff::Price(double distanceM) const {
  const double km = distanceM / 1000;
  if (km < includedKm) return minimumPrice;
  const int32_t fare = SaturateCast<int32_t>((km - includedKm) * pricePerKm + minimumPrice);
  return SaturateCast<int32_t>((fare / 10 + 1) * 10.0);
}

void TaxiOrder::Clear() {
  points_.clear();
  comment.clear();
  time = 0;
  trip_ = {};
}

// The points

void TaxiOrder::SetPoint(GeoPoint position, std::u16string name, bool isFrom) {
  const size_t index = isFrom ? 0 : 1;
  points_.resize(std::max(points_.size(), index + 1));
  points_[index] = {position, std::move(name)};
  trip_ = {};
}

void TaxiOrder::RenamePoint(size_t index, std::u16string name) {
  if (index < points_.size()) points_[index].name = std::move(name);
}

void TaxiOrder::RemovePoint(int index) {
  if (index < 0 || index >= std::ssize(points_)) return;
  points_.erase(points_.begin() + index);
  trip_ = {};
}

bool TaxiOrder::AllPointsSet() const {
  return points_.size() >= 2 && std::ranges::all_of(points_, &GeoPoint::IsSet, &TaxiPoint::position);
}

std::u16string TaxiOrder::FromText() const { return NameOrDash(points_.empty() ? u"" : points_.front().name); }
std::u16string TaxiOrder::ToText() const { return NameOrDash(points_.size() < 2 ? u"" : points_.back().name); }

std::vector<uint8_t> TaxiOrder::EncodeRoute() const {
  MemoryByteStream block;
  block.WriteValue(static_cast<uint8_t>(points_.size()));
  for (const TaxiPoint& point : points_) {
    block.WriteValue(WirePosition::Cut(point.position));
    block.WriteText(point.name);
  }
  return std::move(block.Bytes());
}

std::optional<std::u16string> TaxiOrder::MapTitleAt(GeoPoint point) {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  const ChartRecord* chart = maps && point.IsSet() ? maps->GetChart(maps->FindChartAt(point)) : nullptr;
  return chart ? std::optional(chart->title) : std::nullopt;
}

// The price

bool TaxiOrder::TariffRequestDue() {
  constexpr double kPeriodDays = 0.5;
  if (std::fabs(OleNow() - lastTariffRequest_) < kPeriodDays) return false;  // The clock may have been set back.
  lastTariffRequest_ = OleNow();
  return true;
}

void TaxiOrder::SetTariff(const TaxiTariff& tariff) {
  if (tariff.kind != TaxiTariff::kOrdinary && tariff.kind != TaxiTariff::kSoberDriver) return;
  if (tariff.minimumPrice == 0 || tariff.includedKm == 0 || tariff.pricePerKm == 0 || tariff.region.empty()) return;
  const auto known = std::ranges::find_if(tariffs_, [&](const TaxiTariff& other) {
    return other.kind == tariff.kind && SameWord(other.region, tariff.region);
  });
  (known == tariffs_.end() ? tariffs_.emplace_back() : *known) = tariff;
}

TaxiPrice TaxiOrder::PriceFor(int32_t distanceM, const std::optional<std::u16string>& region) const {
  const int32_t kind = HasWish(kSoberDriver) ? TaxiTariff::kSoberDriver : TaxiTariff::kOrdinary;
  for (const TaxiTariff& tariff : tariffs_) {
    if (tariff.kind == kind && (!region || SameWord(tariff.region, *region))) return {tariff.Price(distanceM)};
  }
  return {.amount = TaxiTariff().Price(distanceM), .isGuess = true};
}

std::optional<TaxiTrip> TaxiOrder::Calculate() {
  if (!AllPointsSet()) return {};
  MapsDocument* maps = GetApp().GetMapsDocument();
  if (trip_.distanceM == 0 && maps) trip_ = PlanTrip(*maps, points_.front().position, points_.back().position);
  trip_.price = PriceFor(trip_.distanceM, MapTitleAt(points_.front().position));
  return trip_;
}
