#include "country/Divider.h"

#include <algorithm>
#include <array>

namespace demo {

namespace {

constexpr size_t kTries = 6;
constexpr double kSteepest = 0.55;  // This is the least cosine of the angle between a new border and the inward normal.

constexpr double kExitRoom = 340;  // New borders keep this many metres away from a motorway exit.

// These are the costs of the places where a border may end. A negative cost is a bonus.
constexpr double kAtBarrier = 0.9;     // It ends at a railway, a motorway or the coast.
constexpr double kGoingOn = -0.35;     // It continues a road that comes in from the other side.
constexpr double kOverBarrier = -2.0;  // It continues a road that would otherwise end at a barrier.

}  // namespace

bool Divider::MayStart(LineKind from, const Style& style) {
  return !IsRoad(style.border.kind) || IsRoad(from) || from == LineKind::kRailway || from == LineKind::kMotorway ||
         from == LineKind::kCoast;
}

void Divider::FindPlaces(const Style& style) {
  places_.clear();
  const size_t count = sides_.size();
  const auto turnAt = [&](size_t i) {
    return Dot(Unit(outline_[i] - outline_[(i + count - 1) % count]), Unit(outline_[(i + 1) % count] - outline_[i]));
  };
  // The outline is split into runs between its corners and junctions.
  size_t runStart = 0;
  double length = 0;
  for (size_t i = 0; i < count; ++i) {
    const size_t next = (i + 1) % count;
    const LineKind kind = land_.BorderOf(sides_[i]).kind, nextKind = land_.BorderOf(sides_[next]).kind;
    length += Distance(outline_[i], outline_[next]);
    const bool isJunction = kind != nextKind || land_.RoadsAt(sides_[next]) != (IsRoad(kind) ? 2 : 0);
    if (!isJunction && turnAt(next) > 0.8 && next != 0) continue;
    if (MayStart(kind, style)) AddPlaces(runStart, i + 1, length, style);
    runStart = i + 1;
    length = 0;
    if (isJunction && turnAt(next) > 0.5 && (MayStart(kind, style) || MayStart(nextKind, style))) {
      const Vec before = Unit(outline_[next] - outline_[i]),
                after = Unit(outline_[(next + 1) % count] - outline_[next]);
      const bool isOpenEnd = !IsRoad(kind) && !IsRoad(nextKind);
      places_.push_back({next, true, isOpenEnd ? kOverBarrier : kGoingOn, outline_[next], LeftOf(Unit(before + after)),
                         swept_[i + 1]});
    }
  }
}

void Divider::AddPlaces(size_t firstSide, size_t endSide, double length, const Style& style) {
  if (length < 2 * style.gap) return;
  const int count = std::clamp(static_cast<int>(length / style.gap) - 1, 1, 9);
  double passed = 0;
  size_t side = firstSide;
  for (int i = 0; i < count; ++i) {
    const double at = style.gap + (length - 2 * style.gap) * (i + random_.Between(0.25, 0.75)) / count;
    const auto sideLength = [&] { return Distance(outline_[side], outline_[(side + 1) % outline_.size()]); };
    while (side + 1 < endSide && passed + sideLength() < at) passed += sideLength(), ++side;
    const Vec start = outline_[side], end = outline_[(side + 1) % outline_.size()];
    const Vec point = Mix(start, end, std::clamp((at - passed) / std::max(sideLength(), 1e-9), 0.05, 0.95));
    const double cost = IsRoad(land_.BorderOf(sides_[side]).kind) ? 0 : kAtBarrier;
    places_.push_back({side, false, cost, point, LeftOf(Unit(end - start)),
                       swept_[side] + Cross(start - outline_[0], point - outline_[0])});
  }
}

// Gives every pair of places a cost, and keeps the cheapest pairs as the choices.
void Divider::Weigh(const Style& style, const Vec* through) {
  choices_.clear();
  const double all = swept_.back(), size = std::sqrt(all / 2);
  for (size_t a = 0; a < places_.size(); ++a) {
    for (size_t b = a + 1; b < places_.size(); ++b) {
      const Place &from = places_[a], &to = places_[b];
      if (from.side == to.side) continue;
      // A road from coast to coast would lead nowhere.
      if (IsRoad(style.border.kind) && from.cost == kAtBarrier && to.cost == kAtBarrier) continue;
      if (style.goesOn && from.cost != kOverBarrier && to.cost != kOverBarrier) continue;
      const Vec wayIn = Unit((through ? *through : to.at) - from.at),
                wayOut = Unit((through ? *through : from.at) - to.at);
      const double squareIn = Dot(wayIn, from.inwards), squareOut = Dot(wayOut, to.inwards);
      if (squareIn < kSteepest || squareOut < kSteepest) continue;
      const double part = (to.swept - from.swept + Cross(to.at - outline_[0], from.at - outline_[0])) / all;
      const double smaller = std::min(part, 1 - part);
      if (smaller < (through || style.goesOn ? 0.04 : 0.2)) continue;
      const double length =
          through ? Distance(from.at, *through) + Distance(*through, to.at) : Distance(from.at, to.at);
      double cost = length / size + 2.5 * (0.5 - smaller) + style.square * 3 * (2 - squareIn - squareOut) +
                    random_.Unit() * style.randomness;
      if (through) cost += 2 * (1 + Dot(wayIn, wayOut));
      cost += from.cost + to.cost;
      choices_.push_back({cost, a, b});
    }
  }
  const size_t best = std::min(choices_.size(), kTries);
  std::ranges::partial_sort(choices_, choices_.begin() + static_cast<ptrdiff_t>(best), {}, &Choice::cost);
  choices_.resize(best);
}

Line Divider::Draw(const Place& from, const Place& to, const Style& style, const Vec* through) const {
  if (through) return Smooth(std::array{from.at, *through, to.at}, 40);
  const double length = Distance(from.at, to.at);
  if (!style.isWinding || length < 200) return {from.at, to.at};
  // The curve leaves each border at about a right angle.
  const Vec way = Unit(to.at - from.at);
  const Vec start = from.at + Unit(way + from.inwards) * (length * 0.3),
            end = to.at + Unit(to.inwards - way) * (length * 0.3);
  return Smooth(std::array{from.at, start, end, to.at}, 40);
}

// True when the line stays inside the face and keeps this much room from its outline.
bool Divider::IsClear(const Line& line, double room) const {
  const Vec from = line.front(), to = line.back();
  const Box box = BoxOf(line).Grown(room);
  for (const Vec exit : exits_) {
    if (box.Grown(kExitRoom).Contains(exit) && DistanceTo(line, exit) < kExitRoom) return false;
  }
  for (size_t i = 0, last = outline_.size() - 1; i < outline_.size(); last = i++) {
    const Vec a = outline_[last], b = outline_[i];
    if (!box.Touches(BoxOf(std::array{a, b}))) continue;
    const bool isAtEnd = DistanceToSegment(a, b, from) < 0.01 || DistanceToSegment(a, b, to) < 0.01;
    const bool isNearEnd = Distance(b, from) < 2 * room || Distance(b, to) < 2 * room;
    for (size_t k = 1; k < line.size(); ++k) {
      double onLine, onSide;
      if (!isAtEnd && Crossing(line[k - 1], line[k], a, b, onLine, onSide)) return false;
      if (!isNearEnd && DistanceToSegment(line[k - 1], line[k], b) < room) return false;
    }
  }
  return true;
}

uint32_t Divider::Divide(uint32_t face, const Style& style, const Vec* through) {
  land_.SidesOf(face, sides_);
  outline_.clear();
  for (const uint32_t side : sides_) outline_.push_back(land_.StartOf(side));
  swept_.assign(1, 0);
  for (size_t i = 0; i < outline_.size(); ++i) {
    const Vec a = outline_[i] - outline_[0], b = outline_[(i + 1) % outline_.size()] - outline_[0];
    swept_.push_back(swept_.back() + Cross(a, b));
  }
  FindPlaces(style);
  Weigh(style, through);
  for (const Choice& choice : choices_) {
    const Place &from = places_[choice.from], &to = places_[choice.to];
    Line line = Draw(from, to, style, through);
    if (!IsClear(line, style.gap / 3)) {
      if (line.size() == 2 || through) continue;
      line = {from.at, to.at};
      if (!IsClear(line, style.gap / 3)) continue;
    }
    const uint32_t end = to.isCorner ? sides_[to.side] : land_.Cut(sides_[to.side], to.at);
    const uint32_t start = from.isCorner ? sides_[from.side] : land_.Cut(sides_[from.side], from.at);
    return land_.Split(start, end, std::span(line).subspan(1, line.size() - 2), style.border);
  }
  return kNone;
}

}  // namespace demo
