// What the map shows of object sets: the places, traffic signs and speed cameras of charts, and the user's own; and the
// names of streets.
//
// A chart's sets are opened when somebody first needs them, and go when the chart is closed. One that can't be read isn't
// tried again until the charts are loaded anew. The map takes objects by cells, whose positions and classes are kept from
// the first time on, up to a limit beyond which the oldest go. Core thread only.
#pragma once

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "geo/camera/TrCamera.h"
#include "mapdata/MapsDocumentListener.h"
#include "mapdata/chart/ChartFormat.h"
#include "mapdata/objects/MapObjectSet.h"

class MapsDocument;
class WorkSpace;

// The values are those that charts and settings store. The user's own layers belong to no chart.
enum class ObjectLayer : uint8_t {
  kPlaces = 66,
  kSigns = 70,
  kCameras = 72,
  kOwnPlaces = 74,
  kOwnSigns = 75,
  kOwnCameras = 76,
};
constexpr bool IsOwnLayer(ObjectLayer layer) { return layer >= ObjectLayer::kOwnPlaces; }
// The topic of the layer's dictionary and of its styles.
std::u16string_view GetLayerName(ObjectLayer layer);

struct LayerCell {
  ObjectLayer layer = ObjectLayer::kPlaces;
  int chart = -1;
  uint32_t cell = 0;
};

// Identifies an object in any layer of any chart.
struct ObjectRef {
  ObjectLayer layer = ObjectLayer::kPlaces;
  int chart = -1;
  ObjectHandle object = kNoObject;

  bool operator==(const ObjectRef&) const = default;
};

struct ShownObject {
  MapPoint at;
  ObjectHandle object = kNoObject;
  uint16_t code = 0;      // of its class; objects of a class follow one another
  bool isHidden = false;  // the map found no room for it
};

// Where to look for each kind of objects.
struct LayerRegions {
  MapRegion places;
  MapRegion signs;
  MapRegion cameras;

  const MapRegion& Of(ObjectLayer layer) const;
};

class ObjectLayers final : private MapsDocumentListener {
public:
  // The catalogue is taken from the work space once it is loaded there.
  ObjectLayers(MapsDocument& maps, const WorkSpace& workSpace, size_t maxCellBytes = 4 << 20);
  ~ObjectLayers() override;
  ObjectLayers(const ObjectLayers&) = delete;
  ObjectLayers& operator=(const ObjectLayers&) = delete;

  // Null when there is none, or its chart isn't open. Speed cameras of the user's own stand in for those of all charts.
  std::shared_ptr<const MapObjectSet> GetObjectLayer(ObjectLayer layer, int chart = -1);
  // Replaces a user layer's set after a change. Null removes the layer.
  void SetUserLayer(ObjectLayer layer, std::shared_ptr<const MapObjectSet> set);
  // For searches: any table of a chart, which is opened. Null when the chart has no such table.
  std::unique_ptr<MapObjectSet> OpenSet(int chart, ChartText table);
  // The streets that belong to the road sheet of an open chart; null when it has none.
  std::shared_ptr<const MapObjectSet> GetStreets(int chart);
  // Looks a street name up by the road's number in the road sheet. The town is empty where street signs don't show it.
  bool GetStreetName(int chart, uint32_t road, std::u16string& name, std::u16string& town);

  // --- For the map

  // Collects the non-empty cells that touch the regions, from the charts in view and the layers with any class enabled.
  void CollectLayerCells(const LayerRegions& regions, std::vector<LayerCell>& cells);
  MapRect GetCellRect(const LayerCell& cell);
  // Returns the cell's classes without reading its objects. The result is empty when the set doesn't store them.
  std::span<const ObjectGroup> GetCellGroups(const LayerCell& cell);
  // The objects stay valid until cells are collected again, the chart is closed, or the user's layer changes.
  std::span<ShownObject> GetObjects(const LayerCell& cell);
  // Clears the marks on objects that were hidden for lack of room on the map.
  void ShowAll();
  // The count changes whenever the shown objects may change: with the open charts, the user's layers and the selection.
  uint32_t GetChangeCount() const;
  // Returns the memory that the charts' cached cells take. Collecting cells trims it to the limit.
  size_t GetCellBytes() const { return cellBytes_; }

  // False when there is no such object any more.
  bool ReadObject(const ObjectRef& ref, MapPoint& at, ObjectText& text);
  // Selects an object. Each layer's selected object is shown even when there is no room for it.
  void SelectLayerObject(const ObjectRef& ref);
  bool IsSelected(const ObjectRef& ref);

private:
  struct Layer {
    std::shared_ptr<const MapObjectSet> set = {};
    bool hasFailed = false;
    ObjectHandle selected = kNoObject;
    std::vector<std::vector<ShownObject>> cells = {};  // as far as they were read
  };
  // The layers of a chart, or the user's own: places, signs, cameras.
  using Layers = std::array<Layer, 3>;
  struct ChartLayers {
    Layers layers;
    Layer streets;
  };

  struct ReadCell {
    LayerCell cell;
    size_t bytes;
  };

  void OnAtlasCleared() override;
  void OnChartClosed(int chart) override;

  Layer* Find(ObjectLayer layer, int chart);
  Layer* Open(Layer& layer, int chart, ChartText table);
  void DropOldCells();
  bool IsSwitchedOn(ObjectLayer layer) const;
  void AddCells(ObjectLayer layer, int chart, const MapRegion& region, std::vector<LayerCell>& cells);

  MapsDocument& maps_;
  const WorkSpace& workSpace_;
  const size_t maxCellBytes_;
  std::map<int, ChartLayers> charts_;
  Layers own_;
  std::deque<ReadCell> readCells_;  // These are the charts', the oldest first.
  size_t cellBytes_ = 0;
  uint32_t changes_ = 0;
};
