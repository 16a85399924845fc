#include "screens/places/PointInfoDlg.h"

#include "TrFind/Search/menus/PoiInfoDlg.h"
#include "core/TrApp.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/CoordinateText.h"
#include "poidata/search/PoiText.h"
#include "style/TrDictionary.h"

namespace {
constexpr double kRadiusPixels = 180;
constexpr size_t kMaxRows = 125;
}  // namespace

void PointInfoDlg::Show(TrDialog* owner, GeoPoint point, std::u16string_view mapTitle) {
  if (point.IsSet()) PointInfoDlg(owner, point, mapTitle).DoModal();
}

PointInfoDlg::PointInfoDlg(TrDialog* owner, GeoPoint point, std::u16string_view mapTitle)
    : TrMenuDialog(owner, u"point_info") {
  SetActionHandler(u"ShowInfo", [this] { OnEdit(); });
  if (!mapTitle.empty()) AddRow(u"@map_title", mapTitle);
  AddRow(u"@coords", FormatPointText(point));
  if (const TrCamera* camera = GetApp().GetCamera())
    places_ = ObjInfo().FindPoi(point, camera->ScaleLengthAlt(kRadiusPixels));
  for (size_t i = 0; i < places_.size() && rows_.Count() < kMaxRows; ++i) {
    const TrDictionary* dictionary = GetSetDictionary(*places_[i].set);
    const int32_t node = dictionary ? dictionary->FindObjByCode(places_[i].code) : TrDictionary::kNone;
    if (node != TrDictionary::kNone)
      AddRow(GetDisplayName(*dictionary, node), places_[i].name).index = static_cast<int32_t>(i);
  }
  SetItems(rows_);
}

SettingsNode& PointInfoDlg::AddRow(std::u16string_view label, std::u16string_view value) {
  SettingsNode& row = rows_.AddString(label, value, true);
  row.layout = u"PointInfoRow";
  return row;
}

void PointInfoDlg::OnEdit() {
  const SettingsNode* row = GetSelectedItem().item;
  if (!row || row->index == -1) return;
  const PoiHit& place = places_[static_cast<size_t>(row->index)];
  if (!ShowPoiInfo(this, *place.set, place.object)) CloseOk();
}
