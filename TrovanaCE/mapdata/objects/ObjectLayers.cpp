#include "mapdata/objects/ObjectLayers.h"

#include "core/CoreContext.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/ViewBoxes.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "style/TrResCatalog.h"

namespace {

constexpr ObjectLayer kChartLayers[] = {ObjectLayer::kPlaces, ObjectLayer::kSigns, ObjectLayer::kCameras};
constexpr ObjectLayer kOwnLayers[] = {ObjectLayer::kOwnPlaces, ObjectLayer::kOwnSigns, ObjectLayer::kOwnCameras};

// Among the places, signs and cameras of a chart or of the user.
size_t KindOf(ObjectLayer layer) {
  switch (layer) {
    case ObjectLayer::kSigns:
    case ObjectLayer::kOwnSigns:
      return 1;
    case ObjectLayer::kCameras:
    case ObjectLayer::kOwnCameras:
      return 2;
    default:
      return 0;
  }
}

std::unique_ptr<MapObjectSet> ReadSet(const MapsDocument& maps, int chart, ChartText table, bool compareWithCopy) {
  const std::shared_ptr<ChartDescriptor> descriptor = maps.GetDescriptor(chart);
  if (!descriptor) return nullptr;
  auto set = std::make_unique<MapObjectSet>();
  const uint32_t codePage = descriptor->Header().GetCodePage();
  auto stream = descriptor->OpenObjectStream(maps.GetMapsFolder(), table, true, compareWithCopy);
  return stream && set->Open(std::move(stream), codePage, descriptor) ? std::move(set) : nullptr;
}

}  // namespace

std::u16string_view GetLayerName(ObjectLayer layer) {
  constexpr std::u16string_view kNames[] = {u"GeneralPOI", u"TrafficSign", u"Radars"};
  return kNames[KindOf(layer)];
}

const MapRegion& LayerRegions::Of(ObjectLayer layer) const {
  const MapRegion* const regions[] = {&places, &signs, &cameras};
  return *regions[KindOf(layer)];
}

ObjectLayers::ObjectLayers(MapsDocument& maps, const WorkSpace& workSpace, size_t maxCellBytes)
    : maps_(maps), workSpace_(workSpace), maxCellBytes_(maxCellBytes) {
  maps_.AddListener(this);
}

ObjectLayers::~ObjectLayers() { maps_.RemoveListener(this); }

// --- Sets

void ObjectLayers::OnAtlasCleared() {
  charts_.clear();
  readCells_.clear();
  cellBytes_ = 0;
  ++changes_;
}

void ObjectLayers::OnChartClosed(int chart) {
  ++changes_;
  std::erase_if(readCells_, [&](const ReadCell& read) {
    if (read.cell.chart == chart) cellBytes_ -= read.bytes;
    return read.cell.chart == chart;
  });
  const auto found = charts_.find(chart);
  if (found == charts_.end()) return;
  const auto close = [](Layer& layer) { layer = {.hasFailed = layer.hasFailed, .selected = layer.selected}; };
  for (Layer& layer : found->second.layers) close(layer);
  close(found->second.streets);
}

ObjectLayers::Layer* ObjectLayers::Open(Layer& layer, int chart, ChartText table) {
  if (!maps_.GetDescriptor(chart)) return nullptr;  // also of a chart that was switched off, and isn't closed yet
  if (!layer.set && !layer.hasFailed) {
    // The names of roads belong to the chart's own road sheet.
    layer.set = ReadSet(maps_, chart, table, table != ChartText::kStreets);
    layer.hasFailed = !layer.set;
  }
  return layer.set ? &layer : nullptr;
}

// Null without a set.
ObjectLayers::Layer* ObjectLayers::Find(ObjectLayer layer, int chart) {
  const size_t kind = KindOf(layer);
  if (IsOwnLayer(layer)) return own_[kind].set ? &own_[kind] : nullptr;
  if ((layer == ObjectLayer::kCameras && own_[kind].set) || !maps_.GetChart(chart)) return nullptr;
  constexpr ChartText kTables[] = {ChartText::kPoi, ChartText::kTrafficSigns, ChartText::kSpeedCameras};
  return Open(charts_[chart].layers[kind], chart, kTables[kind]);
}

std::shared_ptr<const MapObjectSet> ObjectLayers::GetObjectLayer(ObjectLayer layer, int chart) {
  const Layer* found = Find(layer, chart);
  return found ? found->set : nullptr;
}

void ObjectLayers::SetUserLayer(ObjectLayer layer, std::shared_ptr<const MapObjectSet> set) {
  own_[KindOf(layer)] = {.set = std::move(set)};
  ++changes_;
}

std::unique_ptr<MapObjectSet> ObjectLayers::OpenSet(int chart, ChartText table) {
  return maps_.EnsureChartOpen(chart) ? ReadSet(maps_, chart, table, true) : nullptr;
}

std::shared_ptr<const MapObjectSet> ObjectLayers::GetStreets(int chart) {
  const Layer* streets = maps_.GetChart(chart) ? Open(charts_[chart].streets, chart, ChartText::kStreets) : nullptr;
  return streets ? streets->set : nullptr;
}

