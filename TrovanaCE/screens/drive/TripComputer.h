// Adds up distance, time and fuel while the car drives: since the program's start, since the user's last reset, and for
// ever. The last two, and the user's fuel settings, outlive the program in roadcomp.dat.
//
// It is a job of the scheduler for as long as it lives. Core thread only.
#pragma once

#include <optional>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/UserFile.h"
#include "core/TaskScheduler.h"

class TrApp;

class TripComputer final : private Job {
public:
  struct Counter {
    double distanceM = 0;
    double timeSec = 0;
    double fuelLitres = 0;
  };
  struct Fuel {
    double price = 0;    // This is the price of a litre.
    double highway = 0;  // Both are in litres per 100 km. This one is stored but not used.
    double city = 0;     // The fuel is computed from this one.
  };

  // Reads roadcomp.dat. Both outlive the trip computer.
  TripComputer(const TrApp& app, TaskScheduler& scheduler);
  ~TripComputer() override;

  // When it returns false, the old file is still in place.
  [[nodiscard]] bool Save();
  void ResetTrip() {
    trip_ = {};
    savedM_ = 0;  // so that the next stop saves it
  }
  // Publishes the nine texts of the skin's screen.
  void Fill() const;

  Fuel fuel;

private:
  void Start() override;
  void Load();
  void Update(uint32_t tick, GeoPoint position, double speedKmh);
  void SaveAtStop(double speedKmh);

  const TrApp& app_;
  TaskScheduler& scheduler_;
  UserFile file_;
  Counter current_, trip_, total_;
  double savedM_ = 0;      // This much of the total distance has been saved.
  GeoPoint lastPosition_;  // up to which the distance is counted
  uint32_t lastTick_ = 0;
  bool hasMoved_ = false;  // From then on the time counts at a standstill too.
};
