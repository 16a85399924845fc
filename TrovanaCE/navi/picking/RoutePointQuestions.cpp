#include "navi/picking/RoutePointQuestions.h"

#include "TrUtils/logs/ErrorLog.h"
#include "core/TrApp.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"

namespace {

constexpr uint32_t kRouteEditScale = 3'000'000, kPointInfoScale = 150'000;

bool Confirm(std::u16string_view question) {
  return GetApp().ShowMessage(question, MessageButtons::kYesNo) == MessageAnswer::kYes;
}

void AskDeleteVia(TrNaviView& view, size_t via) {
  SavedRoutes& points = view.Route().Points();
  const GeoPoint meant = points.GetVia(via);
  if (!Confirm(u"@ask_delete_route_point")) return;
  // The car may have reached a via point while the question was shown, and the others have then moved up.
  for (size_t i = std::min(via + 1, points.CountVias()); i-- > 0;) {
    if (points.GetVia(i) != meant) continue;
    points.RemoveVia(i);
    if (!points.Save()) LogPrintf("The route points could not be saved");
    return view.MakeRoute();
  }
}

}  // namespace

bool IsRouteEditScale() { return GetApp().GetScaleDenominator() <= kRouteEditScale; }
bool IsPointInfoScale() { return GetApp().GetScaleDenominator() <= kPointInfoScale; }

void FlashMapPoint(TrNaviView& view, ScreenPoint point) {
  TrMapScreen& screen = view.MapScreen();
  const bool wasShown = screen.IsTapMarkerShown();
  const ScreenPoint before = screen.GetTapPoint();
  screen.SetTapMarker(true, point);
  view.Update(kKeptFrame);
  screen.SetTapMarker(wasShown, before);
}

bool AskDeleteRoutePointAt(TrNaviView& view, ScreenPoint point) {
  const RoutePointHit hit = view.Route().Points().HitTest(point, view.GetDevice());
  if (hit.kind == RoutePointHit::kNone) return false;
  FlashMapPoint(view, point);
  if (hit.kind == RoutePointHit::kVia) {
    AskDeleteVia(view, hit.via);
  } else if (Confirm(u"@ask_delete_route")) {
    GetApp().DeleteRoute();
  }
  GetApp().RedrawMap(true);
  return true;
}
