// Makes sure that the words for a junction lead a driver who sees the roads there, and knows neither the map nor the route.
//
// He takes each word for the road that it fits best. Told nothing, he goes on as straight as he can, and rather on his own
// street than on a lesser road. "Keep right" is the outermost of the roads ahead, and "turn right" the one nearest to a right
// angle.
#pragma once

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// Keeps the maneuver of the node when its words mean the chosen road, and gives it the plainest that do otherwise. Also counts
// the roads of a turn: "second, turn right".
void ChooseClearWords(ManeuverNode& node);
// True when a driver who hears these words takes the chosen road.
bool MeanChosenRoad(ManeuverType words, const ManeuverNode& node);
// True for a turn that is told as a sharp one, because nobody looks so far back for "turn right".
bool PointsBack(const ManeuverNode& node);

}  // namespace maneuvers
