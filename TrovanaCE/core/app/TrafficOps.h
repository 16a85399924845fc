// The connection, traffic jams, and updates of the maps.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SrvProtRequest;
class TrDialog;

class TrafficOps {
public:
  virtual ~TrafficOps() = default;

  // The connection.
  virtual void FillRequestHeader(SrvProtRequest&) = 0;  // the user's login and password, and the time
  virtual bool IsHoldInternet() const = 0;
  virtual void SetHoldInternet(bool) = 0;
  virtual std::vector<std::u16string> GetDialupList() const = 0;
  virtual std::u16string GetDialupName() const = 0;  // empty: none
  virtual void SetDialupName(std::u16string_view) = 0;

  // Jams.
  virtual int GetJamsState() const = 0;  // the icon's number, 1 to 7
  virtual JamsView GetJamsView() const = 0;
  virtual void SetJamsView(JamsView) = 0;
  virtual bool IsShowOneway() const = 0;
  virtual void SetShowOneway(bool) = 0;
  virtual void RefreshRouteState() = 0;
  virtual void AskSendJam() = 0;
  virtual void AnswerJamSuspicion(bool) = 0;
  virtual JamTimes GetJamTimeRange(int chart) const = 0;
  virtual bool ShowRouteInfo(TrDialog* owner) = 0;  // the state of the jams

  // Updates.
  virtual bool RequestMapData(MapRequest, bool showBusy, std::span<const int32_t> charts = {}) = 0;
  virtual void RequestRouteMapUpdates() = 0;
  virtual bool InstallMapPackage(std::u16string_view path) = 0;
  virtual bool DeleteMaps(TrDialog* owner) = 0;
  virtual bool ShowDownloadStatus(TrDialog* owner, std::u16string* next) = 0;
};
