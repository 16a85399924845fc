#include "online/updates/MapUpdateClient.h"

#include <set>
#include <utility>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/RangeFileSource.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/InstalledMaps.h"
#include "mapdata/chart/ChartHeader.h"
#include "mapdata/packages/PackageManager.h"
#include "platform/Clock.h"

namespace {

// A download that fails is tried again after 5, 15 and 45 seconds. Most tunnels are shorter than that. Since a large chart
// passes through many, only attempts that bring nothing new are counted.
constexpr int kRetries = 3;
constexpr uint32_t kFirstPauseMs = 5000;
constexpr uint32_t kDayMs = 24 * 3'600'000;

bool IsInstalled(const CatalogItem& item, std::span<const MapFileInfo> installed) {
  return std::ranges::any_of(installed, [&](const MapFileInfo& map) {
    return map.mapId == static_cast<int32_t>(item.mapId) &&
           std::pair<int64_t, int64_t>(map.version, map.subversion) >=
               std::pair<int64_t, int64_t>(item.version, item.subversion);
  });
}

bool InstallPackage(std::u16string_view path) {
  PackageManager* const packages = GetCoreContext().workSpace->GetPackages();
  PackageInfo package;
  if (packages && package.Load(path)) {
    // The manager deletes the archive unless the installation fails.
    FileRecord left;
    if (packages->AddPackage(package, PackageManager::kDeleteSource) || !GetFileRecord(path, left)) {
      GetApp().SetDefaultVoice();  // A new voice can then be chosen at once.
      return true;
    }
  }
  platform::DeleteFile(path);  // Otherwise the next download would take it for complete.
  return false;
}

bool HasChartHeader(std::u16string_view path) {
  RangeFileSource file;
  return file.Open(path) && ChartHeader().Read(file);
}

// The server names the file that a download replaces. The user's own places, signs and cameras lie in the same folder and
// must never be that file, and a chart that works is replaced only by a chart.
bool InstallMap(std::u16string_view fileName, std::u16string_view path) {
  const std::u16string_view extension = PathExtension(fileName);
  const bool isFit = WcsICmp(extension, u".trmap") == 0 ? HasChartHeader(path) : WcsICmp(extension, u".bkm") != 0;
  if (isFit) return GetApp().InstallMapPackage(path);
  LogPrintf("The download '%s' is not a map, and was not installed.", WcsToMb(fileName).c_str());
  platform::DeleteFile(path);
  return false;
}

// The name of the file that an unfinished download is going to be, without its edition.
std::u16string_view FinalName(std::u16string_view temporaryName) {
  for (int part = 0; part < 4; ++part) temporaryName = PathName(temporaryName);
  return temporaryName;
}

// An unfinished download can only go on while the catalog has its edition. A catalog of maps knows nothing of voices, so
// it speaks for the kinds of files that it has.
void DeleteOutdatedDownloads(std::span<const CatalogItem> catalog) {
  for (const std::u16string& folder : {MapsPath(), GetProgramDir()}) {
    for (const FileRecord& file : ListFiles(folder, u"*.upl")) {
      const std::u16string_view extension = PathExtension(FinalName(file.name));
      const bool isItsKind = std::ranges::any_of(
          catalog, [&](const CatalogItem& item) { return WcsICmp(PathExtension(item.fileName), extension) == 0; });
      const bool isListed = std::ranges::any_of(
          catalog, [&](const CatalogItem& item) { return WcsICmp(RscUploader::TemporaryName(item), file.name) == 0; });
      if (isItsKind && !isListed) platform::DeleteFile(WithSeparator(folder) + file.name);
    }
  }
}

// For the user, who couldn't tell two rows of one title apart.
void MakeTitlesUnique(std::vector<CatalogItem>& items) {
  std::set<std::u16string> titles;
  for (CatalogItem& item : items) {
    if (!titles.insert(item.title).second) item.title += u" - " + item.fileName;
  }
}

class DownloadChoiceDlg final : public TrMenuDialog {
public:
  explicit DownloadChoiceDlg(SettingsList& boxes) : TrMenuDialog(nullptr, u"dnldialog"), boxes_(boxes) {
    SetItems(boxes);
  }

private:
  void EnableButtons() override {
    EnableButton(u"StdButtonNext", std::ranges::any_of(boxes_, &SettingsNode::IsChecked));
  }

