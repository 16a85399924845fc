// What came of the last attempt to route through the route points.
#pragma once

enum class RouteOutcome {
  kNotTried,  // there is no destination, or no place to start from yet
  kWhole,
  kPartial,  // a leg, or a piece of one, is missing from the route
  kNoWay,
};
