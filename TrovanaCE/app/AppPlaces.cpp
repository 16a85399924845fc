#include "app/AppPlaces.h"

#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"
#include "navi/picking/PointActions.h"
#include "navi/screen/TrMapScreen.h"
#include "poidata/search/CoordinateText.h"
#include "screens/places/ChartAtlasDlg.h"
#include "screens/places/ChartInfoDlg.h"
#include "screens/places/CoordsDlg.h"
#include "screens/places/EditPoiDlg.h"
#include "screens/places/PointInfoDlg.h"
#include "screens/places/TapInfo.h"

void AppPlaces::Connect(TrNaviView& view) {
  view.MapScreen().SetTapHandler([&view](ScreenPoint tap) { return OnMapTap(view, tap); });
  PointActions::EditPoiHook() = RunEditPoiDialog;
}

// An empty part keeps its commas, because the receivers of the text find the parts by counting them.
std::u16string AppPlaces::FormatPoint(GeoPoint point, uint32_t parts) {
  const std::optional<PlaceInfoShort> place = ObjInfo().FindNearest(point);
  if (!place) return {};
  const auto part = [parts](AddressPart which, const std::u16string& text) { return parts & which ? text : u""; };
  return part(kTownPart, place->town) + u',' + part(kStreetPart, place->street) + u',' + part(kHousePart, place->house);
}

void AppPlaces::AddBookmarkAtCursor() {
  RunNewPoiDialog(nullptr, ObjectLayer::kOwnPlaces, GetSelectedPoint());
  RedrawMap(true);
}

bool AppPlaces::ShowClickActions(TrDialog* owner) {
  PlaceRef place;
  place.point = place.tapped = GetSelectedPoint();
  if (!place.point.IsSet()) return false;
  place.name = FormatPointText(place.point);
  const bool hasActed = PointActions::ClickActionsMenu(owner, place);
  RedrawMap(false);
  return hasActed;
}

void AppPlaces::ShowCursorPointInfo() { PointInfoDlg::Show(nullptr, GetSelectedPoint()); }

void AppPlaces::ShowCoordinates(TrDialog* owner) { CoordsDlg::Show(owner, CoordsDlg::Mode::kLook); }

bool AppPlaces::ShowAtlas(TrDialog* owner, std::u16string* next) { return ChartAtlasDlg::Show(owner, next); }

bool AppPlaces::ShowChartInfo(TrDialog* owner, bool atSelectedPoint) {
  const GeoPoint point = atSelectedPoint ? GetSelectedPoint() : GetCameraState();
  const int chart = GetMapsDocument() && point.IsSet() ? GetMapsDocument()->FindChartAt(point) : -1;
  if (chart == -1) return false;
  return atSelectedPoint ? ChartInfoDlg::Show(owner, chart, point, u"ChartInfoClick_Dlg")
                         : ChartInfoDlg::Show(owner, chart, {}, u"ChartInfo_Dlg");
}
