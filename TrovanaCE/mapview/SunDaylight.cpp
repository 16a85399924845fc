#include "mapview/SunDaylight.h"

#include <cmath>

#include "TrUtils/Geo.h"

// Time is counted in days since 2000-01-01 12:00 UTC, and angles are in degrees. The pull of the moon and the planets
// moves a sunrise by a few seconds, so the series below leave it out.
namespace {

constexpr double kDaysPerCentury = 36525;
constexpr double kSolarPerSiderealHour = 0.9972695664;
constexpr double kRefractionDeg = 0.575;
constexpr double kSemiDiameterLessParallaxDeg = (961.18 - 8.794) / 3600;  // at one astronomical unit

double Wrap(double value, double period) { return value - period * std::floor(value / period); }

double DaysAtMidnight(const TimeParts& date) {
  constexpr int64_t kEpochUnix = 946728000;
  return static_cast<double>(UtcToUnix({.year = date.year, .month = date.month, .day = date.day}) - kEpochUnix) / 86400;
}

// The coefficients are in arcseconds.
double Polynomial(double days, double c0, double c1, double c2, double c3) {
  const double t = days / kDaysPerCentury;
  return Wrap((c0 + t * (c1 + t * (c2 + t * c3))) / 3600, 360);
}

double SunMeanAnomaly(double days) { return Polynomial(days, 1287099.804, 129596581.224, -0.577, -0.012); }
double SunMeanLongitude(double days) { return Polynomial(days, 1009667.85, 129602771.27, 1.089, 0); }
double MeanObliquity(double days) { return Polynomial(days, 84381.448, -46.815, -0.00059, 0.008813); }

double SunLongitude(double days) {
  const double t1 = days / kDaysPerCentury + 1, g = SunMeanAnomaly(days) * kRadPerDeg;
  const double centre =
      (0.033502 - 8.358e-5 * t1 - 2.5e-7 * t1 * t1) * std::sin(g) + (0.000351 - 1.75e-6 * t1) * std::sin(2 * g);
  return SunMeanLongitude(days) + centre / kRadPerDeg;
}

// In astronomical units.
double SunDistance(double days) {
  const double t1 = days / kDaysPerCentury + 1, g = SunMeanAnomaly(days) * kRadPerDeg;
  return std::pow(10, 3.057e-5 - 1.5e-7 * t1 + (-0.00727412 + 1.814e-5 * t1 + 5e-9 * t1 * t1) * std::cos(g) +
                          (-9.138e-5 + 4.6e-7 * t1) * std::cos(2 * g));
}

// Greenwich mean sidereal time at 0:00 UTC.
double SiderealTimeHours(double daysAtMidnight) {
  const double t = daysAtMidnight / kDaysPerCentury;
  return Wrap((24110.54841 + t * (8640184.812866 + t * 0.093104)) / 3600, 24);
}

}  // namespace

SunTimes SunRiseSet(const TimeParts& date, double zoneHours, GeoPoint place) {
  const double midnight = DaysAtMidnight(date), noon = midnight + (12 - zoneHours) / 24;
  const double longitude = SunLongitude(noon) * kRadPerDeg, obliquity = MeanObliquity(noon) * kRadPerDeg;
  const double declination = std::asin(std::sin(longitude) * std::sin(obliquity));
  const double ascensionHours =
      std::atan2(std::sin(longitude) * std::cos(obliquity), std::cos(longitude)) / kRadPerDeg / 15;

  const double zenith = (90 + kRefractionDeg + kSemiDiameterLessParallaxDeg / SunDistance(noon)) * kRadPerDeg;
  const double cosHalfDay = (std::cos(zenith) - std::sin(declination) * std::sin(place.lat * kRadPerDeg)) /
                            (std::cos(declination) * std::cos(place.lat * kRadPerDeg));
  if (cosHalfDay > 1) return {SunTimes::kNeverRises};
  if (cosHalfDay < -1) return {SunTimes::kNeverSets};

  const double halfDay = std::acos(cosHalfDay) / kRadPerDeg / 15 * kSolarPerSiderealHour;
  const double transit = Wrap(ascensionHours - SiderealTimeHours(midnight) - place.lon / 15, 24);
  const double rise = Wrap(transit * kSolarPerSiderealHour - halfDay + zoneHours, 24);
  return {SunTimes::kRisesAndSets, rise, rise + 2 * halfDay};
}

bool IsDaylight(const TimeParts& local, double zoneHours, GeoPoint place) {
  const SunTimes sun = SunRiseSet(local, zoneHours, place);
  if (sun.kind != SunTimes::kRisesAndSets) return sun.kind == SunTimes::kNeverSets;
  // The hours before a sunset after midnight belong to the day before, which is as good as this one.
  const double sinceRise = Wrap(local.hour + local.minute / 60.0 - sun.riseHour, 24);
  return sinceRise > 0 && sinceRise < sun.setHour - sun.riseHour;
}
