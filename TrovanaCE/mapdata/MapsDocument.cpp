#include "mapdata/MapsDocument.h"

#include <algorithm>
#include <cassert>

#include "TrUtils/CoreThread.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "core/CoreContext.h"
#include "mapdata/AtlasBuilder.h"
#include "mapdata/AtlasFile.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "platform/Files.h"
#include "platform/Text.h"
#include "style/TrResCatalog.h"

namespace {

constexpr size_t kSheetMemory = 64'000'000;  // a large region has road sheets of many megabytes
constexpr int kViewsKept = 100;

bool IsSameMap(const ChartRecord& chart, const ChartHeader& header) {
  const auto differs = [&header](ChartNumber key, auto known) {
    const std::optional<uint32_t> value = header.GetValue(key);
    return value && static_cast<decltype(known)>(*value) != known;
  };
  return !differs(ChartNumber::kMapId, chart.mapId) && !differs(ChartNumber::kVersion, chart.version) &&
         !differs(ChartNumber::kSubversion, chart.subversion);
}

}  // namespace

MapsDocument::MapsDocument(const WorkSpace& workSpace, std::u16string_view chartFolder, std::u16string_view mapsFolder)
    : workSpace_(workSpace),
      folders_{WithSeparator(chartFolder), WithSeparator(mapsFolder)},
      sheets_(kSheetMemory, [this] { NotifyChanged(); }),
      routers_(workSpace.GetStartPhysicalMemory()) {
  if (platform::FoldCase(folders_[0]) == platform::FoldCase(folders_[1])) folders_.pop_back();
}

MapsDocument::~MapsDocument() = default;

// The atlas

std::u16string MapsDocument::AtlasPath() const { return GetMapsFolder() + u"TrMaps.atlas"; }

bool MapsDocument::Load() {
  for (const std::u16string& folder : folders_) {
    for (const std::u16string& link : platform::FindDeadLinks(folder)) {
      LogPrintf("No maps are read from '%s': it is a link that leads nowhere, or out of the device's folder.",
                WcsToMb(link).c_str());
    }
  }
  jFileStream file;
  std::vector<ChartRecord> charts;
  if (file.Open(AtlasPath()) && ReadAtlas(file, charts)) {
    ReplaceCharts(std::move(charts));
    Notify(&MapsDocumentListener::OnAtlasLoaded);
    if (AreFoldersCurrent(folders_, *this)) return false;
  }
  Rescan();
  return true;
}

bool MapsDocument::Rescan() {
  rescanDue_ = false;
  AtlasBuilder builder(folders_);
  builder.AddFolders();
  builder.KeepSwitchedOff(charts_);
  Notify(&MapsDocumentListener::OnFolderScanned);
  return FinishRebuild(builder);
}

void MapsDocument::RescanIfAsked() {
  if (rescanDue_) Rescan();
}

bool MapsDocument::FinishRebuild(AtlasBuilder& builder) {
  ReplaceCharts(builder.Finish(workSpace_.GetResCatalog()));
  const bool written = WriteAtlas();
  Notify(&MapsDocumentListener::OnAtlasRebuilt);
  return written;
}

bool MapsDocument::WriteAtlas() const { return ::WriteAtlas(AtlasPath(), *this); }

void MapsDocument::ReplaceCharts(std::vector<ChartRecord>&& charts) {
  FlushCaches();
  selected_.clear();
  const std::vector<ChartRecord> old = std::move(charts_);  // files close when the listeners have let go of them
  SetCharts({});
  if (!old.empty()) Notify(&MapsDocumentListener::OnAtlasCleared);
  SetCharts(std::move(charts));
}

int MapsDocument::AddChart(std::u16string_view path) {
  int chart = FindChartByName(path);
  if (chart != -1) {
    SetChartEnabled(chart, true);
  } else {
    AtlasBuilder builder(folders_);
    for (const ChartRecord& known : charts_) builder.AddRecord(known);
    if (!builder.AddFile(path)) return -1;
    FinishRebuild(builder);
    chart = FindChartByName(path);
  }
  return EnsureChartOpen(chart) ? chart : -1;
}

