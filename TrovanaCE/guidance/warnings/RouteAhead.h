// The stretch of the route that lies ahead of the car, as a corridor in which objects can be looked up.
//
// It grows at its far end and shrinks at the car. An object is compared only with the pieces of the stretches that it lies
// near, and with each of them once, however often it is asked for. Core thread only.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "guidance/warnings/Dangers.h"

class jRouteManager;
struct jRouteRecord;

class jRouteAhead {
public:
  // A segment of the route's line.
  struct Segment {
    uint32_t record = 0;
    uint32_t point = 0;
    auto operator<=>(const Segment&) const = default;
  };
  struct Location {
    double alongM = 0;  // It is measured from the car, and is negative behind it.
    double directionDeg = 0;
    double lateralM = 0;  // It is positive on the right.
  };

  // False while the car isn't on the route.
  bool IsReady() const { return carM_.has_value(); }
  void SetWidth(uint32_t metres);
  void Update(const jRouteManager& routes, double lookAheadM);
  // A changed route number means a new route. The car has driven `fraction` of its segment.
  void Update(std::span<const jRouteRecord> route, uint32_t routeNumber, Segment car, double fraction,
              double lookAheadM);
  // Returns nothing for an object outside the corridor, and for every object while the car isn't on the route.
  std::optional<Location> Locate(DangerId id, MapPoint point);
  // A quick test: where it is false, Locate finds nothing.
  bool IsNear(MapPoint point) const;

private:
  struct Piece {
    MapRect box;  // It bounds the piece's part of the corridor.
    Segment segment;
    MapPoint from;
    double cosLat;
    double east, north;  // This is its direction as a unit vector.
    double lengthM;
    double startM;  // It is measured from the start of the first piece that was made.
  };
  // A run of pieces. Here and below, pieces are counted from the first that was made.
  struct Stretch {
    MapRect box;  // It lies around the boxes of the pieces.
    double startM;
    size_t first, end;
  };
  // The cached result for one object.
  struct Known {
    DangerId id;
    size_t piece = 0;  // It lies on this piece, or else this is the next piece to try.
    bool isFound = false;
    bool isWanted = true;  // Somebody asked for it since the last update.
    Location onPiece = {};
  };

  void Clear(Segment start);
  void Advance(Segment car);
  void Extend(std::span<const jRouteRecord> route, double untilM);
  void AddPiece(Segment segment, MapPoint from, MapPoint to);
  void Search(Known& known, MapPoint point) const;
  void LookBehindTurn(Known& known, MapPoint point) const;
  std::optional<Location> LocateOn(const Piece& piece, MapPoint point) const;

  std::vector<Piece> pieces_;
  std::vector<Stretch> stretches_;
  MapRect box_ = kNoBounds;   // It lies around all stretches.
  std::vector<Known> known_;  // They are sorted by id.
  size_t dropped_ = 0;        // This many pieces have been dropped behind the car.
  double halfWidthM_ = 50;
  std::optional<uint32_t> routeNumber_;
  Segment car_;
  Segment next_;  // This is the first segment that has no piece yet.
  double endM_ = 0;
  bool isWhole_ = false;  // The route has no more pieces.
  std::optional<double> carM_;
};