  const SettingsList& boxes_;
};

}  // namespace

std::vector<CatalogItem> SelectNewCatalogItems(std::vector<CatalogItem> catalog, std::span<const MapFileInfo> installed,
                                               std::span<const uint32_t> wantedIds) {
  const bool hasMaps = std::ranges::count(catalog, CatalogItem::kMap, &CatalogItem::kind) != 0;
  std::erase_if(catalog, [&](const CatalogItem& item) {
    const bool isWanted = wantedIds.empty() || std::ranges::count(wantedIds, item.mapId) != 0;
    return !isWanted || (hasMaps && IsInstalled(item, installed));
  });
  return catalog;
}

MapUpdateClient::~MapUpdateClient() { processes_.RemoveTask(static_cast<Job*>(this)); }

// The catalog

void MapUpdateClient::RequestCatalog(CatalogQuery query, std::vector<uint32_t> wantedIds) {
  // An automatic check must not take the place of one that the user is waiting for.
  if (!wantedIds.empty() && (isOffering_ || (request_.IsRunning() && wantedIds_.empty()))) return;
  wantedIds_ = std::move(wantedIds);
  // Each new destination has its maps checked, and the catalog is long.
  const bool isOfToday = !mapCatalog_.empty() && platform::TickCount() - mapCatalogTick_ < kDayMs;
  if (!wantedIds_.empty() && request_.IsRunning()) return;
  if (!wantedIds_.empty() && isOfToday) return SelectItems(mapCatalog_);
  request_ = processes_.AddSession(ResCatalog::CreateSession(*this, UsersRequest(), query));
}

void MapUpdateClient::OnData(std::u16string_view, std::span<const uint8_t> data, const SrvProtRequest&) {
  MemoryReader stream(data.data(), data.size());
  std::vector<CatalogItem> catalog;
  if (!ResCatalog::ReadStream(stream, catalog)) return OnError(ErrorClass::kLogic);
  if (std::ranges::count(catalog, CatalogItem::kMap, &CatalogItem::kind) != 0) {
    mapCatalog_ = catalog;
    mapCatalogTick_ = platform::TickCount();
  }
  SelectItems(std::move(catalog));
}

void MapUpdateClient::SelectItems(std::vector<CatalogItem> catalog) {
  const auto isRunning = [](const auto& download) { return download.session.IsRunning(); };
  if (std::ranges::none_of(downloads_, isRunning)) DeleteOutdatedDownloads(catalog);
  isAutomaticOffer_ = !wantedIds_.empty();
  MakeTitlesUnique(catalog);
  newItems_ = SelectNewCatalogItems(std::move(catalog), ListMapFiles(), wantedIds_);
  if (isAutomaticOffer_) {
    std::erase_if(newItems_, [this](const CatalogItem& item) {
      const Download* known = Find(item);
      return known && known->session.IsRunning();
    });
    if (newItems_.empty()) return;
  }
  hasFailed_ = false;
  ShowOutcome();
}

void MapUpdateClient::OnError(ErrorClass) {
  if (!wantedIds_.empty()) return;
  isAutomaticOffer_ = false;
  newItems_.clear();
  hasFailed_ = true;
  ShowOutcome();
}

// The outcome waits for the manager, so that the box which says that the program is busy has gone by then.
void MapUpdateClient::ShowOutcome() {
  if (!std::exchange(isOffering_, true)) processes_.AddJob(this);
}

// The offer

void MapUpdateClient::Start() {
  Owner()->OnJobFinished(this);
  const std::vector<CatalogItem> items = std::move(newItems_);
  const bool hasStarted = isAutomaticOffer_ ? AskForAll(items) : LetUserChoose(items);
  isOffering_ = false;
  if (hasStarted) GetApp().ShowDownloadStatus(nullptr, nullptr);
  GetApp().RedrawMap(true);
}

