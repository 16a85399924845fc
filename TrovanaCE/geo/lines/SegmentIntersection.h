// Where two segments meet, and how. Exact for segments shorter than a quarter of the world. Any thread may call.
#pragma once

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

// How segment p, from p1 to p2, meets segment q. Left and right are those of q, with y growing north. Of segments on one
// line the answer is kNone, one of those for a shared end, or a number from 15 to 32, one for each way to overlap.
enum class SegmentMeeting {
  kNone = 0,
  kCrossesFromLeft = 1,
  kCrossesFromRight = 2,
  kThroughStartFromLeft = 3,  // p runs through q1
  kThroughStartFromRight = 4,
  kThroughEndFromLeft = 5,  // and here through q2
  kThroughEndFromRight = 6,
  kLeavesToRight = 7,  // p1 lies inside q
  kLeavesToLeft = 8,
  kArrivesFromLeft = 9,  // p2 lies inside q
  kArrivesFromRight = 10,
  kStartIsStart = 11,  // p1 is q1
  kEndIsStart = 12,    // p2 is q1
  kStartIsEnd = 13,
  kEndIsEnd = 14,
};

// `at` is the integer point nearest to the place, and the exact one is given for the first six. Segments on one line leave
// both as they were.
SegmentMeeting IntersectSegments(MapPoint p1, MapPoint p2, MapPoint q1, MapPoint q2, MapPoint& at,
                                 PointD* exact = nullptr);
