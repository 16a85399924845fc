#include "support/StoryDrive.h"

#include "LibMain/host/GpsPort.h"
#include "TrUtils/text/CodePage.h"
#include "support/Navigator.h"

namespace {

void DriveLine(Story& story, const RouteLine& line, size_t maxSeconds) {
  for (const demo::CarState& car : line.Drive()) {
    if (maxSeconds-- == 0) return;
    Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
  }
}

}  // namespace

void Fix(Story& story, GeoPoint position, double speedKmh, double courseDeg) {
  const int32_t counterMs = static_cast<int32_t>(platform::TickCount());
  story.Do([=] {
    PostGpsFix({position.lat, position.lon, courseDeg, speedKmh / 3.6, counterMs, 1, 8, 0, 42, GpsFix::kFromReceiver});
  });
}

void Drive(Story& story, const std::vector<GeoPoint>& line, double limitKmh) {
  DriveLine(story, RouteLine(line, limitKmh), SIZE_MAX);
}

void DriveRoute(Story& story, const jRouteAccess& route, size_t maxSeconds) {
  DriveLine(story, RouteLine(route.Records()), maxSeconds);
}

std::vector<std::string> Spoken(Story& story) {
  const auto isWord = [](const std::string& command) {
    return command.ends_with(".wav") || command.ends_with(".wav*");
  };
  Phrases phrases;
  for (const std::string& command : story.HostCommands()) {
    const size_t name = command.rfind('\\') + 1;
    if (isWord(command))
      phrases.Say(MbToWcs(command.substr(name, command.find('.', name) - name)), command.ends_with('*'));
  }
  std::erase_if(story.HostCommands(), isWord);
  return phrases.said;
}
