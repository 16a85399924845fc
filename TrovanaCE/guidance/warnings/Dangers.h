// What the search for dangers is fed with and what it reports: signs, cameras and places of the maps, and the road events
// that other drivers report. Directions are degrees, clockwise from north. Core thread only.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string_view>

#include "mapdata/objects/ObjectLayers.h"

// Identifies an object for as long as it exists. The highest 16 bits are the layer of a map's object, or the kind of a
// report. The next 16 are its chart.
struct DangerId {
  static constexpr uint32_t kLastReportKind = 32;

  static DangerId Of(uint32_t layerOrKind, int chart, uint32_t number) {
    return {uint64_t{layerOrKind} << 48 | uint64_t{static_cast<uint16_t>(chart)} << 32 | number};
  }
  static DangerId Of(const ObjectRef& ref) { return Of(static_cast<uint32_t>(ref.layer), ref.chart, ref.object); }

  bool IsReport() const { return ReportKind() <= kLastReportKind; }
  uint32_t ReportKind() const { return static_cast<uint32_t>(bits >> 48); }

  bool IsSign() const { return Layer() == ObjectLayer::kSigns || Layer() == ObjectLayer::kOwnSigns; }
  bool IsCamera() const { return Layer() == ObjectLayer::kCameras || Layer() == ObjectLayer::kOwnCameras; }
  ObjectLayer Layer() const { return static_cast<ObjectLayer>(bits >> 48); }
  ObjectRef Ref() const { return {Layer(), static_cast<int16_t>(bits >> 32), static_cast<ObjectHandle>(bits)}; }

  auto operator<=>(const DangerId&) const = default;

  uint64_t bits = 0;
};

// The dictionary flag of classes that are announced early and with their distance.
constexpr uint32_t kFlagWithDistance = 0x100;
// Above this speed everything is looked for twice as far ahead.
constexpr double kFastKmh = 80;
inline double LookAheadDistance(double speedKmh) { return speedKmh > kFastKmh ? 4000 : 2000; }

// Where an object faces, and how far it reaches there. A sign has one side; the distance of its second side is the length
// of road on which it holds.
struct DangerSide {
  std::optional<int32_t> directionDeg = {};
  std::optional<int32_t> distanceM = {};
};

struct DangerTraits {
  enum CameraType : uint8_t { kByClass, kCone, kCorridor };

  uint16_t code = 0xFFFF;
  std::u16string_view acronym = {};  // It lies in the dictionary.
  uint32_t flags = 0;                // These are its class's flags in the dictionary.
  std::array<DangerSide, 2> sides = {};
  uint16_t speedKmh = 0;
  uint8_t cameraType = kByClass;
  int reportMinute = 0;  // of the day, in UTC, at which a road event was reported
};

class jDangerSource {
public:
  struct Query {
    MapPoint position;
    double cosLat = 1;
    double speedKmh = 0;
    MapRect box;         // It spans the search radius around the position.
    MapRect reportsBox;  // It is twice as wide, since a fast car hears of some reports earlier.
  };

  virtual ~jDangerSource() = default;
  // Starts a query. False when it has no objects.
  virtual bool Begin(const Query& query) = 0;
  virtual bool Next(DangerId& id, MapPoint& point) = 0;
  // Returns the traits of the object that Next gave last. It is called only for objects that are new to the search.
  virtual DangerTraits Record() = 0;
};

// An object that the car is approaching, or a sign that still holds.
struct DangerZone {
  DangerId id;
  uint16_t code = 0;
  std::u16string_view acronym = {};
  // It is the distance to the object, along the route if there is one, or the distance driven once the zone has started.
  double distanceM = 0;
  double lengthM = 0;  // A sign applies to this length of road.
  uint16_t speedKmh = 0;
  std::optional<int32_t> routeOffsetM = {};  // The object lies this far beside the route.
  double turnedDeg = 0;                      // It faces so far away from those who drive there.
  int reportMinute = 0;
  bool isPassed = false;
  bool hasStarted = false;
  MapPoint lastPoint = {};  // The distance is measured from here.
  uint32_t roadId = 0;
};

// Keeps what is in force and decides when the car is too fast. For each fix these are called in their order.
class WarnStore {
public:
  virtual ~WarnStore() = default;
  virtual void BeginCycle() = 0;
  virtual void SetSpeed(double speedKmh) = 0;
  virtual void AddRoadSpeedLimit(double limitKmh) = 0;
  virtual void AddAheadObject(const DangerZone& zone) = 0;
  virtual void EndCycle() = 0;
  virtual bool IsSpeedPromptDue() const = 0;
  // True when the last cycle changed what there is to see.
  virtual bool IsChanged() const = 0;
};
