#include "screens/drive/TracksDlg.h"

#include <span>

#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "gpsrx/TrackLog.h"
#include "overlays/TrackLayer.h"
#include "screens/drive/ScreenResult.h"
#include "skin/TrResources.h"

namespace {

class TracksDlg : public TrMenuDialog {
public:
  TracksDlg(TrDialog* owner, TrackLog& log, TrTrackLayer& layer)
      : TrMenuDialog(owner, u"TracksDlg"), log_(log), layer_(layer) {
    SetActionHandler(u"load", [this] { OnEdit(); });
    SetActionHandler(u"replay", [this] { Replay(); });
    SetActionHandler(u"delete", [this] { OnBack(); });
    if (log.IsRecording()) items_.AddAction(Localize(u"@current"), u"load", true, u"Action_legend");
    for (const std::u16string_view mask : {u"*.log", u"*.plt"}) {
      for (const FileRecord& file : ListFiles(log.GetFolder(), mask)) {
        items_.AddAction(Words(TrackTitle(file.name)), u"show", true, u"Action_legend", file.name);
      }
    }
    SetItems(items_);
  }
  bool WantsReplay() const { return wantsReplay_; }

private:
  bool OnInit() override {
    if (!TrMenuDialog::OnInit()) return false;
    GetList()->SetKeepSelection(true);
    return true;
  }

  void EnableButtons() override {
    for (const std::u16string_view button : {u"load", u"replay"}) EnableButton(button, !items_.IsEmpty());
  }

  // The item of the track that is being recorded names no file.
  bool ReadSelected(bool& isCurrent) {
    const SettingsNode* item = GetSelectedItem().item;
    if (!item) return false;
    isCurrent = item->info.empty();
    if (isCurrent ? log_.LoadCurrentTrack() : log_.ReadTrackFile(log_.GetFolder() + item->info)) return true;
    if (!isCurrent) GetApp().ShowMessage(Localize(u"@track_unreadable", u"This recording can't be read."));
    return isCurrent;
  }

  void OnEdit() override {
    bool isCurrent = false;
    if (!ReadSelected(isCurrent)) return;
    layer_.SetTracks(isCurrent ? nullptr : &log_.GetTracks());
    layer_.SetTrack(isCurrent ? &log_.GetCurrentTrack() : nullptr);
    // The map may be in another town. A drive that goes on is where the map follows the car.
    if (!isCurrent) {
      ShowStart(log_.GetTracks());
    } else if (!GetApp().IsFollowCar()) {
      ShowStart({&log_.GetCurrentTrack(), 1});
    }
    CloseWith({});
  }

  static void ShowStart(std::span<const TrackRecord> tracks) {
    for (const TrackRecord& track : tracks) {
      if (track.points.empty()) continue;  // The receiver was switched off before it had found the car.
      GetApp().ShowPointAt({track.points.front().latitude, track.points.front().longitude});
      return GetApp().SetRouteMode(FollowPause::kNormal);
    }
  }

  void Replay() {
    bool isCurrent = false;
    wantsReplay_ = ReadSelected(isCurrent);
    if (wantsReplay_) CloseWith({});
  }

  TrackLog& log_;
  TrTrackLayer& layer_;
  SettingsList items_;
  bool wantsReplay_ = false;
};

}  // namespace

std::u16string TrackTitle(std::u16string_view fileName) {
  const std::u16string_view stem = fileName.substr(0, fileName.rfind(u'.'));
  int32_t year = 0, month = 0, day = 0;
  ScanEngineW(stem, u"%d_%d_%d", &year, &month, &day);
  const bool isDay = SameWord(stem, FormatWide(u"%04d_%02d_%02d_gps", year, month, day));
  return isDay ? FormatWide(u"%04d.%02d.%02d", year, month, day) : std::u16string(stem);
}

bool ShowTracksScreen(TrDialog* owner, TrackLog& log, TrTrackLayer& layer, std::u16string* next) {
  TracksDlg screen(owner, log, layer);
  screen.DoModal();
  if (screen.WantsReplay()) GetApp().ReplayTrackLog();
  GetApp().RedrawMap(true);
  return ClosesMenus(screen, next);
}
