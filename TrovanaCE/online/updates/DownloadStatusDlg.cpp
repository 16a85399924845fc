#include "online/updates/DownloadStatusDlg.h"

#include "controls/dialogs/TrMenuDialog.h"
#include "controls/lists/ScrollListElement.h"
#include "online/updates/MapUpdateClient.h"

namespace {

constexpr uint32_t kRefreshTimer = 432, kRefreshMs = 1000;
constexpr int32_t kNothingToShow = -2;
constexpr std::u16string_view kInterrupt = u"interrupt";

class DownloadStatusDlg final : public TrMenuDialog {
public:
  DownloadStatusDlg(TrDialog* owner, MapUpdateClient& client) : TrMenuDialog(owner, u"dnlstatus"), client_(client) {
    SetActionHandler(kInterrupt, [this] { OnInterrupt(); });
    FillItems();
  }

private:
  bool OnInit() override {
    if (!TrMenuDialog::OnInit()) return false;
    SetTimer(kRefreshTimer, kRefreshMs);
    return true;
  }
  void OnTimer(uint32_t id) override {
    TrMenuDialog::OnTimer(id);
    if (id == kRefreshTimer) Refresh();
  }
  void OnEdit() override {}  // A tap only selects.
  void EnableButtons() override { EnableButton(kInterrupt, CanInterrupt()); }

  // Also a download that waits can be stopped.
  bool CanInterrupt() const {
    const auto selected = static_cast<size_t>(GetSelectedIndex());
    const std::span<const MapUpdateClient::Download> downloads = client_.GetDownloads();
    return selected < downloads.size() && !downloads[selected].IsOver();
  }
  void OnInterrupt() {
    const int selected = GetSelectedIndex();
    if (selected < 0) return;
    client_.Interrupt(static_cast<size_t>(selected));
    Refresh();
  }

  void FillItems() {
    items_.Clear();
    for (const MapUpdateClient::Download& download : client_.GetDownloads()) {
      items_.AddProgress(download.item.title, download.percent, false);
    }
    if (items_.IsEmpty()) items_.AddProgress({}, kNothingToShow, false);
    SetItems(items_);
  }

  // While the same downloads are listed only their values change, so the list keeps its place and its selection.
  void Refresh() {
    const std::span<const MapUpdateClient::Download> downloads = client_.GetDownloads();
    const auto titleOf = [](const MapUpdateClient::Download& download) -> const auto& { return download.item.title; };
    if (std::ranges::equal(items_, downloads, {}, &SettingsNode::key, titleOf)) {
      for (size_t i = 0; i < downloads.size(); ++i) items_.At(i).value = downloads[i].percent;
      RefreshRows();
    } else {
      const int selected = GetSelectedIndex();
      FillItems();
      if (selected >= 0 && GetList()) GetList()->SelectIndex(selected);
    }
    Paint();
  }

  MapUpdateClient& client_;
  SettingsList items_;
};

}  // namespace

bool RunDownloadStatusDlg(TrDialog* owner, MapUpdateClient& client, std::u16string* next) {
  DownloadStatusDlg dialog(owner, client);
  dialog.DoModal();
  const std::u16string& result = dialog.GetResultText();
  if (result == u"menu_back") return false;
  if (next) *next = result;
  return result.empty();
}