bool ObjectLayers::GetStreetName(int chart, uint32_t road, std::u16string& name, std::u16string& town) {
  const ChartRecord* record = maps_.GetChart(chart);
  const std::shared_ptr<const MapObjectSet> streets = GetStreets(chart);
  RoadName found;
  if (!streets || !streets->GetRoadName(road, found)) return false;
  name = std::move(found.name);
  town.clear();
  if (record->Has(ChartRecord::kLongStreetNames)) town = streets->Categories().GetName(found.category);
  return true;
}

// --- The map

bool ObjectLayers::IsSwitchedOn(ObjectLayer layer) const {
  constexpr uint32_t kAny = TrDictionary::kOnMap.on | TrDictionary::kWarned.on | TrDictionary::kSpeedPrompt.on;
  TrResCatalog* catalog = workSpace_.GetResCatalog();
  const TrDictionary* dictionary = catalog ? catalog->GetDictionary(GetLayerName(layer)) : nullptr;
  return dictionary && (dictionary->GetAllFlags() & kAny) != 0;
}

void ObjectLayers::AddCells(ObjectLayer layer, int chart, const MapRegion& region, std::vector<LayerCell>& cells) {
  const Layer* found = Find(layer, chart);
  if (!found) return;
  found->set->Trim();
  for (const MapRect& box : ViewBoxes(region)) {
    found->set->Grid().ForEachCell(box, [&](uint32_t cell) { cells.push_back({layer, chart, cell}); });
  }
}

void ObjectLayers::CollectLayerCells(const LayerRegions& regions, std::vector<LayerCell>& cells) {
  cells.clear();
  DropOldCells();
  for (const ObjectLayer layer : kChartLayers) {
    if (!IsSwitchedOn(layer)) continue;
    const ViewBoxes boxes(regions.Of(layer));
    for (int chart = 0; chart < maps_.GetChartCount(); ++chart) {
      const ChartRecord* record = maps_.GetChart(chart);
      if (!record->descriptor || record->waitsToClose) continue;
      if (boxes.Touch(record->rect)) AddCells(layer, chart, regions.Of(layer), cells);
    }
  }
  for (const ObjectLayer layer : kOwnLayers) AddCells(layer, -1, regions.Of(layer), cells);
}

MapRect ObjectLayers::GetCellRect(const LayerCell& cell) {
  const Layer* layer = Find(cell.layer, cell.chart);
  return layer ? layer->set->Grid().GetCellRect(cell.cell) : MapRect();
}

std::span<const ObjectGroup> ObjectLayers::GetCellGroups(const LayerCell& cell) {
  const Layer* layer = Find(cell.layer, cell.chart);
  return layer ? layer->set->Grid().GetCellGroups(cell.cell) : std::span<const ObjectGroup>();
}

std::span<ShownObject> ObjectLayers::GetObjects(const LayerCell& cell) {
  Layer* layer = Find(cell.layer, cell.chart);
  if (!layer || cell.cell >= layer->set->Grid().CellCount()) return {};
  layer->cells.resize(layer->set->Grid().CellCount());
  std::vector<ShownObject>& objects = layer->cells[cell.cell];
  if (objects.empty()) {
    layer->set->ForEachInCell(cell.cell, [&objects](ObjectHandle object, const ObjectRecord& record) {
      objects.push_back({record.at, object, record.code});
    });
    if (!objects.empty() && !IsOwnLayer(cell.layer)) {
      readCells_.push_back({cell, objects.capacity() * sizeof(ShownObject)});
      cellBytes_ += readCells_.back().bytes;
    }
  }
  return objects;
}

void ObjectLayers::DropOldCells() {
  for (; cellBytes_ > maxCellBytes_; readCells_.pop_front()) {
    const auto& [cell, bytes] = readCells_.front();
    charts_[cell.chart].layers[KindOf(cell.layer)].cells[cell.cell] = std::vector<ShownObject>();
    cellBytes_ -= bytes;
  }
}

uint32_t ObjectLayers::GetChangeCount() const {
  uint32_t count = changes_;
  for (int chart = 0; chart < maps_.GetChartCount(); ++chart) {
    const ChartRecord* record = maps_.GetChart(chart);
    count = count * 31 + (record->descriptor && !record->waitsToClose);
  }
  return count;
}

void ObjectLayers::ShowAll() {
  const auto show = [](Layers& layers) {
    for (Layer& layer : layers) {
      for (std::vector<ShownObject>& cell : layer.cells) {
        for (ShownObject& object : cell) object.isHidden = false;
      }
    }
  };
  for (auto& [chart, layers] : charts_) show(layers.layers);
  show(own_);
}

bool ObjectLayers::ReadObject(const ObjectRef& ref, MapPoint& at, ObjectText& text) {
  const Layer* layer = Find(ref.layer, ref.chart);
  return layer && layer->set->GetObjectPoint(ref.object, at) && layer->set->GetObjectText(ref.object, text);
}

void ObjectLayers::SelectLayerObject(const ObjectRef& ref) {
  if (Layer* layer = Find(ref.layer, ref.chart)) layer->selected = ref.object;
  ++changes_;
}

bool ObjectLayers::IsSelected(const ObjectRef& ref) {
  const Layer* layer = Find(ref.layer, ref.chart);
  return layer && layer->selected == ref.object;
}
