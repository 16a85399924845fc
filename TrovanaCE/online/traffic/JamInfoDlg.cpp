#include "online/traffic/JamInfoDlg.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Route/JamStore.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "platform/Clock.h"

namespace {

// The first table is indexed by the state, and the second by the error class minus 1.
constexpr std::u16string_view kStates[] = {u"jam_info_state_off", u"jam_info_state_ok", u"jam_info_state_err",
                                           u"jam_info_state_busy"};
constexpr std::u16string_view kErrors[] = {
    u"jam_info_upderr_unknown",     u"jam_info_upderr_memory",      u"jam_info_upderr_socket",
    u"jam_info_upderr_accesdenied", u"jam_info_upderr_db",          u"jam_info_upderr_file",
    u"jam_info_upderr_logic",       u"jam_info_upderr_invaliddata", u"jam_info_upderr_nodata"};

std::u16string TimeText(uint32_t unixSeconds) {
  if (unixSeconds == 0) return u"N/A";
  const TimeParts time = UnixToLocal(unixSeconds);
  return FormatWide(u"%02d.%02d.%02d %02d:%02d", time.day, time.month, time.year % 100, time.hour, time.minute);
}

class JamInfoDlg final : public TrMenuDialog {
public:
  JamInfoDlg(TrDialog* owner, JamTimes times, const JamDownloadStatus& status) : TrMenuDialog(owner, u"JamInfo_Dlg") {
    AddSection(u"chart_info_jam", TimeText(times.jams));
    AddSection(u"chart_info_upd", TimeText(times.roadGraph));
    AddSection(u"jam_info_state", kStates[status.state]);
    if (status.state == JamDownloadStatus::kFailed && status.errorClass - 1 < std::size(kErrors)) {
      AddLine(kErrors[status.errorClass - 1]);
    }
    const auto leftMs = static_cast<int32_t>(status.changeTick + status.freshMs - platform::TickCount());
    if ((status.state == JamDownloadStatus::kDone || status.state == JamDownloadStatus::kFailed) && leftMs > 0) {
      AddSection(u"jam_info_nextupd", FormatWide(u"%d:%02d\"", leftMs / 60'000 % 60, leftMs / 1000 % 60));
    }
    AddHeading({});
    SetItems(items_);
  }

private:
  void OnEdit() override {}  // The lines are read-only.

  void AddHeading(std::u16string_view text) { items_.AddAction(text, {}, true, u"ListHeader"); }
  void AddLine(std::u16string_view text) { items_.AddAction(text, {}, true, u"ListInfo"); }
  void AddSection(std::u16string_view heading, std::u16string_view line) {
    AddHeading(heading);
    AddLine(line);
  }

  SettingsList items_;
};

}  // namespace

bool ShowJamInfo(TrDialog* owner, int chart, const JamDownloadStatus& status) {
  JamInfoDlg dialog(owner, GetApp().GetJamTimeRange(chart), status);
  dialog.DoModal();
  if (dialog.GetResultText() == u"menu_back") return false;
  GetApp().RedrawMap(false);
  return true;
}
