// What fingers do to a map view. One finger pans the map, and the point under it stays under it; near the upper and lower
// edge it turns the map, near the sides it tilts it. Let go in full swing, the map glides on. Two fingers zoom and turn.
//
// Which of these a press becomes is settled once it has moved far enough, and holds until the finger is lifted. Each step
// of one finger is drawn at once; for two fingers the caller draws. Core thread only.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"

class ParamXml;
class TrView;

class TrGestureParams {
public:
  TrGestureParams(TrView& view, const ParamXml& catalog);

  void OnMouseDown(ScreenPoint at);
  void OnMouseMove(ScreenPoint at);
  void OnMouseUp(ScreenPoint at);  // returns when the map has come to rest

  void BeginPinch();
  // The scale factor and the turn are relative to the start of the pinch. The point lies between the fingers.
  void Pinch(ScreenPoint at, double scaleFactor, double turnDeg);
  void EndPinch() { kind_ = kOver; }

  bool IsTurningOrTilting() const { return kind_ == kTurning || kind_ == kTilting; }
  // Whether the last press moved the map, and so was no tap.
  bool HasMoved() const { return moved_; }
  uint32_t LastEventTick() const { return eventTick_; }

private:
  enum Kind { kUndecided, kTurning, kTilting, kPanning, kPinching, kOver };
  // Where the finger was, and when.
  struct Mark {
    ScreenPoint at;
    uint32_t tick = 0;
  };

  // Each of these applies one movement of the finger, and returns false when it changed nothing.
  bool Turn(ScreenPoint at);
  bool Tilt(ScreenPoint at);
  bool Pan(ScreenPoint at);
  void DragTo(ScreenPoint at);
  GeoPoint CentreFor(ScreenPoint at) const;
  void Flatten(ScreenPoint at, GeoPoint centre);

  void Follow(ScreenPoint at);
  void Glide();

  TrView& view_;
  const double thresholdMm_;
  const int strip_;  // pixels
  const double speedFactor_;
  const double maxSpeed_;  // pixels per ms, as all speeds
  const double minSpeed_;
  const uint32_t minWay_;  // pixels
  const double fading_;    // of the speed, in each ms
  const double minPinch_;
  const double maxPinch_;

  Kind kind_ = kOver;
  bool moved_ = false;
  uint32_t eventTick_ = 0;
  ScreenPoint last_;  // where the next step begins
  MapPoint grabbed_;  // what lies under the finger
  Mark way_[3];       // of late, the newest first

  uint32_t pinchScale_ = 0;
  double pinchRotationDeg_ = 0;
};
