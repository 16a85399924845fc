// Keeps the jams and the road update of every chart that a listener has asked for: it downloads them about every three
// minutes, keeps them in files for the next start, and hands them to the listeners. It also owns the layer that draws
// them.
//
// Listeners may call the manager from inside their notification. Core thread only.
#pragma once

#include <map>

#include "VmJCore/Route/JamStore.h"
#include "mapdata/MapsDocumentListener.h"
#include "netsvc/traffic/JamCache.h"
#include "netsvc/traffic/JamRenderer.h"
#include "netsvc/traffic/JuxiSession.h"

class JamManager final : public JamStore, private Task, private JamDownloadSink, private MapsDocumentListener {
public:
  // Both must outlive it.
  JamManager(MapsDocument& maps, SrvProtProcessManager& processes);
  ~JamManager() override;

  MapsDocument& GetMapsDocument() override { return maps_; }
  void SetJamsFolder(std::u16string_view folder) override { cache_.SetFolder(folder); }
  void SetListenerSink(uint32_t key, JamListener* listener) override { listeners_[key].sink = listener; }
  void SetListenerCharts(uint32_t key, std::span<const int> charts) override;
  void NotifyListeners(std::optional<int> chart = {}) override;
  void SetJamsShown(bool shown) override;
  void RequestUpdate() override { isWoken_ = true; }
  JamDownloadStatus GetStatus() const override { return status_; }
  bool GetChartTimes(int chart, JamTimes& times) override;
  void SetTraceFlag(bool trace) override { trace_ = trace; }
  void SetErrorSink(std::function<void(std::string_view)> sink) override { errorSink_ = std::move(sink); }

  TrMapLayer& GetRenderer() override { return renderer_; }
  void SelectForward(int chart) override;
  int GetRendererChart() const override { return renderer_.GetChart(); }
  void SetRouteLink(JamRouteQuery* route) override { renderer_.SetSource(route); }
  void SetRendererView(std::span<const uint32_t> roadWidths) override { renderer_.SetRoadWidths(roadWidths); }
  void SetRendererOption(bool oneWayArrows) override { renderer_.SetOneWayArrows(oneWayArrows); }
  bool GetRendererOption() const override { return renderer_.HasOneWayArrows(); }
  void SetJamLevel(int level) override;
  int GetJamLevel() const override { return static_cast<int>(renderer_.GetMode()); }

private:
  static constexpr uint32_t kPeriodMs = 175'000;

  // The path finds the chart again when the atlas has been rebuilt.
  struct WantedChart {
    int index = -1;
    std::u16string path;
  };
  struct Listener {
    JamListener* sink = nullptr;
    std::vector<WantedChart> charts;
  };
  struct ChartState {
    int chart = -1;
    HeldJams jams;
    HeldUpdate update;  // Its bytes are freed once they have been delivered.
  };

  Job* CreateJob() override;
  uint32_t GetPeriod() override { return kPeriodMs; }
  bool IsDueNow() override;
  std::string GetTaskName() override { return "JUXI"; }

  void OnChunk(const JamChunk& chunk) override;
  void OnUpdateEnd() override;
  void OnUpdateError(ErrorClass error) override;

  void OnAtlasCleared() override;
  void OnAtlasLoaded() override { OnAtlasRebuilt(); }
  void OnAtlasRebuilt() override;

  WantedChart Want(int chart) const;
  ChartState* StateOf(int chart);
  bool RenewStates();
  bool HasAskedFor(uint32_t mapId) const;
  bool Deliver(JamListener& sink, int chart);
  static bool TakeJams(const JamChunk& chunk, HeldJams& held);
  void SetStatus(JamDownloadStatus::State state, ErrorClass error = ErrorClass::kOk);

  MapsDocument& maps_;
  SrvProtProcessManager& processes_;
  TrJamRenderer renderer_;
  WantedChart drawn_;
  JamCache cache_;
  std::map<uint32_t, Listener> listeners_;   // by key
  std::map<uint32_t, ChartState> states_;    // by map id
  std::map<uint32_t, uint32_t> askedTicks_;  // of each map id, when its news was last asked for, unless that failed
  std::function<void(std::string_view)> errorSink_;
  std::optional<uint32_t> errorToldTick_;
  JamDownloadStatus status_;
  bool showsJams_ = false;
  bool isWoken_ = false;
  bool trace_ = false;
  SessionHandle session_;
};