void MapsDocument::SetChartEnabled(int chart, bool enabled) {
  ChartRecord* record = Record(chart);
  if (!record || record->Has(ChartRecord::kEnabled) == enabled) return;
  record->Set(ChartRecord::kEnabled, enabled);
  // Other charts keep to their scales only while a country is shown.
  if (record->parent >= 0 || record->Has(ChartRecord::kGeneralMap)) return;
  AtlasBuilder builder(folders_);
  for (const ChartRecord& known : charts_) builder.AddRecord(known);
  FinishRebuild(builder);
}

// Listeners

void MapsDocument::AddListener(MapsDocumentListener* listener) {
  const auto free = std::find(listeners_.begin(), listeners_.end(), nullptr);
  *(free != listeners_.end() ? free : listeners_.insert(free, nullptr)) = listener;
}

void MapsDocument::RemoveListener(MapsDocumentListener* listener) {
  std::replace(listeners_.begin(), listeners_.end(), listener, static_cast<MapsDocumentListener*>(nullptr));
}

// Listeners may come and go meanwhile.
template <class... Parameters>
void MapsDocument::Notify(void (MapsDocumentListener::*event)(Parameters...), Parameters... parameters) {
  for (size_t i = 0; i < listeners_.size(); ++i) {
    if (listeners_[i]) (listeners_[i]->*event)(parameters...);
  }
}

void MapsDocument::NotifyChanged() { Notify(&MapsDocumentListener::OnChartsChanged); }

// Open charts

bool MapsDocument::EnsureChartOpen(int chart) {
  assert(IsCoreThread());
  ChartRecord* record = Record(chart);
  if (!record || !record->IsUsable()) return false;
  record->viewsLeft = kViewsKept;
  record->waitsToClose = false;
  if (record->descriptor) return true;

  auto descriptor = std::make_shared<ChartDescriptor>();
  if (!descriptor->Open(record->path)) {
    record->Set(ChartRecord::kDamaged, true);
    LogDamagedChart(record->path);
    return false;
  }
  if (!IsSameMap(*record, descriptor->Header())) {
    AskForRescan();
    return false;
  }
  record->rect = descriptor->Header().GetBounds();
  record->descriptor = std::move(descriptor);
  Notify(&MapsDocumentListener::OnChartOpened, chart);
  return true;
}

std::shared_ptr<ChartDescriptor> MapsDocument::GetDescriptor(int chart) const {
  const ChartRecord* record = GetChart(chart);
  return record && record->IsUsable() ? record->descriptor : nullptr;
}

void MapsDocument::CloseChart(int chart) {
  const std::shared_ptr<ChartDescriptor> descriptor = std::move(charts_[chart].descriptor);
  if (!descriptor) return;
  FlushCaches(chart);
  Notify(&MapsDocumentListener::OnChartClosed, chart);
}

void MapsDocument::CloseAllCharts() {
  for (int chart = 0; chart < GetChartCount(); ++chart) CloseChart(chart);
}

// Caches

std::shared_ptr<const SheetDecoder> MapsDocument::AcquireSheetDecoder(const VisibleSheet& sheet) {
  const std::shared_ptr<ChartDescriptor> descriptor = GetDescriptor(sheet.chart);
  return descriptor ? sheets_.Get(*descriptor, sheet.chart, sheet.sheet) : nullptr;
}

std::shared_ptr<MapRouterBase> MapsDocument::GetMapRouter(int chart, RouterKind kind, bool create) {
  return GetChart(chart) ? routers_.GetRouter(chart, kind, create) : nullptr;
}

void MapsDocument::FlushCaches(int chart) {
  sheets_.Flush(chart);
  routers_.Flush(chart);
}
