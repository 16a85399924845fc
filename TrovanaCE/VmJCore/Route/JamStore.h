// The traffic on the roads of the charts, as the route code, the map view and the application know it. The network service
// fetches it and keeps it; those who route and draw only tell which charts they need. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/AppTypes.h"

class MapRouter;
class MapsDocument;
class TrMapLayer;

// The raw traffic data of one chart, as downloaded. The chart's router decodes them.
struct JamData {
  std::span<const uint8_t> bytes;
  uint32_t variant = 0;
  uint8_t format = 0;
  double time = 0;       // UTC, days since 1899-12-30
  bool isStale = false;  // more than an hour old: only closed roads still count
};

// A listener receives the traffic updates of its charts. The bytes are valid only during the call.
class JamListener {
public:
  virtual void JmnRefreshUpdate(int chart, std::span<const uint8_t> roadUpdate) = 0;
  virtual void JmnRefreshJams(int chart, const JamData& jams) = 0;
  virtual void JmnClearJams(int chart) = 0;
  virtual void JmnAllMapsProceeded() = 0;  // once all charts had their turn, unless there was no news

protected:
  ~JamListener() = default;
};

// The source from which the traffic layer of the map gets roads and the route.
class JamRouteQuery {
public:
  // Returns the router that holds the chart's roads and their traffic, or null when the chart has none.
  virtual std::shared_ptr<MapRouter> JmnGetNdxJamData(int chart) = 0;
  // Fills one flag for each element, set where the route uses it. The vector is empty without a route.
  virtual void JmnFillRouteFlagVec(int chart, std::vector<bool>& onRoute) = 0;

protected:
  ~JamRouteQuery() = default;
};

struct JamDownloadStatus {
  enum State : uint32_t { kNothing, kDone, kFailed, kRunning };

  State state = kNothing;
  uint32_t changeTick = 0;
  uint32_t freshMs = 180'000;  // for so long after the change it is news
  uint32_t errorClass = 0;
};

class JamStore {
public:
  virtual ~JamStore() = default;

  virtual MapsDocument& GetMapsDocument() = 0;
  // Sets the folder in which traffic is kept between runs. With an empty name nothing is kept.
  virtual void SetJamsFolder(std::u16string_view folder) = 0;

  // Each subscription has a key. A listener with two keys is notified once. Chart numbers of -1 are ignored.
  virtual void SetListenerSink(uint32_t key, JamListener* listener) = 0;
  virtual void SetListenerCharts(uint32_t key, std::span<const int> charts) = 0;
  // Delivers new traffic data to the listeners, for one chart or for all.
  virtual void NotifyListeners(std::optional<int> chart = {}) = 0;

  // Traffic is off at first. While it is off there are no jams, but road updates still arrive.
  virtual void SetJamsShown(bool shown) = 0;
  virtual void RequestUpdate() = 0;  // soon, rather than when it is due
  virtual JamDownloadStatus GetStatus() const = 0;
  virtual bool GetChartTimes(int chart, JamTimes& times) = 0;
  virtual void SetTraceFlag(bool trace) = 0;
  // The sink receives "errorupdate" when a download fails. Repeated failures aren't reported each time.
  virtual void SetErrorSink(std::function<void(std::string_view)> sink) = 0;

  // The layer that draws the traffic of one chart, -1 for none.
  virtual TrMapLayer& GetRenderer() = 0;
  virtual void SelectForward(int chart) = 0;
  virtual int GetRendererChart() const = 0;
  virtual void SetRouteLink(JamRouteQuery* route) = 0;
  // Sets how wide the roads of each class are drawn. The view calls it before each frame.
  virtual void SetRendererView(std::span<const uint32_t> roadWidths) = 0;
  virtual void SetRendererOption(bool oneWayArrows) = 0;
  virtual bool GetRendererOption() const = 0;
  virtual void SetJamLevel(int level) = 0;  // 0 nothing, 1 lines, 2 signs with speeds, 3 lines with speeds
  virtual int GetJamLevel() const = 0;
};
