#include "screens/places/CoordsDlg.h"

#include "core/TrApp.h"
#include "poidata/search/CoordinateText.h"

namespace {
constexpr std::u16string_view kLatitude = u"latitude", kLongitude = u"longitude";
}

bool CoordsDlg::Show(TrDialog* owner, Mode mode) {
  const GeoPoint centre = GetApp().GetCameraState();
  CoordsDlg dialog(owner, centre.IsSet() ? centre : GeoPoint{0, 0});
  dialog.DoModal();
  if (dialog.isAccepted_ && mode == Mode::kSetFinish) GetApp().OnSearchResult(FoundPlace::kFinish, dialog.point_);
  return dialog.isAccepted_;
}

CoordsDlg::CoordsDlg(TrDialog* owner, GeoPoint point) : TrMenuDialog(owner, u"coords"), point_(point) {
  items_.AddString(kLatitude, FormatLatitude(point.lat), true);
  items_.AddString(kLongitude, FormatLongitude(point.lon), true);
  SetItems(items_);
}

// The item shows the value in the usual form, and keeps the old one when the text is no coordinate.
void CoordsDlg::EditSetting(SettingsNode& item) {
  const std::u16string before = item.Text();
  TrMenuDialog::EditSetting(item);
  if (item.Text() == before) return;
  const bool isLatitude = item.key == kLatitude;
  const std::optional<double> typed = isLatitude ? ParseLatitudeText(item.Text()) : ParseLongitudeText(item.Text());
  if (typed) (isLatitude ? point_.lat : point_.lon) = *typed;
  item.value = isLatitude ? FormatLatitude(point_.lat) : FormatLongitude(point_.lon);
  RefreshRows();
  if (!typed) GetApp().ShowMessage(u"@ERR_incorrect_coord_format");
}

void CoordsDlg::OnNext() {
  isAccepted_ = true;
  CloseOk();
}
