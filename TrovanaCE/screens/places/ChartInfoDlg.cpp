#include "screens/places/ChartInfoDlg.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/picking/ObjInfo.h"
#include "poidata/search/CoordinateText.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"

namespace {

std::u16string FormatTime(uint32_t unixTime) {
  if (unixTime == 0) return Localize(u"@N/A");
  const TimeParts t = UnixToLocal(unixTime);
  return FormatWide(u"%02d.%02d.%02d %02d:%02d", t.day, t.month, t.year % 100, t.hour, t.minute);
}

}  // namespace

bool ChartInfoDlg::Show(TrDialog* owner, int chart, GeoPoint point, std::u16string_view screenName) {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  const ChartRecord* record = maps ? maps->GetChart(chart) : nullptr;
  if (record && !record->path.empty() && !record->title.empty()) {
    ChartInfoDlg dialog(owner, screenName, *record);
    if (point.IsSet()) dialog.AddPoint(point);
    dialog.AddChart(chart, *record);
    dialog.SetItems(dialog.items_);
    dialog.DoModal();
    if (dialog.GetResultText() == u"menu_back") return false;
  }
  GetApp().RedrawMap(false);
  return true;
}

ChartInfoDlg::ChartInfoDlg(TrDialog* owner, std::u16string_view screenName, const ChartRecord& chart)
    : TrMenuDialog(owner, screenName) {
  SetActionHandler(u"show", [this, centre = MapToGeo(chart.centre), scale = chart.displayScale] {
    GetApp().ShowPointAt(centre);
    GetApp().SetScale(scale);
    CloseOk();
  });
}

void ChartInfoDlg::AddLine(std::u16string_view text) {
  if (!text.empty()) items_.AddAction(Words(text), {}, true, u"ListInfo");
}

void ChartInfoDlg::AddPoint(GeoPoint point) {
  AddHeading(u"coords");
  AddLine(FormatLatitude(point.lat) + u" : " + FormatLongitude(point.lon));
  const std::optional<PlaceInfoShort> place = ObjInfo().FindNearest(point);
  if (!place) return;
  AddHeading(u"address");
  AddLine(JoinWithComma(place->country, place->town.empty() ? place->chartTitle : place->town));
  AddLine(JoinWithComma(place->street, place->house));
}

void ChartInfoDlg::AddChart(int chart, const ChartRecord& record) {
  AddHeading(u"map_title");
  AddLine(FormatWide(u"%s %d.%d", record.title, int{record.version}, int{record.subversion}));
  AddLine(record.path.substr(record.path.rfind(u'\\') + 1));
  AddLine(Localize(u"@chart_info_copyright") + record.copyright);
  if (!record.issueDate.empty()) AddLine(Localize(u"@chart_info_releasedate") + record.issueDate);
  const JamTimes times = GetApp().GetJamTimeRange(chart);
  AddHeading(u"chart_info_jam");
  AddLine(FormatTime(times.jams));
  AddHeading(u"chart_info_upd");
  AddLine(FormatTime(times.roadGraph));
  AddHeading({});
}

void ChartInfoDlg::PublishTexts() { GetSkinResources().SetString(u"ChartInfo_title", u"@inform"); }
