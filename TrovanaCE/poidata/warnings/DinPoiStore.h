// Keeps what the driver is warned of at the moment: the objects ahead, and of each kind the one warning that is in force.
// It decides when the car is too fast, and reads the lanes off the signs ahead.
//
// A limit is in force only while the car is at least that fast, or has just slowed down below it. Its prompt is due
// once, and again after the car has been 5 km/h slower or the limit has changed. Core thread only.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "guidance/lanes/Lanes.h"
#include "guidance/warnings/Dangers.h"

class TrDictionary;
class TrResCatalog;

struct WarnObject {
  DangerId id;
  uint16_t code = 0;
  std::u16string_view acronym = {};
  uint32_t distanceM = 0;
  uint32_t extentM = 0;                    // A sign applies to this length of road.
  std::optional<int32_t> deviationM = {};  // The object lies this far beside the route.
  bool isPassed = false;
  uint16_t speedKmh = 0;
  double turnedDeg = 0;  // It faces so far away from those who drive there.
  int reportMinute = 0;
};

class DinPoiStore final : public WarnStore, public LaneSource {
public:
  enum Kind { kSpeedLimit, kNoOvertaking, kCamera, kKindCount };
  using ActiveWarnings = std::array<std::optional<WarnObject>, kKindCount>;

  // Both outlive it.
  DinPoiStore(TrResCatalog& catalog, ObjectLayers& objects);

  void BeginCycle() override;
  void SetSpeed(double speedKmh) override { speedKmh_ = speedKmh; }
  // A negative limit means none. Others are rounded down to tens.
  void AddRoadSpeedLimit(double limitKmh) override;
  void AddAheadObject(const DangerZone& zone) override;
  void EndCycle() override;
  bool IsSpeedPromptDue() const override { return isPromptDue_; }
  bool IsChanged() const override { return isChanged_; }
  // Drops all objects ahead and all active warnings.
  void Clear();

  // The list is sorted by id, so that the objects keep their places in the panel.
  std::span<const WarnObject> GetAheadList() const { return ahead_; }
  const ActiveWarnings& GetActiveWarnings() const { return active_; }

  void AddLanes(std::vector<LaneRecord>& records) override;

private:
  struct KindEntry {
    Kind kind;
    uint16_t code;
    std::u16string_view acronym;
    uint16_t limitKmh;
    const TrDictionary* dictionary;
    int32_t node;  // This is its node in the dictionary.
  };
  struct SpeedAlarm {
    uint16_t limitKmh;
    double alarmKmh;
    bool isArmed;
  };

  void ListSigns();
  void ListCameras();
  const KindEntry* FindKind(uint16_t code) const;
  void AddLimit(WarnObject object, uint32_t limitKmh);
  void AddWarning(const WarnObject& object);
  bool IsTooFast(const KindEntry& sign) const;
  bool IsShown(const KindEntry& entry) const;
  void UpdateSpeedAlarm();
  void KeepLimitWhileSlowing();

  TrResCatalog& catalog_;
  ObjectLayers& objects_;
  std::vector<KindEntry> kinds_;
  std::vector<WarnObject> ahead_, previousAhead_;
  ActiveWarnings active_, previousActive_;
  std::optional<SpeedAlarm> alarm_;
  double speedKmh_ = 0;
  bool isPromptDue_ = false;
  bool isChanged_ = true;
  std::u16string lanesText_;  // It keeps its room, since the lanes are asked for in every frame.
};