bool MapUpdateClient::LetUserChoose(std::span<const CatalogItem> items) {
  if (items.empty()) {
    GetApp().ShowMessage(hasFailed_ ? u"@say_error_map_update" : u"@say_no_new_maps");
    return false;
  }
  SettingsList boxes;
  for (const CatalogItem& item : items) {
    boxes.AddBool(FormatWide(u"%s %d.%d", item.title, item.version, item.subversion), false, false);
  }
  DownloadChoiceDlg dialog(boxes);
  dialog.DoModal();
  if (dialog.WasLeft()) return false;
  for (size_t i = 0; i < items.size(); ++i) {
    if (boxes.At(i).IsChecked()) StartDownload(items[i], MapsPath());
  }
  return std::ranges::any_of(boxes, &SettingsNode::IsChecked);
}

bool MapUpdateClient::AskForAll(std::span<const CatalogItem> items) {
  if (GetApp().ShowMessage(u"@say_new_maps_avaible", MessageButtons::kYesNo) != MessageAnswer::kYes) {
    GetApp().SetMapUpdateTime(OleNow() + kPostponedDays);
    GetApp().SetSettingsChanged();
    GetApp().SaveSettings(false);  // In a car the next start may come before the program's end.
    return false;
  }
  for (const CatalogItem& item : items)
    StartDownload(item, item.kind == CatalogItem::kPackage ? GetProgramDir() : MapsPath());
  return true;
}

// The downloads

// An item is known by its file. Its title may change with the catalog.
MapUpdateClient::Download* MapUpdateClient::Find(const CatalogItem& item) {
  const auto isSame = [&](const Download& download) { return SameWord(download.item.fileName, item.fileName); };
  const auto found = std::ranges::find_if(downloads_, isSame);
  return found == downloads_.end() ? nullptr : &*found;
}

void MapUpdateClient::StartDownload(const CatalogItem& item, std::u16string folder) {
  Download* download = Find(item);
  if (!download) download = &downloads_.emplace_back();
  if (download->session.IsRunning()) return;  // Two sessions would write to one file.
  *download = {.item = item, .session = {}, .folder = std::move(folder)};
  Fetch(*download, 0);
}

void MapUpdateClient::Fetch(Download& download, uint32_t delayMs) {
  DownloadListener& listener = *this;
  auto session = std::make_unique<RscUploader>(listener, UsersRequest(), download.item, download.folder);
  download.session = processes_.AddSession(std::move(session), delayMs);
}

void MapUpdateClient::OnProgress(const CatalogItem& item, uint32_t received) {
  Download& download = *Find(item);
  download.percent = static_cast<int32_t>(static_cast<double>(received) / item.fileSize * 100);
  if (received <= download.furthest) return;  // A full disk makes each attempt repeat the one before.
  download.furthest = received;
  download.failures = 0;
}

void MapUpdateClient::OnDownloaded(const CatalogItem& item, std::u16string_view temporaryPath) {
  const bool isInstalled =
      item.kind == CatalogItem::kPackage ? InstallPackage(temporaryPath) : InstallMap(item.fileName, temporaryPath);
  Find(item)->percent = isInstalled ? 100 : Download::kFailed;
}

void MapUpdateClient::OnDownloadFailed(const CatalogItem& item, ErrorClass) {
  Download& download = *Find(item);
  if (download.failures == kRetries) {
    download.percent = Download::kFailed;
    mapCatalog_.clear();  // The server may have another edition by now.
    return;
  }
  uint32_t pauseMs = kFirstPauseMs;
  for (int i = 0; i < download.failures; ++i) pauseMs *= 3;
  ++download.failures;
  Fetch(download, pauseMs);
}

void MapUpdateClient::Interrupt(size_t index) {
  if (index < downloads_.size() && !downloads_[index].IsOver()) {
    downloads_.erase(downloads_.begin() + static_cast<std::ptrdiff_t>(index));
  }
}

void MapUpdateClient::SetOnline(bool on) {
  if (!on) CancelRequest();
  for (Download& download : downloads_) {
    if (!on) download.session.Cancel();
    if (on && !download.IsOver() && !download.session.IsRunning()) Fetch(download, 0);
  }
}
