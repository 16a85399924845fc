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
  virtual void StartProtocols() {}
  virtual void FillRequestHeader(SrvProtRequest&) {}  // the user's login and password, and the time
  virtual bool IsHoldInternet() const { return false; }
  virtual void SetHoldInternet(bool) {}
  virtual std::vector<std::u16string> GetDialupList() const { return {}; }
  virtual std::u16string GetDialupName() const { return {}; }  // empty: none
  virtual void SetDialupName(std::u16string_view) {}

  // Jams.
  virtual int GetJamsState() const { return 7; }  // the icon's number, 1 to 7
  virtual JamsView GetJamsView() const { return JamsView::kNone; }
  virtual void SetJamsView(JamsView) {}
  virtual bool IsShowOneway() const { return false; }
  virtual void SetShowOneway(bool) {}
  virtual void RefreshRouteState() {}
  virtual void AskSendJam() {}
  virtual void AnswerJamSuspicion(bool) {}
  virtual JamTimes GetJamTimeRange(int /*chart*/) const { return {}; }
  virtual bool ShowRouteInfo(TrDialog* /*owner*/) { return false; }  // the state of the jams

  // Updates.
  virtual void AskUploadMaps() {}
  virtual bool RequestMapData(MapRequest, bool /*showBusy*/, std::span<const int32_t> /*charts*/ = {}) { return false; }
  virtual void RequestRouteMapUpdates() {}
  virtual bool InstallMapPackage(std::u16string_view /*path*/) { return false; }
  virtual bool DeleteMaps(TrDialog* /*owner*/) { return false; }
  virtual bool ShowDownloadStatus(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
};
