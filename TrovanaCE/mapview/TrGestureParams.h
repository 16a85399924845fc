// What fingers do to a map view. One finger pans the map, and the point under it stays under it; near the upper and lower
// edge it turns the map, near the sides it tilts it. Let go in full swing, the map glides on. Two fingers zoom and turn.
//
// Which of these a press becomes is settled once it has moved far enough, and holds until the finger is lifted. Every
// step is drawn at once, but for two fingers, whose caller draws. Core thread only.
#pragma once

#include <array>
#include <cstdint>

#include "TrUtils/MapTypes.h"

class ParamXml;
class TrView;

class TrGestureParams {
public:
  TrGestureParams(TrView& view, const ParamXml& catalog);

  void OnMouseDown(ScreenPoint at);
  void OnMouseMove(ScreenPoint at);
  // Glides before it returns.
  void OnMouseUp(ScreenPoint at);

  void BeginPinch();
  // Both since the beginning; the point lies between the fingers.
  void Pinch(ScreenPoint at, double scaleFactor, double turnDeg);
  void EndPinch();

  // Whether the last press has moved the map, and so was no tap.
  bool HasMoved() const { return moved_; }
  bool IsPinching() const { return kind_ == kPinching; }
  uint32_t LastEventTick() const { return eventTick_; }
  // Otherwise panning flattens the view.
  void SetKeepPitch(bool keep) { keepPitch_ = keep; }
  bool KeepsPitch() const { return keepPitch_; }

private:
  enum Kind { kUndecided, kTurning, kTilting, kPanning, kPinching, kOver };
  // Where the finger was, and when.
  struct Mark {
    ScreenPoint at;
    uint32_t tick = 0;
  };

  Kind Decide(ScreenPoint at) const;
  bool Turn(ScreenPoint at);
  bool Tilt(ScreenPoint at);
  bool Pan(ScreenPoint at);
  bool DragTo(ScreenPoint at);
  void MeasureSpeed(Mark now);
  void Glide();

  TrView& view_;
  bool keepPitch_ = true;

  Kind kind_ = kOver;
  bool moved_ = false;
  uint32_t eventTick_ = 0;
  ScreenPoint last_;   // what the next step counts from
  MapPoint grabbed_;   // what lies under the finger
};
