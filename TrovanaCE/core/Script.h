// Scripts by which other programs steer the map: "trcmd view 48.2 16.3 0 45 5000", "trcmd setroute 2 ...", "trcmd hide".
//
// A script becomes a block of records, each of them a type and its size in 32 bits, this head included, and its numbers
// as doubles. Other programs may also send such blocks ready made.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

enum ScriptRecord : uint32_t {
  kScriptView = 1,        // latitude, longitude, rotation, tilt and scale as doubles
  kScriptRouteQuery = 2,  // an id, a flag, and the start and the finish as doubles
  kScriptRouteReply = 3,
  kScriptSetRoute = 4,  // a count, then a pair of doubles for each point
  kScriptDelRoute = 5,
  kScriptShow = 6,
  kScriptHide = 7,
  kScriptSpeech = 8,  // 1 without phrases, their count, eight offsets from the record's start, the phrases in UTF-16
  kScriptEnd = 0xFFFFFFFF,
};

using ScriptCommandBlock = std::vector<uint8_t>;

// In the order of the text, at most 31. A route without points, or with more than 256, is left out. Empty when the text
// isn't a script, or when numbers are missing in it: half a script would leave the map in a state that nobody asked for.
ScriptCommandBlock BuildScriptCommands(std::u16string_view text);
