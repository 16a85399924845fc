// What is shown on the map from object sets: the places, traffic signs and speed cameras of charts, and the user's own;
// and the names of streets.
//
// A chart's sets are opened when somebody first needs them and go when the chart is closed. One that can't be read isn't
// tried again until the charts are loaded anew. The map asks for objects by cells, whose positions and classes are kept
// once they were read. Core thread only.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "mapdata/ChartFormat.h"
#include "mapdata/MapObjectSet.h"
#include "mapdata/MapsDocumentListener.h"
#include "mapview/geo/TrCamera.h"

class MapsDocument;
class WorkSpace;

// The numbers are also known to settings and to other programs.
enum class ObjectLayer : uint8_t {
  kPlaces = 66,
  kSigns = 70,
  kCameras = 72,
  kOwnPlaces = 74,  // these three belong to no chart
  kOwnSigns = 75,
  kOwnCameras = 76,
};
constexpr bool IsOwnLayer(ObjectLayer layer) { return layer >= ObjectLayer::kOwnPlaces; }
// The topic of the layer's dictionary and styles.
std::u16string_view GetLayerName(ObjectLayer layer);

struct LayerCell {
  ObjectLayer layer = ObjectLayer::kPlaces;
  int chart = -1;
  uint32_t cell = 0;
};

// An object, wherever it is.
struct ObjectRef {
  ObjectLayer layer = ObjectLayer::kPlaces;
  int chart = -1;
  ObjectHandle object = kNoObject;

  bool operator==(const ObjectRef&) const = default;
};

struct ShownObject {
  MapPoint at;
  ObjectHandle object = kNoObject;
  uint16_t code = 0;
  bool isHidden = false;  // the map found no room for it
};

// Where to look for the objects of each kind.
struct LayerRegions {
  MapRegion places;
  MapRegion signs;
  MapRegion cameras;

  const MapRegion& Of(ObjectLayer layer) const;
};

class ObjectLayers final : private MapsDocumentListener {
public:
  // The catalogue is the work space's, as soon as it has one.
  ObjectLayers(MapsDocument& maps, const WorkSpace& workSpace);
  ~ObjectLayers();
  ObjectLayers(const ObjectLayers&) = delete;
  ObjectLayers& operator=(const ObjectLayers&) = delete;

  // Null when there is none. The speed cameras of the user's own stand in for those of all charts.
  std::shared_ptr<const MapObjectSet> GetObjectLayer(ObjectLayer layer, int chart = -1);
  // After each change; null when there is none any more.
  void SetUserLayer(ObjectLayer layer, std::shared_ptr<const MapObjectSet> set);
  // A set of one's own to search in, of any table of a chart. The chart is opened. Null when it has no such table.
  std::unique_ptr<MapObjectSet> OpenSet(int chart, ChartText table);
  // Of a road, by its number in the road sheet. The town is given only where street signs tell it.
  bool GetStreetName(int chart, uint32_t road, std::u16string& name, std::u16string& town);

  // --- For the map

  // The cells with objects that lie in the regions, of open charts and layers that are switched on for anything.
  void CollectLayerCells(const LayerRegions& regions, std::vector<LayerCell>& cells);
  // Which classes the cell has, without reading its objects. Empty when that isn't known.
  std::span<const ObjectGroup> GetCellGroups(const LayerCell& cell);
  MapRect GetCellRect(const LayerCell& cell);
  // Valid until the layer's chart is closed, or the user's layer is set.
  std::span<ShownObject> GetObjects(const LayerCell& cell);
  // Takes back what the map noted as hidden.
  void ShowAll();

  bool ReadObject(const ObjectRef& ref, MapPoint& at, ObjectText& text);
  // One object of a layer is shown even when there is no room.
  void SelectLayerObject(const ObjectRef& ref);
  void ClearLayerSelection(ObjectLayer layer, int chart = -1);
  bool IsSelected(const ObjectRef& ref) const;

private:
  // A set, and what was read of its cells.
  struct Layer {
    std::shared_ptr<const MapObjectSet> set;
    bool failed = false;
    ObjectHandle selected = kNoObject;
    std::vector<std::vector<ShownObject>> cells;

    void SetTo(std::shared_ptr<const MapObjectSet> newSet);
  };
  struct ChartLayers {
    std::array<Layer, 3> layers;
    Layer streets;
  };

  void OnAtlasCleared() override { charts_.clear(); }
  void OnChartClosed(int chart) override;

  Layer* Find(ObjectLayer layer, int chart);
  const Layer* Find(ObjectLayer layer, int chart) const { return const_cast<ObjectLayers*>(this)->Find(layer, chart); }
  void Load(Layer& layer, int chart, ChartText table);
  bool IsSwitchedOn(ObjectLayer layer) const;
  void AddCells(ObjectLayer layer, int chart, const MapRegion& region, std::vector<LayerCell>& cells);

  MapsDocument& maps_;
  const WorkSpace& workSpace_;
  std::map<int, ChartLayers> charts_;
  std::array<Layer, 3> own_;
};
