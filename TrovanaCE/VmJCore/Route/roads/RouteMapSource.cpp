#include "VmJCore/Route/roads/RouteMapSource.h"

#include "TrUtils/NumCast.h"
#include "TrUtils/files/jStream.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "mapdata/objects/MapObjectSet.h"

jRouteMapSource::jRouteMapSource(MapsDocument& maps, int chart, RouterKind kind)
    : index_(chart), kind_(kind), mapsFolder_(maps.GetMapsFolder()) {
  if (!maps.EnsureChartOpen(chart)) return;
  chart_ = maps.GetDescriptor(chart);
  const ChartRecord& record = *maps.GetChart(chart);
  path_ = record.path;
  topLevel_ = record.parent == ChartRecord::kTopLevel || record.Has(ChartRecord::kGeneralMap);
  namesTellTown_ = record.Has(ChartRecord::kLongStreetNames);
  const auto value = [&header = chart_->Header()](ChartNumber number) { return header.GetValue(number).value_or(0); };
  leftTraffic_ = value(ChartNumber::kLeftTraffic) != 0;
  identity_ = {.mapId = value(ChartNumber::kMapId),
               .version = static_cast<uint16_t>(value(ChartNumber::kVersion)),
               .subversion = static_cast<uint16_t>(value(ChartNumber::kSubversion))};
}

jRouteMapSource::~jRouteMapSource() = default;

size_t jRouteMapSource::GetDataSize() const {
  SourceMember member;
  return chart_ && chart_->FindSheet(chart_->Header().GetText(SheetName()), member) ? member.size : 0;
}

ChartSheet* jRouteMapSource::Sheet() {
  if (!sheet_.IsOpen() && chart_) sheet_.Open(*chart_, SheetName());
  return sheet_.IsOpen() ? &sheet_ : nullptr;
}

uint32_t jRouteMapSource::ElementCount() {
  const ChartSheet* sheet = Sheet();
  return sheet ? sheet->Info().geometryCount : 0;
}

bool jRouteMapSource::ReadElement(uint32_t element, SheetElement& geometry) {
  ChartSheet* sheet = Sheet();
  return sheet && element != 0 && sheet->ReadGeometry(element, geometry);
}

std::span<const PlanePoint> jRouteMapSource::ReadPoints(uint32_t element) {
  SheetElement geometry;
  return ReadElement(element, geometry) ? geometry.points : std::span<const PlanePoint>();
}

PointD jRouteMapSource::GeoToSheet(GeoPoint point) {
  const ChartSheet* sheet = Sheet();
  if (!sheet) return {};
  const PlanePoint plane = sheet->Camera().GeoToPlane(point);
  return {static_cast<double>(plane.x), static_cast<double>(plane.y)};
}

GeoPoint jRouteMapSource::SheetToGeo(PointD point) {
  const ChartSheet* sheet = Sheet();
  if (!sheet) return {0, 0};
  return sheet->Camera().ScreenToGeo({RoundCast<int32_t>(point.x), RoundCast<int32_t>(point.y)});
}

double jRouteMapSource::MetresPerUnit() {
  const ChartSheet* sheet = Sheet();
  if (!sheet || sheet->Info().unitsPerMetre == 0) return 0;
  return static_cast<double>(sheet->Info().scale) / sheet->Info().unitsPerMetre;
}

std::u16string jRouteMapSource::GetObjectName(uint32_t street) {
  constexpr size_t kMaxLength = 255;
  if (!chart_ || IsSubRouter()) return {};
  if (!streets_) {
    streets_ = std::make_unique<MapObjectSet>();
    auto stream = chart_->OpenObjectStream(mapsFolder_, ChartText::kStreets, true, false);
    if (stream) streets_->Open(std::move(stream), chart_->Header().GetCodePage(), chart_);
  }
  RoadName road;
  if (!streets_->GetRoadName(street, road)) return {};
  const std::u16string town(namesTellTown_ ? streets_->Categories().GetName(road.category) : u"");
  if (!town.empty()) road.name += u" (" + town + u")";
  if (road.name.size() > kMaxLength) road.name.resize(kMaxLength);
  return std::move(road.name);
}

std::unique_ptr<jStream> jRouteMapSource::OpenStream(ChartText name) const {
  return chart_ ? chart_->OpenObjectStream(mapsFolder_, name, false, false) : nullptr;
}

std::unique_ptr<jStream> jRouteMapSource::OpenSeekableStream(ChartText name) const {
  return chart_ ? chart_->OpenObjectStream(mapsFolder_, name, true, false) : nullptr;
}
