#include "guidance/panels/NavDrivePanel.h"

#include <utility>

#include "TrUtils/text/Format.h"
#include "guidance/panels/LanePictograms.h"
#include "skin/TrResources.h"

namespace {

void PublishDistance(std::u16string_view numberKey, std::u16string_view unitKey, int metres) {
  const DistanceText text = FormatDistance(metres);
  GetSkinResources().SetString(numberKey, text.number);
  GetSkinResources().SetString(unitKey, text.unit);
}

std::u16string_view GpsMessage(double state) {
  if (state < -2) return u"@txt_GPS_off";
  if (state < -1) return u"@txt_GPS_none";
  return state < 0 ? u"@txt_GPS_nofix" : u"";
}

}  // namespace

NavDrivePanel::NavDrivePanel(std::u16string_view screenName) : TrPanel(screenName) {
  for (int row = 1; row <= 2; ++row) {
    for (int column = 1; column <= static_cast<int>(kMaxLanes); ++column) {
      lanes_.emplace_back(FormatWide(u"navPanel_trlane_%d_%d", row, column));
    }
  }
  pointFlag_.Set(u"navPanel_pointFlag_finish");
}

void NavDrivePanel::Maneuver::Set(const PanelManeuver& maneuver, int metres) {
  Identity identity = {
      .kind = maneuver.kind, .driveOnLeft = maneuver.driveOnLeft, .from = {}, .junction = {}, .to = {}};
  if (!maneuver.items.empty()) {
    const RouteItem& item = maneuver.items[0];
    identity.from = item.approachPoint;
    identity.junction = item.junctionPoint;
    identity.to = LastJunction(maneuver).departurePoint;
  }
  if (std::exchange(shown, identity) != identity) {
    const ImageLayers layers = makeLayers(maneuver);
    image.Set(background, layers, true);
    isEmpty = layers.empty();
  }
  distanceM = metres;
}

void NavDrivePanel::SetStreets(std::u16string_view current, std::u16string_view next) {
  currentStreet_ = current;
  nextStreet_ = next;
}

void NavDrivePanel::SetLanes(std::span<const LaneEntry> lanes) {
  if (std::ranges::equal(lanes, shownLanes_)) return;
  shownLanes_.assign(lanes.begin(), lanes.end());
  std::vector<ImageLayers> arrows;
  for (const LaneEntry& entry : lanes) arrows.push_back(LaneLayers(entry));
  std::erase(arrows, ImageLayers());
  SetLaneLayers(arrows);
}

// The lanes stand in the middle of their row; the skin shifts the second row by half a cell.
void NavDrivePanel::SetLaneLayers(std::span<const ImageLayers> lanes) {
  const size_t count = std::min(lanes.size(), kMaxLanes);
  const size_t first = (count % 2 == 1 ? 0 : kMaxLanes) + (kMaxLanes - count) / 2;
  for (size_t cell = 0; cell < lanes_.size(); ++cell) {
    if (cell >= first && cell < first + count) {
      lanes_[cell].Set(u"navPanel_trlane_bg", lanes[cell - first]);
    } else {
      lanes_[cell].Set({});
    }
  }
}

void NavDrivePanel::SetStatus(const DeviceStatus& status, bool northUp, bool showClock) {
  showClock_ = showClock;
  routeAuto_.Set(status.routeType >= 0 && status.routeType <= 2 ? u"navPanel_routeavto_1" : u"");
  northUp_.SetNumbered(u"navPanel_northup_", northUp);
  gpsMessage_ = GpsMessage(status.gpsState);
  icons_.Update(status);
}

void NavDrivePanel::Publish() {
  const std::u16string& prefix = GetImagePrefix();
  for (PanelImage* image : {&first_.image, &second_.image, &routeAuto_, &northUp_, &pointFlag_}) image->Publish(prefix);
  for (PanelImage& lane : lanes_) lane.Publish(prefix);
  icons_.Publish(prefix);
  PublishTripTexts(trip_);
  PublishDistance(u"navPanel_txt_dist2m1", u"navPanel_txt_dist2m1_dim", first_.distanceM);
  PublishDistance(u"navPanel_txt_dist2m2", u"navPanel_txt_dist2m2_dim", second_.isEmpty ? -1 : second_.distanceM);
  PublishClock(showClock_);
  TrResources& skin = GetSkinResources();
  skin.SetString(u"navPanel_txt_curstreet", currentStreet_);
  skin.SetString(u"navPanel_txt_nextstreet", nextStreet_);
  skin.SetString(u"navPanel_txt_info", gpsMessage_);
}
