#include "navi/TrAppExchange.h"

#include <cmath>
#include <cstring>
#include <optional>
#include <utility>

#include "TrUtils/NumCast.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/HostCommandQueue.h"
#include "core/Script.h"
#include "core/TrApp.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/follow/CarTracker.h"
#include "style/TrResCatalog.h"

namespace {

struct Head {
  uint32_t type;
  uint32_t length = sizeof(Head);  // This is the length of the whole record.
};
struct WirePoint {
  double lat, lon;
  bool IsOnEarth() const { return std::abs(lat) <= 90 && std::abs(lon) <= 180; }
  GeoPoint ToGeo() const { return {lat, lon}; }
};
struct ViewRecord {
  Head head;
  WirePoint centre;
  double rotationDeg, pitchDeg, scale;
};
struct RouteQuery {
  Head head;
  uint32_t id, keepsNothing;
  WirePoint start, finish;
};
struct RouteReply {
  Head head = {kScriptRouteReply, sizeof(RouteReply)};
  uint32_t id = 0, reserved = 0;
  double distanceM = 0, timeSec = 0;
};
static_assert(sizeof(Head) == 8 && sizeof(ViewRecord) == 48 && sizeof(RouteQuery) == 48 && sizeof(RouteReply) == 32);

template <class T>
std::optional<T> Read(std::span<const uint8_t> bytes, size_t offset = 0) {
  if (bytes.size() < offset + sizeof(T)) return std::nullopt;
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& value) {
  const auto* first = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

// Splits a block into its records. The result is empty when any record's length is impossible.
std::vector<std::span<const uint8_t>> SplitRecords(std::span<const uint8_t> block) {
  std::vector<std::span<const uint8_t>> records;
  while (const std::optional<Head> head = Read<Head>(block)) {
    if (head->length < sizeof(Head) || head->length > block.size()) return {};
    records.push_back(block.first(head->length));
    block = block.subspan(head->length);
  }
  return records;
}

}  // namespace

TrAppExchange::TrAppExchange(TrNaviView& view, WorkSpace& workSpace) : view_(view), workSpace_(workSpace) {
  ParamXml file;
  if (workSpace.GetResCatalog()) workSpace.GetResCatalog()->LoadParamXml(u"AppExchange.xml", file);
  activateApp_ = file.ReadParamUInt(u"app_exchange", u"ActivateApp", 0, 0, 1) != 0;
}

void TrAppExchange::ProcessRecords(std::span<const uint8_t> block) {
  std::vector<uint8_t> replies;
  for (const Record record : SplitRecords(block)) {
    const uint32_t type = Read<Head>(record)->type;
    if (type == kScriptView) SetView(record);
    if (type == kScriptRouteQuery) AnswerRouteQuery(record, replies);
    if (type == kScriptSetRoute) SetRoute(record);
    if (type == kScriptDelRoute) DeleteRoute();
    if (type == kScriptShow || type == kScriptHide) Show(type == kScriptShow);
  }
  if (!replies.empty()) Send(std::move(replies));
}

bool TrAppExchange::CheckActivateApp() {
  if (!std::exchange(activateApp_, false) || !workSpace_.exchangeSink) return false;
  Show(false);
  std::vector<uint8_t> records;
  Append(records, Head{kScriptShow});
  Send(std::move(records));
  return true;
}

void TrAppExchange::SetView(Record record) {
  const std::optional<ViewRecord> wanted = Read<ViewRecord>(record);
  if (!wanted || !wanted->centre.IsOnEarth()) return;
  // The camera checks scale and tilt only together with a centre.
  CameraChange change = {.centre = view_.GetCameraState().centre};
  if (wanted->centre.lat != 0 || wanted->centre.lon != 0) change.centre = wanted->centre.ToGeo();
  if (std::abs(wanted->rotationDeg) <= 360) change.rotationDeg = wanted->rotationDeg;
  if (wanted->pitchDeg > 0) change.pitchDeg = wanted->pitchDeg;
  if (const uint32_t scale = SaturateCast<uint32_t>(wanted->scale)) change.scale = scale;
  if (!view_.SetCamera(change)) return;
  view_.OnUserMoved(TrView::kScaleMoved | TrView::kCentreMoved | TrView::kRotationMoved | TrView::kPitchMoved);
  view_.Update(kKeptFrame);
}

void TrAppExchange::AnswerRouteQuery(Record record, std::vector<uint8_t>& replies) {
  const std::optional<RouteQuery> query = Read<RouteQuery>(record);
  if (!query) return;
  RouteReply reply = {.id = query->id};
  jRouteManager* routes = view_.GetRouteManager();
  if (routes && query->start.IsOnEarth() && query->finish.IsOnEarth()) {
    SavedRoutes& points = view_.Route().Points();
    points.ClearVias();
    points.SetStart(query->start.ToGeo());
    points.SetFinish(query->finish.ToGeo());
    if (routes->MakeRoute()) {
      reply.distanceM = routes->GetRouteView().GetDistanceToEnd();
      reply.timeSec = routes->GetRouteView().GetTimeToEnd();
      if (query->keepsNothing) points.ClearCurrent();
    }
  }
  Append(replies, reply);
}

// The route starts at the car. All points but the last lie on the way.
void TrAppExchange::SetRoute(Record record) {
  constexpr size_t kFirstPoint = sizeof(Head) + sizeof(uint32_t);
  const uint32_t count = Read<uint32_t>(record, sizeof(Head)).value_or(0);
  if (count == 0 || record.size() < kFirstPoint + uint64_t{count} * sizeof(WirePoint)) return;
  std::vector<GeoPoint> wanted;
  for (size_t i = 0; i < count; ++i) {
    const WirePoint point = *Read<WirePoint>(record, kFirstPoint + i * sizeof(WirePoint));
    if (!point.IsOnEarth()) return;
    wanted.push_back(point.ToGeo());
  }
  SavedRoutes& points = view_.Route().Points();
  points.ClearCurrent();
  for (size_t i = 0; i + 1 < count && points.AddVia(wanted[i]); ++i) {}
  points.SetFinish(wanted.back());
  view_.MakeRoute();  // Otherwise the old route would be driven on.
}

void TrAppExchange::DeleteRoute() {
  if (view_.Car().IsSimulatingRoute()) GetApp().StopReplay();
  view_.Route().Points().ClearCurrent();
  view_.MakeRoute();
}

void TrAppExchange::Show(bool shown) {
  view_.SetIdleValue(!shown);
  PushHostCommand(shown ? "Maximize" : "Minimize");
}

void TrAppExchange::Send(std::vector<uint8_t> records) {
  Append(records, Head{kScriptEnd});
  if (workSpace_.exchangeSink) workSpace_.exchangeSink(records);
}
