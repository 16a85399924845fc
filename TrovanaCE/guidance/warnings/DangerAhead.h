// Decides, fix by fix, which objects lie ahead of the car, and when the car enters and leaves their zones.
//
// With a route, objects are measured along it and count only in its corridor. Without one they count in a cone or a strip in
// front of the car, or in front of the object. Nothing is allocated once the lists have their size. Core thread only.
#pragma once

#include <span>
#include <vector>

#include "guidance/warnings/Dangers.h"

class jRouteAhead;

struct DangerHit {
  // These special distances report a change of state instead.
  static constexpr double kLeft = -1;
  static constexpr double kTooFar = -2;
  static constexpr double kEntered = -3;  // The first hit never has it, but tells its distance.

  DangerId id;
  double distanceM = 0;
  uint16_t code = 0;
};

class jDangerAhead {
public:
  // Sources outlive the search, or the next ClearSources.
  void AddSource(jDangerSource& source) { sources_.push_back(&source); }
  void ClearSources() { sources_.clear(); }

  // The values are capped at 50 m and 1000 m.
  void SetRange(double minDistanceM, double radiusM);
  double GetRadius() const { return radiusM_; }
  // Sets by how much the car's direction may differ from the one that an object is meant for. 0 is ignored.
  void SetAngleTolerance(double degrees);
  double GetAngleTolerance() const { return angleToleranceDeg_; }
  // Reports of these kinds count in twice the radius for a fast car.
  void SetWideCodes(std::vector<uint16_t> codes) { wideCodes_ = std::move(codes); }
  // Objects of these classes must lie right on the route.
  void SetCorridorCodes(std::vector<uint16_t> codes) { corridorCodes_ = std::move(codes); }
  // Forgets all objects with their zones.
  void Reset();

  // True when the car has moved or turned enough since the last evaluation.
  bool NeedsUpdate(MapPoint position, double courseDeg) const;
  // Sets the street under the car, which ends the zones of the signs of other streets.
  void SetRoad(uint32_t roadId);
  // The route is null when there is none. The hits are sorted by their distances, and hold until the next call.
  std::span<const DangerHit> Evaluate(MapPoint position, double courseDeg, double speedKmh, jRouteAhead* route);
  std::span<const DangerZone> GetZones() const { return zones_; }

private:
  struct Candidate {
    DangerId id;
    MapPoint point;
    DangerTraits traits;

    // The current evaluation sets these.
    bool isListed = true;  // Its source has listed it.
    bool isOnRouteAhead = false;
    double distanceM = 0;
    double headingDeg = 0;  // This is the car's heading when it gets there.
    std::optional<int32_t> routeOffsetM = {};

    bool isInside[2] = {};  // The car is inside the zone of this side.
    bool isAnnounced = false;
    bool hasLeft = false;  // It starts afresh at the next evaluation.
  };
  enum class CameraRule { kCamera, kTwoSidedSign };

  void Gather(const jRouteAhead* route);
  void AccumulateZones();
  bool Measure(Candidate& candidate, jRouteAhead* route);
  void ApplyRule(Candidate& candidate);
  void RankHits();

  void GenericZone(Candidate& candidate, double rangeM);
  void SpeedCameraZone(Candidate& candidate, CameraRule rule);
  bool IsWatched(const Candidate& camera, int side, double reachM, CameraRule rule) const;
  void TrafficSignZone(Candidate& sign);
  double TriggerDistance(const Candidate& sign) const;
  bool IsSignAhead(const Candidate& sign) const;
  bool HasJustPassed(const Candidate& sign) const;
  void FollowPassedSign(Candidate& sign, DangerZone& zone);

  bool IsSameDirection(double a, double b) const;
  bool IsOppositeDirection(double a, double b) const;
  DangerZone* FindZone(DangerId id);
  DangerZone& FindOrAddZone(const Candidate& candidate);
  void Leave(Candidate& candidate);
  void AddHit(const Candidate& candidate, double distanceM);

  std::vector<jDangerSource*> sources_;
  std::vector<Candidate> candidates_;  // They are sorted by id.
  std::vector<DangerHit> hits_;
  std::vector<DangerZone> zones_;

  double minDistanceM_ = 0;
  double radiusM_ = 0;
  double angleToleranceDeg_ = 45;
  std::vector<uint16_t> wideCodes_;
  std::vector<uint16_t> corridorCodes_;

  // These are the inputs of the last evaluation.
  MapPoint position_;
  double cosLat_ = 1;
  double courseDeg_ = 0;
  double speedKmh_ = 0;
  uint32_t roadId_ = 0;
  bool isAlongRoute_ = false;
  bool needsUpdate_ = true;
};
