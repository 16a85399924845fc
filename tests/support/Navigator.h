// Runs the receiver, the route manager and the guidance on the test clock, without the rest of the program. A test
// drives the car along a route and reads what was announced.
#pragma once

#include <string>
#include <vector>

#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "country/roads/Drive.h"
#include "gpsrx/GpsState.h"
#include "gpsrx/NmeaStream.h"
#include "guidance/Guidance.h"
#include "platform/Clock.h"

// Joins words to phrases such as "in0300 turnleft".
class Phrases final : public VoicePlayer {
public:
  void Say(std::u16string_view word, bool moreFollows) override;

  std::vector<std::string> said;

private:
  std::string open_;
};

// A route as one line, in metres east and north of its start.
struct RouteLine {
  explicit RouteLine(std::span<const jRouteRecord> records);
  RouteLine(const std::vector<GeoPoint>& line, double limitKmh);

  GeoPoint ToGeo(demo::Vec place) const;
  demo::Vec ToMetres(GeoPoint point) const;
  std::vector<demo::CarState> Drive() const { return demo::DriveAlong(points, limitsKmh); }

  GeoPoint origin;
  demo::Line points;
  std::vector<double> limitsKmh;
  // It tells for each way of each record how far along the line the way ends.
  std::vector<std::vector<double>> nodeEnds;
};

class Navigator final : private RouteHooks {
public:
  explicit Navigator(MapsDocument& maps, JamStore* jams = nullptr);

  // Makes a route from the first point through the others. False when there is none.
  bool Route(const std::vector<GeoPoint>& through);
  const jRouteResult& View() const { return manager.GetRouteView(); }

  // The receiver sends a fix.
  void Receive(GeoPoint position, double speedKmh, double courseDeg);
  void Receive(std::string_view sentences) { receiver_.Feed(sentences); }
  // The route manager gets the present position, as it does from the map view, and then time passes.
  void Step(uint32_t ms);

  platform::TestClock clock{0xFFFF0000, 1'718'449'200'000'000};
  Phrases phrases;
  std::vector<std::u16string> arrivals;
  SavedRoutes points;
  Guidance guidance;
  jRouteManager manager;

private:
  void OnRouteChanged() override {}
  void OnRoutePointReached(GeoPoint, std::u16string_view text) override { arrivals.emplace_back(text); }

  GpsState gps_;
  NmeaStream receiver_{[this](const GpsFix& fix) { gps_.OnFix(fix); }};
};
