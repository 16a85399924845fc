#include "screens/drive/TripComputer.h"

#include <cmath>
#include <sstream>

#include "TrUtils/Geo.h"
#include "TrUtils/files/FieldLines.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/TrApp.h"
#include "geo/Directions.h"
#include "platform/Clock.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kPeriodMs = 100;
constexpr double kWorthSavingM = 100;
constexpr double kStandingKmh = 1;  // A receiver rarely measures none at all.
constexpr double kLeastStepM = 10;
constexpr std::u16string_view kFile = u"roadcomp.dat";
constexpr std::u16string_view kLine = u"%lf %lf %lf %lf %lf %lf %lf %lf %lf";

double StepM(GeoPoint from, GeoPoint to) {
  constexpr double kEarthRadiusM = 6370000;
  const double east = NormalizeDeg180(to.lon - from.lon) * std::cos(to.lat * kRadPerDeg);
  return std::hypot(to.lat - from.lat, east) * kRadPerDeg * kEarthRadiusM;
}

}  // namespace

TripComputer::TripComputer(const TrApp& app, TaskScheduler& scheduler) : app_(app), scheduler_(scheduler) {
  Load();
  savedM_ = total_.distanceM;
  scheduler.AddTask(TaskScheduler::kRepeat, kPeriodMs, this);
}

TripComputer::~TripComputer() { scheduler_.RemoveTask(this); }

// A simulated drive burns no fuel, and its jumps to the start and back are no distance.
void TripComputer::Start() {
  const CarPosition car = app_.GetCarPosition();
  if (app_.GetReplayState()) {
    lastPosition_ = {};
  } else if (car.point.IsSet()) {
    Update(platform::TickCount(), car.point, car.speedKmh);
  }
  Owner()->OnJobFinished(this);
}

// Between two fixes the position moves on by itself, and the next fix may take it back a little. So the distance grows in
// steps that are longer than that.
void TripComputer::Update(uint32_t tick, GeoPoint position, double speedKmh) {
  double stepM = 0;
  if (lastPosition_.IsSet() && (hasMoved_ || speedKmh != 0)) {
    hasMoved_ = true;
    const double drivenM = StepM(lastPosition_, position);
    if (drivenM >= kLeastStepM) stepM = drivenM;
    for (Counter* counter : {&current_, &trip_, &total_}) {
      counter->distanceM += stepM;
      counter->timeSec += (tick - lastTick_) * 0.001;
      counter->fuelLitres += fuel.city * stepM / 100'000;
    }
  }
  if (stepM > 0 || !hasMoved_ || !lastPosition_.IsSet()) lastPosition_ = position;
  lastTick_ = tick;
  SaveAtStop(speedKmh);
}

// In a car the power goes with the ignition, so the file can't wait for the end of the program.
void TripComputer::SaveAtStop(double speedKmh) {
  if (speedKmh >= kStandingKmh || total_.distanceM - savedM_ < kWorthSavingM) return;
  savedM_ = total_.distanceM;
  (void)Save();  // The next stop tries again.
}

// A damaged number stays zero, and so do those behind the end of a truncated file.
void TripComputer::Load() {
  const std::optional<std::string> file = file_.LoadText(ProgramPath(kFile));
  if (!file) return;
  std::istringstream numbers(*file);
  bool isWhole = true;
  for (double* field : {&fuel.price, &fuel.highway, &fuel.city, &total_.distanceM, &trip_.distanceM, &total_.timeSec,
                        &trip_.timeSec, &total_.fuelLitres, &trip_.fuelLitres}) {
    std::string number;
    numbers >> number;
    isWhole &= NumberOf(number).has_value();
    *field = NumberOf(number).value_or(0);
  }
  file_.Take(isWhole ? 0 : 1);
}

bool TripComputer::Save() {
  const std::u16string line = FormatWide(kLine, fuel.price, fuel.highway, fuel.city, total_.distanceM, trip_.distanceM,
                                         total_.timeSec, trip_.timeSec, total_.fuelLitres, trip_.fuelLitres);
  const std::string bytes(line.begin(), line.end());
  return file_.Save(ProgramPath(kFile), bytes.data(), bytes.size());
}

void TripComputer::Fill() const {
  int column = 0;
  for (const Counter* counter : {&current_, &trip_, &total_}) {
    ++column;
    const auto publish = [column](int row, const std::u16string& text) {
      GetSkinResources().SetString(FormatWide(u"roadcomp_item_%d_%d", row, column), text);
    };
    publish(1, FormatWide(u"%.2lf", counter->distanceM * 0.001));
    publish(2, FormatWide(u"%.1lf", counter->timeSec == 0 ? 0.0 : counter->distanceM / counter->timeSec * 3.6));
    publish(3, FormatWide(u"%.1lf(%.0lf)", counter->fuelLitres, counter->fuelLitres * fuel.price));
  }
}
