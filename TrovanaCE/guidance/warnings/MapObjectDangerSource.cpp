#include "guidance/warnings/MapObjectDangerSource.h"

#include "TrUtils/Geo.h"
#include "style/TrResCatalog.h"

namespace {

constexpr double kSignRangeM = 1000;

constexpr uint16_t kDirectionAttributes[] = {1705, 1707}, kDistanceAttributes[] = {1706, 1708};
constexpr uint16_t kSpeedAttribute = 1709, kCameraTypeAttribute = 1713;
constexpr int32_t kNoDirection = -720, kNoDistance = -1;

MapRegion RegionOf(const MapRect& box) { return {box.left, box.top, box.right, box.bottom}; }

uint32_t NeededFlags(DangerId id) {
  if (id.IsSign()) return TrDictionary::kSelected | TrDictionary::kSpeedPrompt.on;
  return id.IsCamera() ? TrDictionary::kSelected : TrDictionary::kWarned.on;
}

std::optional<int32_t> NumberOf(const ObjectText& text, uint16_t attribute, int32_t none) {
  const int32_t number = text.FindNumber(attribute, none);
  return number == none ? std::nullopt : std::optional(number);
}

}  // namespace

bool jMapObjectDangerSource::Begin(const Query& query) {
  layer_.reset();
  const auto around = [&](double radiusM) { return RegionOf(MapBoxAround(query.position, radiusM, query.cosLat)); };
  return cursor_.SetQueryBoxes({RegionOf(query.box), around(kSignRangeM), around(LookAheadDistance(query.speedKmh))}) >
         0;
}

bool jMapObjectDangerSource::Next(DangerId& id, MapPoint& point) {
  while (cursor_.NextObject()) {
    const ShownObject& object = cursor_.Object();
    id = DangerId::Of(cursor_.Ref());
    point = object.at;
    if (id.Layer() != layer_ || object.code != class_.code) class_ = ClassOf(id.Layer(), object.code);
    layer_ = id.Layer();
    if ((class_.flags & NeededFlags(id)) == NeededFlags(id)) return true;
  }
  return false;
}

DangerTraits jMapObjectDangerSource::Record() {
  DangerTraits traits = class_;
  const DangerId id = DangerId::Of(cursor_.Ref());
  MapPoint point;
  if (!(id.IsSign() || id.IsCamera()) || !layers_.ReadObject(cursor_.Ref(), point, text_)) return traits;
  for (int side = 0; side < 2; ++side) {
    traits.sides[side] = {NumberOf(text_, kDirectionAttributes[side], kNoDirection),
                          NumberOf(text_, kDistanceAttributes[side], kNoDistance)};
  }
  traits.speedKmh = static_cast<uint16_t>(text_.FindNumber(kSpeedAttribute, 0));
  traits.cameraType = static_cast<uint8_t>(text_.FindNumber(kCameraTypeAttribute, 0));
  return traits;
}

DangerTraits jMapObjectDangerSource::ClassOf(ObjectLayer layer, uint16_t code) {
  const TrDictionary* dictionary = catalog_.GetDictionary(GetLayerName(layer));
  if (!dictionary) return {code};
  const auto [node, isNew] = nodes_.try_emplace(static_cast<uint32_t>(layer) << 16 | code);
  if (isNew) node->second = dictionary->FindObjByCode(code);
  return {code, dictionary->GetAcron(node->second), dictionary->GetFlags(node->second)};
}
