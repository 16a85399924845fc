// The connection, traffic jams, and updates of the maps.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"
#include "online/traffic/MapPanelMessage.h"

class JamStore;

class AppTraffic : public virtual TrApp {
public:
  void FillRequestHeader(SrvProtRequest& request) override;
  bool IsHoldInternet() const override;
  void SetHoldInternet(bool on) override;
  std::vector<std::u16string> GetDialupList() const override;
  std::u16string GetDialupName() const override;
  void SetDialupName(std::u16string_view name) override;

  void SetJamsShown(bool on) override;
  void SetReceiveUpdates(bool on) override;
  int GetJamsState() const override;
  JamsView GetJamsView() const override;
  void SetJamsView(JamsView view) override;
  bool IsShowOneway() const override;
  void SetShowOneway(bool on) override;
  void RefreshRouteState() override;
  void RouteBypass() override;
  void AskSendJam() override;
  void AnswerJamSuspicion(bool isJam) override;
  JamTimes GetJamTimeRange(int chart) const override;
  bool ShowRouteInfo(TrDialog* owner) override;

  bool RequestMapData(MapRequest request, bool showBusy, std::span<const int32_t> charts = {}) override;
  void RequestRouteMapUpdates() override;
  bool InstallMapPackage(std::u16string_view path) override;
  bool DeleteMaps(TrDialog*) override { return true; }  // Skins know this command, but it deletes nothing.
  bool ShowDownloadStatus(TrDialog* owner, std::u16string* next) override;

protected:
  // Null without a map view.
  static JamStore* Jams();
  void TickJamQuestion() { jamQuestion_.Tick(); }

private:
  void ApplyJamsShown();

  MapPanelMessage jamQuestion_;
};
