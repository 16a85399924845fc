// The one object through which the program knows its charts: which there are, which of them are open, and the sheets and
// road graphs that were read from them.
//
// The charts lie in two folders, which may be the same. Their descriptions are cached in the atlas, a file in the
// second folder, so that start-up opens no chart. A chart is opened on demand and closed after a hundred views in a row
// that didn't need it. When a file no longer matches the atlas, a rescan is due. It changes the charts' indexes, so it
// waits until the frame is over and no caller holds one.
//
// Results are shared pointers, which stay valid after their chart is closed. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "geo/camera/TrCamera.h"
#include "mapdata/ChartTable.h"
#include "mapdata/MapsDocumentListener.h"
#include "mapdata/RouterFactory.h"
#include "mapdata/SheetCache.h"
#include "mapdata/SizeBoundedCache.h"

class AtlasBuilder;
class SheetDecoder;
class WorkSpace;

// A sheet that is to be drawn in the current view.
struct VisibleSheet {
  int chart = -1;
  uint32_t sheet = 0;
  uint32_t drawOrder = 0;
  uint32_t areaHeight = 0;  // not 0: a sheet of buildings
  MapRect rect;
  uint32_t roadScale = 0xFFFFFFFF;  // of a chart that says that its roads are here: the smaller, the more detailed
};

class MapsDocument final : public ChartTable {
public:
  // The work space supplies the catalogue, once it is loaded, and the size of the device's memory.
  MapsDocument(const WorkSpace& workSpace, std::u16string_view chartFolder, std::u16string_view mapsFolder);
  ~MapsDocument();
  MapsDocument(const MapsDocument&) = delete;
  MapsDocument& operator=(const MapsDocument&) = delete;

  // Loads the atlas at start-up if it matches the files, and rescans otherwise. Returns true when it rescanned.
  bool Load();
  // Reads every chart file anew. False when the atlas couldn't be written: the charts are there, but the next start will
  // read them again.
  bool Rescan();
  // Defers a rescan, for callers that can't know whether a chart index is in use. The view calls the second function
  // after each frame to carry it out.
  void AskForRescan() { rescanDue_ = true; }
  void RescanIfAsked();
  // Returns false when the atlas can't be written; the old file then stays.
  [[nodiscard]] bool WriteAtlas() const;
  // Where the atlas, the user's own layers and newer parts of charts lie. Ends with a backslash.
  const std::u16string& GetMapsFolder() const { return folders_.back(); }

  void AddListener(MapsDocumentListener* listener);
  void RemoveListener(MapsDocumentListener* listener);

  // Returns true when the chart is open afterwards. It fails for a chart that is disabled or damaged, or whose file
  // changed.
  bool EnsureChartOpen(int chart);
  // Null unless the chart is open and enabled.
  std::shared_ptr<ChartDescriptor> GetDescriptor(int chart) const;
  void CloseAllCharts();

  // These two rebuild the table at once. A chart from outside the folders stays until the next rescan; -1 when it can't be
  // added and opened.
  int AddChart(std::u16string_view path);
  void SetChartEnabled(int chart, bool enabled);

  // These two select what a frame draws. The first opens the charts in view, ten at most, in table order, and closes
  // those that no view needs any more. The second lists their sheets in drawing order.
  std::span<const int> SelectChartsForView(const MapRegion& region, uint32_t scale);
  void CollectVisibleSheets(const MapRegion& region, uint32_t scale, std::vector<VisibleSheet>& sheets);
  // What was selected last. A place in view belongs to the first of them that covers it.
  std::span<const int> ChartsInView() const { return selected_; }
  // Returns the sheet's data from the cache or the file, or null when they can't be read.
  std::shared_ptr<const SheetDecoder> AcquireSheetDecoder(const VisibleSheet& sheet);
  // Opens the charts that a view of this place will need.
  void OpenChartsAtPoint(GeoPoint point);

  // The route code's factory makes the routers. A lookup returns null when the chart has no router, or when none is
  // made yet and `create` isn't set.
  void SetRouterFactory(MapRouterFactory* factory) { routers_.SetFactory(factory); }
  std::shared_ptr<MapRouterBase> GetMapRouter(int chart, RouterKind kind, bool create);

  // Drops the cached data of one chart, or of all charts with -1.
  void FlushCaches(int chart = -1);
  // Tells the listeners that the caches were emptied because memory ran low.
  void NotifyChanged();

private:
  template <class... Parameters>
  void Notify(void (MapsDocumentListener::*event)(Parameters...), Parameters... parameters);

  std::u16string AtlasPath() const;
  void ReplaceCharts(std::vector<ChartRecord>&& charts);
  bool FinishRebuild(AtlasBuilder& builder);
  void CloseChart(int chart);
  void OnNotShown(int chart);

  const WorkSpace& workSpace_;
  std::vector<std::u16string> folders_;
  bool rescanDue_ = false;
  std::vector<MapsDocumentListener*> listeners_;  // null where one went
  std::vector<int> selected_;                     // the charts of the last view
  SheetCache sheets_;
  SizeBoundedCache routers_;
};
