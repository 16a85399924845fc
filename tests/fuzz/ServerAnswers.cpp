// Whatever a server answers to each kind of session, and whatever lies in the files of jams and passages: every session
// ends, and nothing is read out of bounds.
#include <cstdlib>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/HistoryLog.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/MapFolder.h"
#include "netsvc/MsgRelaySession.h"
#include "netsvc/traffic/JamManager.h"
#include "netsvc/traffic/TariRecordList.h"
#include "netsvc/update/RscUploader.h"
#include "support/FakeApp.h"
#include "support/ScriptedNetwork.h"

namespace {

struct Client final : DataRequestClient, DownloadListener, MsgRelayClient, TariDataSource {
  void OnData(std::u16string_view, std::span<const uint8_t> data, const SrvProtRequest&) override {
    MemoryReader stream(data.data(), data.size());
    std::vector<CatalogItem> items;
    ResCatalog::ReadStream(stream, items);
  }
  void OnError(ErrorClass) override {}
  void OnProgress(const CatalogItem&, uint32_t) override {}
  void OnDownloaded(const CatalogItem&, std::u16string_view) override {}
  void OnDownloadFailed(const CatalogItem&, ErrorClass) override {}
  void OnAnswer(std::span<const uint8_t>) override {}
  void AppendPassages(std::vector<TariRecord>&) override {}
};

struct Device : MapFolder {
  Device() {
    ChartSketch sketch;
    sketch.box = {30, 60, 31, 61};
    sketch.mapId = 0;
    sketch.version = 0;
    Write("land.trmap", sketch);
    const std::string hosts = "jams=a\npassages=a\ncatalog=a\nitems=a\nrelay=a\n";
    if (!WriteWholeFile(ProgramPath(u"servers.ini"), hosts.data(), hosts.size())) std::abort();
    start.emplace();
  }
  std::optional<Start> start;
  FakeApp app;
  HistoryLogger logger{false};
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static Device device;
  if (size == 0) return 0;
  const int kind = data[0] % 6;
  ScriptedNetwork network;
  network.reply.assign(data + 1, data + size);
  TaskScheduler root;
  SrvProtProcessManager manager(root, device.logger);
  manager.SetLinkFactory(network.Factory());
  Client client;
  CatalogItem item;
  item.number = item.version = 1;
  item.fileSize = 9;
  item.fileName = u"land.trmap";
  for (const std::u16string& path : {JamsPath(u"land.jam"), JamsPath(u"land.prod.upd"), ProgramPath(u"ta.bin")}) {
    kind == 5 ? WriteWholeFile(path, data + 1, size - 1) : platform::DeleteFile(path);
  }

  SessionHandle session;
  if (kind == 0) session = manager.AddSession(ResCatalog::CreateSession(client, {}, kMapsQuery));
  if (kind == 1) session = manager.AddSession(std::make_unique<MsgRelaySession>(client, Bytes(4)));
  if (kind == 2) session = manager.AddSession(std::make_unique<RscUploader>(client, SrvProtRequest(), item, LogPath()));
  TariRecordList passages(client, manager);
  JamManager jams(device.start->maps, manager);
  jams.SetJamsFolder(JamsPath());
  JamTimes times;
  jams.GetChartTimes(0, times);
  jams.SetJamsShown(kind >= 3);
  jams.SetListenerCharts(1, std::array{0});
  for (uint32_t tick = 0; tick < 3; ++tick) {
    manager.Tick(tick);
    network.Run();
  }
  if (session.IsRunning() || jams.GetStatus().state == JamDownloadStatus::kRunning) std::abort();
  platform::DeleteFile(LogPath(u"land.trmap.1.1.0.upl"));
  return 0;
}
