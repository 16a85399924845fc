// Keeps maps and packages up to date: it asks the catalog what is newer than what is installed, lets the user choose,
// downloads the chosen items side by side, and installs each when it is complete. Core thread only.
#pragma once

#include "core/AppTypes.h"
#include "netsvc/update/RscUploader.h"

struct MapFileInfo;

// Returns the items that aren't installed yet, in the catalog's order. Given wanted ids, it returns only those maps.
std::vector<CatalogItem> SelectNewCatalogItems(std::vector<CatalogItem> catalog, std::span<const MapFileInfo> installed,
                                               std::span<const uint32_t> wantedIds);

class MapUpdateClient final : private DataRequestClient, private DownloadListener, private Job {
public:
  static constexpr double kPostponedDays = 1;  // after a "no" to the automatic question

  struct Download {
    static constexpr int32_t kFailed = -1;

    CatalogItem item;
    SessionHandle session;
    std::u16string folder;
    int32_t percent = 0;
    uint32_t furthest = 0;  // the most bytes that an attempt has had
    int failures = 0;       // since then

    bool IsOver() const { return percent == 100 || percent == kFailed; }
  };

  explicit MapUpdateClient(SrvProtProcessManager& processes) : processes_(processes) {}
  ~MapUpdateClient() override;

  // Without map ids the user gets a list to choose from. With them the check is automatic: it says nothing unless one of
  // these maps has a newer version, and then asks once for all. It is content with a catalog of the same day.
  void RequestCatalog(CatalogQuery query, std::vector<uint32_t> wantedIds = {});
  bool IsRequesting() const { return request_.IsRunning(); }
  void CancelRequest() { request_.Cancel(); }

  // In the order in which they began. Finished and failed ones stay listed.
  std::span<const Download> GetDownloads() const { return downloads_; }
  // Stops a download that runs or waits, and takes it off the list. What it has fetched is kept for a later one.
  void Interrupt(size_t index);
  // The program goes offline or online. Meanwhile the downloads wait, since somebody may have to pay for each byte. A
  // catalog that hasn't come yet is given up.
  void SetOnline(bool on);

private:
  void OnData(std::u16string_view, std::span<const uint8_t> data, const SrvProtRequest&) override;
  void OnError(ErrorClass error) override;
  void OnProgress(const CatalogItem& item, uint32_t received) override;
  void OnDownloaded(const CatalogItem& item, std::u16string_view temporaryPath) override;
  void OnDownloadFailed(const CatalogItem& item, ErrorClass error) override;
  void Start() override;

  void SelectItems(std::vector<CatalogItem> catalog);
  void ShowOutcome();
  // Both answer whether a download was started.
  bool LetUserChoose(std::span<const CatalogItem> items);
  bool AskForAll(std::span<const CatalogItem> items);
  void StartDownload(const CatalogItem& item, std::u16string folder);
  void Fetch(Download& download, uint32_t delayMs);
  Download* Find(const CatalogItem& item);

  SrvProtProcessManager& processes_;
  SessionHandle request_;
  std::vector<uint32_t> wantedIds_;
  std::vector<CatalogItem> mapCatalog_;
  uint32_t mapCatalogTick_ = 0;
  std::vector<CatalogItem> newItems_;
  bool hasFailed_ = false;   // There are no new items because the catalog couldn't be had.
  bool isOffering_ = false;  // The new items are about to be shown, or are on the screen.
  bool isAutomaticOffer_ = false;
  std::vector<Download> downloads_;
};
