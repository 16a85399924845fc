// Story steps that send GPS fixes and read the voice prompts.
//
//   Drive(story, {{46.5, -14}, {46.51, -14}});
//   EXPECT_EQ(Spoken(story), std::vector<std::string>{"in0300 turnleft"});
#pragma once

#include "support/Story.h"

class jRouteAccess;

// The receiver sends one fix, which takes no time. Its clock is the device's.
void Fix(Story& story, GeoPoint position, double speedKmh = 0, double courseDeg = 0);
// The receiver sends a fix each second while the car drives along the line, from a standstill to a standstill.
void Drive(Story& story, const std::vector<GeoPoint>& line, double limitKmh = 50);
// The same along the route that is in force, to its finish or for so many seconds.
void DriveRoute(Story& story, const jRouteAccess& route, size_t maxSeconds = SIZE_MAX);

// Returns the phrases spoken since the last call, with blanks between their words, and removes them from the host
// commands.
std::vector<std::string> Spoken(Story& story);
