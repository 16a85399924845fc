#include "TrFind/Search/pages/SearchCoordsPage.h"

#include <cmath>

#include "controls/keyboard/TrInputDialog.h"
#include "core/TrApp.h"
#include "mapview/TrScaleTable.h"
#include "poidata/search/CoordinateText.h"
#include "skin/TrResources.h"

namespace {

bool IsOnEarth(GeoPoint point) { return std::fabs(point.lat) <= 90 && std::fabs(point.lon) <= 180; }

}  // namespace

SearchCoordsPage::SearchCoordsPage(TrDialog* owner) : SearchPage(owner, u"SearchCoordsPage") {
  AddAction(u"search_coords_lat",
            [this] { Edit(point_.lat, u"@search_coords_lat_title", FormatLatitude(point_.lat), ParseLatitudeText); });
  AddAction(u"search_coords_lon",
            [this] { Edit(point_.lon, u"@search_coords_lon_title", FormatLongitude(point_.lon), ParseLongitudeText); });
}

bool SearchCoordsPage::Start() {
  point_ = GetApp().GetCoordSearchState();
  if (!IsOnEarth(point_)) point_ = GetApp().GetCameraState();
  if (!IsOnEarth(point_)) point_ = {0, 0};
  return true;
}

void SearchCoordsPage::SaveSearch() { GetApp().SetCoordSearchState(point_); }

SearchPage::Display SearchCoordsPage::GetDisplay() const {
  return {.point = point_, .scale = static_cast<int32_t>(Scales().street)};
}

void SearchCoordsPage::PublishTexts() {
  SearchPage::PublishTexts();
  SetText(u"search_coords_lat_val", FormatLatitude(point_.lat));
  SetText(u"search_coords_lon_val", FormatLongitude(point_.lon));
}

std::optional<SearchActionRecord> SearchCoordsPage::GetRecord() const {
  SearchActionRecord record;
  record.place.point = point_;
  record.place.name = FormatPointText(point_);
  record.place.description = Localize(u"@coords");
  return record;
}

void SearchCoordsPage::Edit(double& degrees, std::u16string_view title, std::u16string_view text, Parser parse) {
  TrInputDialog input(u"EditKbd_Dlg", this, title, text, true);
  input.DoModal();
  if (!input.accepted) return;
  const std::optional<double> typed = parse(input.text);
  // Otherwise the user might drive to the old point in the belief that it is the new one.
  if (!typed) GetApp().ShowMessage(u"@ERR_incorrect_coord_format");
  degrees = typed.value_or(degrees);
  UpdateItems();
}
