// What the driver is warned of, and how.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppWarnings : public virtual TrApp {
public:
  bool IsRadarWarned(WarnBy by) const override;
  void SetWarnRadars(WarnBy by, bool on) override;
  bool IsTrafficSignWarned(WarnBy by) const override;
  void SetWarnTrafficSigns(WarnBy by, bool on) override;
  bool IsShowRadars() const override;
  void SetShowRadars(bool on) override;
  bool IsShowTraffic() const override;
  void SetShowTraffic(bool on) override;
  void FillPoiWarnList(SettingsList& choices) override;
  void ApplyPoiWarnList(const SettingsList& choices) override;
  void SetTrLane(int mode) override;

  int GetWarnApproach() const override;
  void SetWarnApproach(int metres) override;
  uint32_t GetDinPoiWarnings() const override;
  void SetDinPoiWarnings(uint32_t kinds) override;
  int GetCodirDetectedAngle() const override;
  void SetCodirDetectedAngle(int degrees) override;
  int GetRouteDetectionDist() const override;
  void SetRouteDetectionDist(int metres) override;

  int GetViewTraffSignZones() const override;
  void SetViewTraffSignZones(int zones) override;
  bool IsViewCarZone() const override { return showsCarZone_; }
  void SetViewCarZone(bool on) override { showsCarZone_ = on; }
  int GetViewWarnPanel() const override { return warnPanel_; }
  void SetViewWarnPanel(int on) override { warnPanel_ = on; }

protected:
  // True when the catalogue has the dictionaries in which these settings are kept.
  static bool HasDictionaries();

private:
  void Show(std::u16string_view topic, bool on);

  bool showsCarZone_ = false;
  int warnPanel_ = 0;
};
