#include "LibMain/host/Pinch.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "core/CoreContext.h"

void Pinch::Begin() {
  length_ = 0;
  AddSystemMessage(SystemMessageId::kGestInit, 1);
}

void Pinch::Move(ScreenPoint a, ScreenPoint b) {
  const double x = b.x - a.x, y = b.y - a.y;
  const double length = std::max(std::hypot(x, y), 1.0), angle = std::atan2(y, x);
  if (length_ == 0) {
    length_ = length;
    angle_ = angle;
  }
  // Spreading the fingers zooms in, and turning them clockwise turns the map's north with them.
  SystemMessage change{.id = SystemMessageId::kGestChange, .p = {(a.x + b.x) / 2, (a.y + b.y) / 2}};
  change.SetDouble(5, length_ / length);
  change.SetDouble(7, (angle_ - angle) * kDegPerRad);
  AddSystemMessage(std::move(change));
}

void Pinch::End() { AddSystemMessage(SystemMessageId::kGestInit, 0); }
