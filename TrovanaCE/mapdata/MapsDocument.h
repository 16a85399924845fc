// The one object through which the program knows its charts: which there are, which of them are open, and the sheets and
// road graphs that were read from them.
//
// The charts lie in two folders, which may be one. What is known of them is kept in the atlas, a file in the second
// folder, so that a start opens no chart. Charts are opened when a view or somebody else needs them, and closed once a
// hundred views in a row didn't. When a file turns out to be another than the atlas says, a rescan is due: it changes the
// places of the charts, so it waits until the frame is over and nobody holds one.
//
// What is handed out is shared: it stays whole for whoever holds it, also when the chart is closed. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "geo/TrCamera.h"
#include "mapdata/ChartTable.h"
#include "mapdata/MapRouter.h"
#include "mapdata/MapsDocumentListener.h"
#include "mapdata/SheetCache.h"
#include "mapdata/SizeBoundedCache.h"

class AtlasBuilder;
class SheetDecoder;
class WorkSpace;

// A sheet that belongs into a picture.
struct VisibleSheet {
  int chart = -1;
  uint32_t sheet = 0;
  uint32_t drawOrder = 0;
  uint32_t areaHeight = 0;    // not 0: a sheet of buildings
  uint32_t largestScale = 0;  // 0: no limit
  MapRect rect;
};

class MapsDocument final : public ChartTable {
public:
  // The work space gives the catalogue, as soon as there is one, and the measure of the device's memory.
  MapsDocument(const WorkSpace& workSpace, std::u16string_view chartFolder, std::u16string_view mapsFolder);
  ~MapsDocument();
  MapsDocument(const MapsDocument&) = delete;
  MapsDocument& operator=(const MapsDocument&) = delete;

  // At the start: takes the atlas when it fits the files, else rescans. True when it did that.
  bool Load();
  // Reads every chart file anew. False when the atlas couldn't be written: the charts are there, but the next start will
  // read them again.
  bool Rescan();
  // For those who can't know whether somebody holds a chart's place. Whoever draws calls the second after each frame.
  void AskForRescan() { rescanDue_ = true; }
  void RescanIfAsked();
  // False leaves the old atlas.
  bool WriteAtlas() const;
  // Where the atlas, the user's own layers and newer parts of charts lie. Ends with a backslash.
  const std::u16string& GetMapsFolder() const { return folders_.back(); }

  void AddListener(MapsDocumentListener* listener);
  void RemoveListener(MapsDocumentListener* listener);

  // True when the chart is open now. It can't be when it is disabled or damaged, or its file changed.
  bool EnsureChartOpen(int chart);
  // Null unless the chart is open and enabled.
  std::shared_ptr<ChartDescriptor> GetDescriptor(int chart) const;
  void CloseAllCharts();

  // These two rebuild the table at once. A chart from outside the folders stays until the next rescan; -1 when it can't be
  // added and opened.
  int AddChart(std::u16string_view path);
  void SetChartEnabled(int chart, bool enabled);

  // What a picture is made of. First its charts, ten at most, in the order of the table: they are opened, and those that
  // no view needs any more are closed. Then their sheets, in the order in which they are drawn.
  std::span<const int> SelectChartsForView(const MapRegion& region, uint32_t scale);
  void CollectVisibleSheets(const MapRegion& region, uint32_t scale, std::vector<VisibleSheet>& sheets);
  // The sheet's data, read unless they are in memory. Null when they can't be.
  std::shared_ptr<const SheetDecoder> AcquireSheetDecoder(const VisibleSheet& sheet);
  // The charts that a view of this place will want.
  void OpenChartsAtPoint(GeoPoint point);

  // The route code's graphs. Null when the chart has none, or none yet and create isn't set.
  void SetRouterFactory(MapRouterFactory* factory) { routers_.SetFactory(factory); }
  std::shared_ptr<MapRouterBase> GetMapRouter(int chart, RouterKind kind, bool create);

  // Drops what can be read again, of one chart or of all.
  void FlushCaches(int chart = -1);
  // Tells the listeners that this was done for want of memory.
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
