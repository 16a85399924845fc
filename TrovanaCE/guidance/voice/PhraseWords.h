// The words with which maneuvers and long distances are announced. Each is the name of a recording; the order of the
// words is the same in every language.
#pragma once

#include <string_view>

#include "VmJCore/Route/RouteHooks.h"

// What a phrase needs to know beyond its maneuver.
struct PhraseSetting {
  std::u16string_view stageWord;  // This names the distance, such as "in0300". The last announcement has none.
  double stageDistM = 0;
  bool leftTraffic = false;
};

// True when the phrase of a maneuver tells of the second one too, which may be null.
bool NamesSecond(const ManeuverNode& maneuver, const ManeuverNode* second);

// Says a maneuver, and the second one with it when the two are linked; the second may be null. The phrase is left open.
// False, and nothing is said, for a maneuver that isn't announced.
bool ComposePhrase(VoicePlayer& player, const PhraseSetting& setting, const ManeuverNode& maneuver,
                   const ManeuverNode* second);

// Says "The next turn is after 37 km" as a whole phrase.
void SayDistanceKm(VoicePlayer& player, uint32_t km);
