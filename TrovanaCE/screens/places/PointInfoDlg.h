// The screen with a point's coordinates and the places around it. A place's row opens the details of that place.
// Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"
#include "navi/picking/ObjInfo.h"

class PointInfoDlg final : public TrMenuDialog {
public:
  // The map's title, when there is one, is the first row.
  static void Show(TrDialog* owner, GeoPoint point, std::u16string_view mapTitle = {});

private:
  PointInfoDlg(TrDialog* owner, GeoPoint point, std::u16string_view mapTitle);

  SettingsNode& AddRow(std::u16string_view label, std::u16string_view value);
  void OnEdit() override;

  std::vector<PoiHit> places_;
  SettingsList rows_;  // A place's row holds its index in places_.
};
