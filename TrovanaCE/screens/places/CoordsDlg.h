// The screen on which the user reads or types a latitude and a longitude, beginning with the map's centre. Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"

class CoordsDlg final : public TrMenuDialog {
public:
  enum class Mode { kLook, kSetFinish };
  // True when the user ended it with "Next".
  static bool Show(TrDialog* owner, Mode mode);

private:
  CoordsDlg(TrDialog* owner, GeoPoint point);

  void EditSetting(SettingsNode& item) override;
  void OnNext() override;

  GeoPoint point_;
  SettingsList items_;
  bool isAccepted_ = false;
};
