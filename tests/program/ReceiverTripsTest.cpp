// One trip with receivers of many kinds, which send text as they do on a port. The driver must not notice which it is.
#include <gtest/gtest.h>

#include "LibMain/host/GpsPort.h"
#include "TrUtils/TimeUtils.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "gpsrx/NmeaStream.h"
#include "navi/TrNaviView.h"
#include "skin/TrResources.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

struct Receiver {
  const char* talker = "GP";
  std::string_view order = "GR";  // G for GGA, R for RMC
  int perSecond = 1;
  int decimals = 4;  // of the minutes
  const char* hdop = "1.1";
  bool namesDate = true;
  bool namesCourseAtAWalk = true;
  int damagesEach = 0;  // so many sentences; 0 for none
  uint32_t failsAtSec = UINT32_MAX;
  uint32_t failsForSec = 0;
  int sentences = 0;

  std::string Place(GeoPoint at) const {
    const auto part = [this](double degrees, int width) {
      const double whole = std::floor(std::fabs(degrees));
      char text[40];
      std::snprintf(text, sizeof text, "%0*.0f%0*.*f", width, whole, decimals + 3, decimals,
                    (std::fabs(degrees) - whole) * 60);
      return std::string(text);
    };
    return part(at.lat, 2) + (at.lat < 0 ? ",S," : ",N,") + part(at.lon, 3) + (at.lon < 0 ? ",W" : ",E");
  }

  // A receiver that has lost its fix goes on sending the last place that it knew.
  std::string Say(GeoPoint at, double speedKmh, double courseDeg, bool hasFix) {
    const int64_t ms = platform::UtcMicros() / 1000;
    const TimeParts utc = UnixToUtc(ms / 1000);
    char time[16], date[8] = "", motion[40];
    std::snprintf(time, sizeof time, "%02d%02d%02d.%02d", utc.hour, utc.minute, utc.second, int(ms % 1000 / 10));
    if (namesDate) std::snprintf(date, sizeof date, "%02d%02d%02d", utc.day, utc.month, utc.year % 100);
    const double knots = speedKmh / 1.852;
    const bool namesCourse = namesCourseAtAWalk || knots >= 3;
    std::snprintf(motion, sizeof motion, namesCourse ? ",%.2f,%.1f," : ",%.2f,,", knots, courseDeg);

    std::string text;
    for (const char type : order) {
      std::string sentence = type == 'G' ? std::string(talker) + "GGA," + time + ',' + Place(at) +
                                               (hasFix ? ",1,08," : ",0,00,") + hdop + ",42.0,M,50.0,M,,"
                                         : std::string(talker) + "RMC," + time + (hasFix ? ",A," : ",V,") + Place(at) +
                                               motion + date + ",,,A";
      sentence = demo::NmeaSentence(sentence);
      if (damagesEach && ++sentences % damagesEach == 0) sentence.resize(sentence.size() / 2);
      text += sentence;
    }
    return text;
  }
};

}  // namespace

TEST(ReceiverTrips, TheTripIsTheSameWithAnyReceiver) {
  constexpr GeoPoint kStart = {46.492, -14.014}, kFinish = {46.509, -13.985};
  constexpr double kToleranceM = 50;
  const std::pair<const char*, Receiver> receivers[] = {
      {"the usual one", {}},
      {"ten a second", {.talker = "GN", .order = "RG", .perSecond = 10, .decimals = 5}},
      {"RMC only, and a bridge", {.talker = "GL", .order = "R", .failsAtSec = 60, .failsForSec = 3}},
      {"three decimals, no date, no HDOP", {.talker = "BD", .decimals = 3, .hdop = "", .namesDate = false}},
      {"a bad cable", {.damagesEach = 7}},
      {"no course at a walk", {.namesCourseAtAWalk = false}},
  };
  for (const bool walks : {false, true}) {
    std::vector<std::string> usual;
    for (auto [name, receiver] : receivers) {
      if (walks && receiver.namesCourseAtAWalk) continue;
      SCOPED_TRACE(name);
      Story story({.screen = {320, 240}});
      NmeaStream port(PostGpsFix);
      const auto receive = [&](GeoPoint at, double speedKmh, double courseDeg, bool hasFix) {
        const std::string text = receiver.Say(at, speedKmh, courseDeg, hasFix);
        story.Do([&] { port.Feed(text); });
        story.Wait(1000 / receiver.perSecond);
      };
      if (walks) story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
      for (int fix = 0; fix < 8 * receiver.perSecond; ++fix) receive(kStart, 0, 0, true);
      story.Do([&] { GetApp().SetRouteFinish(kFinish); });
      ASSERT_TRUE(GetApp().IsRoute());
      OpenMenu(story);  // The map behind a menu isn't drawn, which keeps the test quick.
      Spoken(story);

      const jRouteManager& routes = *GetCoreContext().view->GetRouteManager();
      const RouteLine line(routes.GetRouteAccess().Records());
      const double lengthM = Length(line.points), stepSec = 1.0 / receiver.perSecond;
      std::vector<std::string> heard;
      double seconds = 0;
      demo::CarState known;
      for (const demo::CarState& car : demo::DriveAlong(line.points, line.limitsKmh, stepSec)) {
        const bool hasFix = seconds < receiver.failsAtSec || seconds >= receiver.failsAtSec + receiver.failsForSec;
        if (hasFix) known = car;
        receive(line.ToGeo(known.at), known.speedKmh, known.courseDeg, hasFix);
        seconds += stepSec;
        std::ranges::move(Spoken(story), std::back_inserter(heard));
        if (!GetApp().IsRoute()) break;
        ASSERT_TRUE(GetApp().GetCarPosition().point.IsSet()) << car.along;
        ASSERT_NEAR(routes.GetRouteView().GetDistanceToEnd(), lengthM - car.along, kToleranceM);
      }
      EXPECT_FALSE(GetApp().IsRoute());
      story.Command(u"f_roadcomp");
      const std::u16string km = Localize(u"@roadcomp_item_1_1");
      EXPECT_NEAR(std::stod(std::string(km.begin(), km.end())), lengthM / 1000, 0.05);
      std::ranges::sort(heard);  // Two that come at once may change places.
      if (usual.empty()) usual = heard;
      EXPECT_EQ(heard, usual);
    }
  }
}
