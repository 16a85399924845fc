#include "geo/lines/SegmentIntersection.h"

#include <cstdint>
#include <cstdlib>

#include "TrUtils/NumCast.h"

namespace {

using enum SegmentMeeting;

// Where a point lies that is on q's line. The order is the one of kOverlap.
enum OnLine { kBeyondEnd, kBeforeStart, kInside, kAtStart, kAtEnd, kOff };

constexpr uint8_t kSameWay = 21;
constexpr uint8_t kOtherWay = 31;
constexpr uint8_t kOverlap[5][5] = {  // by the places of p1 and p2
    {0, 26, 32, 29, 14},
    {17, 0, 15, 12, 16},
    {23, 24, kSameWay, 27, 22},
    {20, 11, 18, 12, 19},
    {13, 25, 30, 28, 14}};

struct Vector {
  int64_t x;
  int64_t y;
};

Vector operator-(MapPoint a, MapPoint b) { return {int64_t{a.x} - b.x, int64_t{a.y} - b.y}; }

// Wraps for segments across half the world, which have no meaning here but may come out of a damaged chart.
int64_t Wrapped(uint64_t value) { return static_cast<int64_t>(value); }
int64_t Cross(Vector a, Vector b) {
  return Wrapped(static_cast<uint64_t>(a.x) * static_cast<uint64_t>(b.y) -
                 static_cast<uint64_t>(a.y) * static_cast<uint64_t>(b.x));
}

OnLine PlaceOn(MapPoint p, MapPoint q1, MapPoint q2, OnLine ifSinglePoint) {
  if (q1 == q2) return p == q1 ? ifSinglePoint : kOff;
  if (p == q1) return kAtStart;
  if (p == q2) return kAtEnd;
  const Vector along = q2 - q1;
  const Vector place = p - q1;
  int64_t length = along.x, distance = place.x;
  if (length == 0) {
    length = along.y;
    distance = place.y;
  }
  if (length < 0) {
    length = -length;
    distance = -distance;
  }
  return distance < 0 ? kBeforeStart : distance > length ? kBeyondEnd : kInside;
}

SegmentMeeting OverlapOnLine(MapPoint p1, MapPoint p2, MapPoint q1, MapPoint q2) {
  const OnLine first = PlaceOn(p1, q1, q2, kAtStart);
  const OnLine second = PlaceOn(p2, q1, q2, kAtEnd);
  if (first == kOff || second == kOff) return kNone;
  if (first != kInside || second != kInside) return SegmentMeeting{kOverlap[first][second]};
  const Vector along = q2 - q1;
  const Vector a = p1 - q1, b = p2 - q1;
  const bool byY = std::abs(along.x) < std::abs(along.y);
  const bool isSameWay = byY ? std::abs(a.y) <= std::abs(b.y) : std::abs(a.x) <= std::abs(b.x);
  return SegmentMeeting{isSameWay ? kSameWay : kOtherWay};
}

// One end of p lies on q's line: returns the answer for an end inside q, at q1 or at q2.
SegmentMeeting MeetingAtEnd(MapPoint end, MapPoint q1, MapPoint q2, SegmentMeeting inside, SegmentMeeting atStart,
                            SegmentMeeting atEnd) {
  switch (PlaceOn(end, q1, q2, kAtStart)) {
    case kInside:
      return inside;
    case kAtStart:
      return atStart;
    case kAtEnd:
      return atEnd;
    default:
      return kNone;
  }
}

void SetPlace(MapPoint place, MapPoint& at, PointD* exact) {
  at = place;
  if (exact) *exact = {static_cast<double>(place.x), static_cast<double>(place.y)};
}

}  // namespace

SegmentMeeting IntersectSegments(MapPoint p1, MapPoint p2, MapPoint q1, MapPoint q2, MapPoint& at, PointD* exact) {
  int64_t side1 = Cross(p1 - q1, q2 - q1);
  const int64_t side2 = Cross(p2 - q1, q2 - q1);
  if (side1 == 0 && side2 == 0) return OverlapOnLine(p1, p2, q1, q2);
  if (side2 == 0) {
    at = p2;
    return MeetingAtEnd(p2, q1, q2, side1 < 0 ? kArrivesFromLeft : kArrivesFromRight, kEndIsStart, kEndIsEnd);
  }
  if (side1 == 0) {
    at = p1;
    return MeetingAtEnd(p1, q1, q2, side2 < 0 ? kLeavesToLeft : kLeavesToRight, kStartIsStart, kStartIsEnd);
  }
  if ((side1 < 0) == (side2 < 0)) return kNone;

  const bool fromRight = side1 > 0;
  int64_t whole = Wrapped(static_cast<uint64_t>(side1) - static_cast<uint64_t>(side2));
  int64_t alongQ = Cross(p1 - q1, p2 - q1);
  if (!fromRight) {
    side1 = Wrapped(-static_cast<uint64_t>(side1));
    whole = Wrapped(-static_cast<uint64_t>(whole));
    alongQ = Wrapped(-static_cast<uint64_t>(alongQ));
  }
  if (side1 > whole || alongQ < 0 || alongQ > whole) return kNone;
  if (alongQ == 0) {
    SetPlace(q1, at, exact);
    return fromRight ? kThroughStartFromRight : kThroughStartFromLeft;
  }
  if (alongQ == whole) {
    SetPlace(q2, at, exact);
    return fromRight ? kThroughEndFromRight : kThroughEndFromLeft;
  }
  const double t = static_cast<double>(side1) / static_cast<double>(whole);
  const Vector p = p2 - p1;
  const PointD place = {p1.x + static_cast<double>(p.x) * t, p1.y + static_cast<double>(p.y) * t};
  at = {RoundCast<int32_t>(place.x), RoundCast<int32_t>(place.y)};
  if (exact) *exact = place;
  return fromRight ? kCrossesFromRight : kCrossesFromLeft;
}
