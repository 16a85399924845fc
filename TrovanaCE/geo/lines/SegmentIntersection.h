// Where two segments meet, and how. Exact for segments shorter than a quarter of the world. Any thread may call.
#pragma once

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

// 0 when segment p and segment q don't meet, and otherwise, with odd and even telling from which side p comes:
//   1, 2  p crosses q          3, 4  p runs through q1          5, 6  through q2
//   7, 8  p1 lies inside q     9, 10 p2 lies inside q
//   11, 13  p1 is q1, q2       12, 14  p2 is q1, q2
// Segments on one line answer 0 or one of 11..32, a number of its own for each way to overlap, and leave both places
// as they were. Otherwise `at` is the nearest integer point; the exact one is given for 1 to 6.
int IntersectSegments(MapPoint p1, MapPoint p2, MapPoint q1, MapPoint q2, MapPoint& at, PointD* exact = nullptr);
