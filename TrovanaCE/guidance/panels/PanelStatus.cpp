#include "guidance/panels/PanelStatus.h"

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"

namespace {

// Icons 1 to 3 show a fix from good to poor, 4 an unusable fix or none, 5 no data, and 6 no receiver.
int GpsIcon(double state) {
  if (state <= -2) return 6;
  if (state < -1) return 5;
  if (state < 0 || state >= 10) return 4;
  return state < 2 ? 1 : state < 6 ? 2 : 3;
}

// The date is formatted by hand, because frames don't allocate and it is too long for a string's inline buffer.
void PublishDate(std::u16string_view key, const TimeParts& time) {
  const auto digit = [](int value) { return static_cast<char16_t>(u'0' + value % 10); };
  const char16_t text[] = {digit(time.day / 10),   digit(time.day),   u'.',
                           digit(time.month / 10), digit(time.month), u'.',
                           digit(time.year / 10),  digit(time.year)};
  GetSkinResources().SetString(key, {text, std::size(text)});
}

}  // namespace

DeviceStatus DeviceStatus::Current() {
  const TrApp& app = GetApp();
  return {app.GetRouteType(), app.GetGpsState(), app.GetJamsState(), app.GetBatteryIcon(), app.GetPhoneSignalIcon()};
}

void StatusIcons::Update(const DeviceStatus& status) {
  constexpr int kLastRouteType = 4;
  const bool hasType = status.routeType >= 0 && status.routeType <= kLastRouteType;
  icons_[kRouteType].SetNumbered(u"navPanel_routetype_", hasType ? status.routeType + 1 : 0);
  icons_[kGps].SetNumbered(u"navPanel_GPS_", GpsIcon(status.gpsState));
  icons_[kJams].SetNumbered(u"navPanel_jams_", status.jamsIcon);
  icons_[kBattery].SetNumbered(u"navPanel_battery_", status.batteryIcon);
  icons_[kPhone].SetNumbered(u"navPanel_GSM_", status.phoneIcon);
}

void StatusIcons::Publish(std::u16string_view prefix) {
  for (PanelImage& icon : icons_) icon.Publish(prefix);
}

DistanceText FormatDistance(int metres) {
  if (metres < 0) return {};
  if (metres < 1000) return {FormatWide(u"%d", metres), u"@navPanel_txt_M"};
  if (metres < 10000) return {FormatWide(u"%d.%d", metres / 1000, metres / 100 % 10), u"@navPanel_txt_KM"};
  return {FormatWide(u"%d", metres / 1000), u"@navPanel_txt_KM"};
}

void PublishTripTexts(const TripInfo& trip) {
  TrResources& skin = GetSkinResources();
  const DistanceText distance = FormatDistance(trip.distanceM);
  skin.SetString(u"navPanel_txt_dist2fin", distance.number);
  skin.SetString(u"navPanel_txt_dist2fin_dim", distance.unit);

  const bool hasSpeed = trip.speedKmh >= 0;
  skin.SetString(u"navPanel_txt_speed", hasSpeed ? FormatWide(u"%d", SaturateCast<int>(trip.speedKmh + 0.5)) : u"");
  skin.SetString(u"navPanel_txt_speed_dim", hasSpeed ? u"@navPanel_txt_KMH" : u"");

  if (trip.timeSec <= 0) {
    skin.SetString(u"navPanel_txt_time2fin", u"--:--'");
    skin.SetString(u"navPanel_txt_date_fin", {});
    skin.SetString(u"navPanel_txt_time_fin", {});
    return;
  }
  const TimeParts arrival = UnixToLocal(TimeNow() + trip.timeSec);
  skin.SetString(u"navPanel_txt_time2fin", FormatWide(u"%d:%02d'", trip.timeSec / 3600, trip.timeSec / 60 % 60));
  PublishDate(u"navPanel_txt_date_fin", arrival);
  skin.SetString(u"navPanel_txt_time_fin", FormatWide(u"%d:%02d", arrival.hour, arrival.minute));
}

void PublishClock(bool shown) {
  TrResources& skin = GetSkinResources();
  if (!shown) {
    skin.SetString(u"navPanel_txt_time", {});
    return skin.SetString(u"navPanel_txt_date", {});
  }
  const TimeParts now = NowLocal();
  skin.SetString(u"navPanel_txt_time", FormatWide(u"%02d:%02d", now.hour, now.minute));
  PublishDate(u"navPanel_txt_date", now);
}
