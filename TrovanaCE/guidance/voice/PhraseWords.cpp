#include "guidance/voice/PhraseWords.h"

#include "TrUtils/text/Strings.h"
#include "guidance/maneuvers/CloseManeuvers.h"

using namespace maneuvers;
using enum ManeuverType;

namespace {

// Empty when there is nothing to say.
using Word = std::u16string_view;

constexpr struct ObjectWords {
  uint32_t code;
  Word to, after, before;
} kObjectWords[] = {
    {0, u"", u"", u""},
    {kSideRoad, u"tosideway", u"", u""},
    {kBridge, u"tobridge", u"afterbridge", u"beforebridge"},
    {kTunnel, u"totunnel", u"", u""},
    {kUnderBridge, u"underbridge", u"afterbridge", u"beforebridge"},
    {kViaduct, u"tobridge", u"afterviaduct", u"beforeviaduct"},
    {kUnderViaduct, u"underviaduct", u"afterviaduct", u"beforeviaduct"},
    {kCrossing, u"tocrossing", u"aftercrossing", u"beforecrossing"},
    {kFuel, u"tofuel", u"", u""},
    {kParking, u"toparking", u"", u""},
    {kQuay, u"toquay", u"", u""},
    {kBridgeQuay, u"toquay", u"afterbridge", u"beforebridge"},
    {kHighway, u"highwayentry", u"", u""},
    {kYard, u"toyard", u"", u""},
};

const ObjectWords& WordsOf(uint32_t code) {
  for (const ObjectWords& words : kObjectWords) {
    if (words.code == code) return words;
  }
  return kObjectWords[0];
}

Word EndWord(RouteEndKind kind) {
  constexpr Word kWords[] = {u"finish", u"stop", u"mapchange"};
  return kind <= RouteEndKind::kBorder ? kWords[static_cast<size_t>(kind)] : Word();
}

Word TypeWord(const PhraseSetting& setting, const ManeuverNode& maneuver) {
  const bool left = maneuver.left;
  switch (maneuver.type) {
    case kKeepCentre:
      return u"keepcenter";
    case kTurn:
    case kSharpTurn:
      return left ? u"turnleft" : u"turnright";
    case kKeepSide:
    case kKeepOtherSide:
      return GoesLeft(maneuver) ? u"keepleft" : u"keepright";
    case kUturn:  // A U-turn across the oncoming traffic is the usual one, so its side isn't named.
      return left != setting.leftTraffic ? u"uturn" : left ? u"uturnleft" : u"uturnright";
    case kTurnBack:
      return u"uturnasap";
    case kRoundabout:
      return left ? u"exitleft" : u"exit";
    case kEnd:
      return EndWord(maneuver.endOf->finishKind);
    default:
      return {};
  }
}

Word OrdinalWord(uint32_t number) {
  return number >= 1 && number <= 9 ? Word(u"123456789").substr(number - 1, 1) : u"";
}

Word CountWord(const PhraseSetting& setting, const ManeuverNode& maneuver) {
  if (maneuver.type == kSharpTurn) return u"rapid";
  if (maneuver.type == kRoundabout) return OrdinalWord(maneuver.count);
  // On a bridge the junctions are counted, and those before the last one lie behind the car at the end. Elsewhere it is the
  // roads of one junction. "Second keep left" means nothing to a driver.
  const bool isOnBridge = maneuver.edge.kind == kBridge || maneuver.edge.kind == kViaduct;
  const bool hasPassedOthers = isOnBridge && setting.stageDistM < 1 && maneuver.markDistance > 0;
  return hasPassedOthers || IsKeep(maneuver.type) ? Word() : OrdinalWord(maneuver.count);
}

Word ToWord(const ManeuverNode& maneuver) {
  if (maneuver.objectAt == kHighway && maneuver.objectTo == kRamp) return u"highwayexit";
  return WordsOf(maneuver.objectTo == 0 || maneuver.objectTo == kRamp ? maneuver.objectAhead : maneuver.objectTo).to;
}

Word GapWord(double metres) {
  if (metres < kNearM || metres > kThenM) return {};
  return metres < 120 ? u"in0100" : metres < 170 ? u"in0150" : u"in0200";
}

Word CombinedWord(const ManeuverNode& first, const ManeuverNode& second) {
  if (first.left) return second.left ? u"leftagainleft" : u"leftthenright";
  return second.left ? u"rightthenleft" : u"rightagainright";
}

struct Phrase {
  VoicePlayer& player;
  const PhraseSetting& setting;

  void Say(Word word) const {
    if (!word.empty()) player.Say(word, true);
  }
  void SayManeuver(const ManeuverNode& maneuver) const {
    if (maneuver.type == kRoundabout) Say(u"cycle");
    Say(CountWord(setting, maneuver));
    Say(TypeWord(setting, maneuver));
    // Who turns round comes back along the road that he is on.
    if (maneuver.type != kTurnBack) SayRoads(maneuver);
  }
  void SayRoads(const ManeuverNode& maneuver) const {
    if (!setting.stageWord.empty()) {
      Say(WordsOf(maneuver.objectAt).after);
      Say(WordsOf(maneuver.landmark).before);
    }
    if (maneuver.objectAt == kSideRoad) Say(u"fromsideway");
    if (maneuver.objectAt == kYard) Say(u"fromyard");
    Say(ToWord(maneuver));
    if (maneuver.oneway) Say(u"toonewayroad");
  }
};

}  // namespace

bool NamesSecond(const ManeuverNode& maneuver, const ManeuverNode* second) {
  return second && (maneuver.combined || (maneuver.then && maneuver.type != kRoundabout && second->announce));
}

bool ComposePhrase(VoicePlayer& player, const PhraseSetting& setting, const ManeuverNode& maneuver,
                   const ManeuverNode* second) {
  if (!maneuver.announce) return false;
  const Phrase phrase = {player, setting};
  phrase.Say(setting.stageWord);
  if (maneuver.combined && second) {
    phrase.Say(CombinedWord(maneuver, *second));
    phrase.SayRoads(*second);
    return true;
  }
  phrase.SayManeuver(maneuver);
  if (NamesSecond(maneuver, second)) {
    phrase.Say(u"then");
    if (!maneuver.near) phrase.Say(GapWord(maneuver.next->distToManeuver));
    phrase.SayManeuver(*second);
  }
  return true;
}

void SayDistanceKm(VoicePlayer& player, uint32_t km) {
  const auto sayNumber = [&](uint32_t number) {
    if (number != 0) player.Say(u'd' + UIntToWcs(number), true);
  };
  player.Say(u"nearestturnafter", true);
  constexpr uint32_t kFarAwayKm = 600;  // The voices have no recordings for greater numbers.
  if (km >= kFarAwayKm) {
    player.Say(u"d600faraway", true);
  } else {
    const uint32_t last = km % 100 < 20 ? km % 100 : km % 10;  // The numbers up to 19 have words of their own.
    sayNumber(km / 100 * 100);
    sayNumber(km % 100 - last);
    sayNumber(last);
    player.Say(last == 1 ? u"km" : last >= 2 && last <= 4 ? u"km-a" : u"km-ov", true);
  }
  player.Say({}, false);
}
