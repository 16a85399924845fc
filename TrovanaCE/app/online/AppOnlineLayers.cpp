#include "app/online/AppOnlineLayers.h"

#include <utility>

#include "app/Shared.h"
#include "controls/keyboard/TrInputDialog.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "online/OnlineClient.h"
#include "platform/Clock.h"
#include "skin/TrResources.h"

namespace {

using TimeLabel = TrDynObjLayer::TimeLabel;

// The remembered position expires, so that a report by hot key doesn't use the place where a menu was opened long ago.
constexpr uint32_t kRememberedForMs = 60000;

std::u16string WhyThereIsNoPosition() {
  if (!GetApp().GetReplayState()) return Localize(u"@say_no_gps_pos");
  return Localize(u"@say_demo_drive", u"This is only a demo drive. Stop it first.");
}

NaviOnlineLayers* Layers() { return View() ? &View()->OnlineLayers() : nullptr; }

}  // namespace

int AppOnlineLayers::GetViewDpoiTime() const {
  return Layers() && Layers()->Reports().GetLabelMode() == TimeLabel::kAge;
}

void AppOnlineLayers::SetViewDpoiTime(int mode) {
  if (!Layers()) return;
  const TimeLabel label = mode == 1 ? TimeLabel::kAge : TimeLabel::kClock;
  Layers()->Reports().SetLabelMode(label);
  Layers()->Texts().SetLabelMode(label);
}

void AppOnlineLayers::RememberCarPosition() {
  rememberedCar_ = GetRealPosition();
  rememberedTick_ = platform::TickCount();
}

// The result is unset while the car's position isn't known.
GeoPoint AppOnlineLayers::TakeEventPosition() {
  const GeoPoint car = GetRealPosition(), remembered = std::exchange(rememberedCar_, {});
  const bool isRecent = remembered.IsSet() && platform::TickCount() - rememberedTick_ <= kRememberedForMs;
  return car.IsSet() && isRecent ? remembered : car;
}

void AppOnlineLayers::SendRoadEvent(RoadEvent event) {
  const MapsDocument* maps = GetMapsDocument();
  if (!maps || !Layers()) return;
  const GeoPoint position = TakeEventPosition();
  if (!position.IsSet()) {
    ShowMessage(WhyThereIsNoPosition());
    return;
  }
  Layers()->Reports().AddLocalObject(static_cast<uint32_t>(event), position);
  RedrawMap(true);
  const ChartRecord* chart = maps->GetChart(maps->FindChartAt(position));
  TrOnlineClient* client = IsReceiveUpdates() ? GetOnlineClient() : nullptr;
  if (!client || !client->map.Send(chart ? chart->title : u"", position, static_cast<int32_t>(event))) {
    ShowMessage(Localize(u"@say_server_connection_off"));
  }
}

void AppOnlineLayers::SendEventText(TrDialog* owner) {
  const GeoPoint position = GetRealPosition();
  if (!position.IsSet() || !IsReceiveUpdates()) {
    ShowMessage(position.IsSet() ? u"@say_server_connection_off" : WhyThereIsNoPosition());
    return;
  }
  const MapsDocument* maps = GetMapsDocument();
  const ChartRecord* chart = maps ? maps->GetChart(maps->FindChartAt(position)) : nullptr;
  if (!chart || !Layers() || !GetOnlineClient()) return;
  const std::u16string title = chart->title;  // The atlas may change while the user types.
  TrInputDialog input(u"EditKbd_Dlg", owner, u"@desc_dintextpoi");
  if (input.DoModal() == kDialogOk && input.accepted) {
    Layers()->Texts().AddLocalObject(TextDPoiLayer::kUserTexts, position, input.text);
    if (!GetOnlineClient()->map.SendText(title, position, input.text, TextDPoiLayer::kUserTexts)) {
      ShowMessage(u"@say_server_connection_off");
    }
  }
  RedrawMap(false);
}

void AppOnlineLayers::DinPoiLayerAdd(int category, WireRecords records, size_t count, bool replace) {
  if (Layers()) Layers()->Reports().SetKindRecords(category, records, count, replace);
}

void AppOnlineLayers::DinPoiLayerUpdate(WireRecords groups, WireRecords points) {
  if (Layers()) Layers()->Reports().SetSnapshot(groups, points);
}

void AppOnlineLayers::TextDPoiLayerAdd(WireRecords groups, WireRecords texts) {
  if (Layers()) Layers()->Texts().SetObjects(groups, texts);
}

void AppOnlineLayers::TextDPoiLayerSet(std::vector<uint8_t>& request) {
  if (Layers()) Layers()->Texts().AppendKnownKeys(request);
}

void AppOnlineLayers::AdvPoiLayerAdd(WireRecords groups, WireRecords points) {
  if (Layers()) Layers()->Ads().SetPois(groups, points);
}

void AppOnlineLayers::AdvPoiLayerUpdate(const AdvPoiUpdate& update) {
  if (Layers()) Layers()->Ads().Update(update);
}

std::vector<AdvPoiCode> AppOnlineLayers::AdvPoiLayerGet() const {
  return Layers() ? Layers()->Ads().GetRequestList() : std::vector<AdvPoiCode>();
}
