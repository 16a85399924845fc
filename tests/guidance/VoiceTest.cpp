#include <gtest/gtest.h>

#include "core/HostCommandQueue.h"
#include "guidance/maneuvers/ManeuverContext.h"
#include "guidance/voice/VoicePrompts.h"
#include "mapdata/packages/PackageManager.h"
#include "support/Navigator.h"
#include "support/TempDevice.h"
#include "support/TestPackage.h"

namespace {

// Each phrase with the distance at which it is said, for a car that comes steadily closer.
std::string Approach(const ManeuverNode& maneuver, int fromM, double speedKmh, VoiceAnnouncer::Warnings warnings = {}) {
  Phrases phrases;
  VoiceAnnouncer announcer;
  announcer.SetPlayer(&phrases);
  announcer.SetWarnings(warnings);
  announcer.SetManeuvers(maneuver, nullptr, fromM, 1000);
  std::string text;
  for (int left = fromM; left > 0; --left) {
    announcer.Update(left, speedKmh, 1000 + static_cast<uint32_t>((fromM - left) * 3600 / speedKmh));
    for (const std::string& phrase : std::exchange(phrases.said, {}))
      text += std::to_string(left) + ": " + phrase + "; ";
  }
  return text;
}

std::vector<std::string> TakeCommands() {
  std::vector<std::string> commands;
  while (const auto command = PopHostCommand()) commands.push_back(*command);
  return commands;
}

}  // namespace

TEST(VoiceTest, StagesFollowDistanceAndSpeed) {
  ManeuverNode turn;
  turn.edge.element = 1;
  turn.type = ManeuverType::kTurn;
  EXPECT_EQ(Approach(turn, 1200, 59), "550: in0500 turnright; 200: in0150 turnright; 65: turnright; ");
  EXPECT_EQ(Approach(turn, 1200, 130, {.shortDistance = false}),
            "1108: in1000 turnright; 608: in0500 turnright; 144: turnright; ");
  // On a fast road the last word waits for the pause behind the one before.
  EXPECT_EQ(Approach(turn, 700, 120), "600: in0500 turnright; 250: in0150 turnright; 116: turnright; ");
  EXPECT_EQ(Approach(turn, 300, 30), "300: in0250 turnright; 50: turnright; ");
  EXPECT_EQ(Approach(turn, 200, 36, {.finalLeadSec = 25}), "110: turnright; ");
  turn.markDistance = 301;
  turn.count = 2;
  EXPECT_EQ(Approach(turn, 800, 30), "300: in0250 2 turnright; 50: 2 turnright; ");
  turn.edge.kind = maneuvers::kBridge;  // where junctions are counted, not roads
  EXPECT_EQ(Approach(turn, 800, 30), "300: in0250 2 turnright; 50: turnright; ");
  turn = {.edge = turn.edge, .branches = {}, .type = ManeuverType::kTurnBack};
  turn.objectAhead = maneuvers::kBridge;
  EXPECT_EQ(Approach(turn, 800, 30), "800: uturnasap; 550: in0500 uturnasap; 200: in0150 uturnasap; 50: uturnasap; ");
  EXPECT_EQ(Approach(turn, 200, 30), "200: uturnasap; ");
}

TEST(VoiceTest, AStageThatWasPassedWithoutASignalIsNotMadeUpFor) {
  ManeuverNode turn;
  turn.edge.element = 1;
  turn.type = ManeuverType::kTurn;
  const std::pair<int, std::vector<std::string>> cases[] = {
      {700, {"in0500 turnright", "in0150 turnright", "turnright"}},
      {240, {"in0200 turnright", "turnright"}},
      {90, {"turnright"}},
  };
  for (const auto& [foundAgainM, expected] : cases) {
    Phrases phrases;
    VoiceAnnouncer announcer;
    announcer.SetPlayer(&phrases);
    announcer.SetManeuvers(turn, nullptr, 2000, 1000);
    for (int left = foundAgainM; left > 0; --left) announcer.Update(left, 100, 200'000 - 36 * left);
    EXPECT_EQ(phrases.said, expected) << foundAgainM;
  }
}

TEST(VoiceTest, KilometresAreNotNamedWhenLessThanTwoAreLeft) {
  const ManeuverNode silent = {.edge = {.element = 1, .start = {}, .end = {}}, .branches = {}, .announce = false};
  for (const int foundAgainM : {1400, 400}) {
    Phrases phrases;
    VoiceAnnouncer announcer;
    announcer.SetPlayer(&phrases);
    announcer.SetManeuvers(silent, nullptr, 5000, 1000);
    announcer.Update(4990, 100, 5000);
    EXPECT_EQ(std::exchange(phrases.said, {}).size(), 1u);
    announcer.Update(foundAgainM, 100, 200'000);
    EXPECT_TRUE(phrases.said.empty()) << foundAgainM;
  }
}

TEST(VoiceTest, NoManeuverGoesUnnamed) {
  ManeuverNode nodes[3];
  for (uint32_t i = 0; i < 3; ++i) {
    nodes[i].index = i;
    nodes[i].edge.element = static_cast<int32_t>(i) + 1;
    nodes[i].type = i == 2 ? ManeuverType::kTurnBack : ManeuverType::kTurn;
    nodes[i].left = i == 0;
  }
  Phrases phrases;
  VoiceAnnouncer announcer;
  announcer.SetPlayer(&phrases);
  uint32_t tick = 1000;
  const auto drive = [&](const ManeuverNode& maneuver, int fromM, int toM) {
    announcer.SetManeuvers(maneuver, nullptr, fromM, tick);
    for (int left = fromM; left > toM && announcer.IsAbout(maneuver); --left) announcer.Update(left, 36, tick += 100);
    return std::exchange(phrases.said, {});
  };
  using Said = std::vector<std::string>;
  // The car is first taken to be beyond a turn that lies ahead of it.
  EXPECT_EQ(drive(nodes[1], 200, 190), Said());
  EXPECT_EQ(drive(nodes[0], 80, 0), Said{"turnleft"});
  // Noise puts it back before the turn that it has made.
  EXPECT_EQ(drive(nodes[1], 200, 190), Said());
  EXPECT_EQ(drive(nodes[0], 10, 0), Said());
  // A maneuver is due right behind the phrase of another.
  EXPECT_EQ(drive(nodes[1], 190, 40), Said{"turnright"});
  EXPECT_EQ(drive(nodes[2], 100, 0), Said{"uturnasap"});
}

TEST(VoiceTest, AFarManeuverIsAnnouncedAtKilometreMarks) {
  const ManeuverNode silent = {.edge = {.element = 1, .start = {}, .end = {}}, .branches = {}, .announce = false};
  EXPECT_EQ(
      Approach(silent, 37100, 90),
      "37000: nearestturnafter d30 d7 km-ov; 30000: nearestturnafter d30 km-ov; 20000: nearestturnafter d20 km-ov; "
      "15000: nearestturnafter d15 km-ov; 10000: nearestturnafter d10 km-ov; 5000: nearestturnafter d5 km-ov; "
      "2000: nearestturnafter d2 km-a; ");
  EXPECT_EQ(Approach(silent, 6100, 90, {.longDistance = false}), "2000: nearestturnafter d2 km-a; ");
  EXPECT_EQ(Approach(silent, 4500, 90), "");

  Phrases phrases;
  for (const uint32_t km : {21, 112, 500, 600}) SayDistanceKm(phrases, km);
  EXPECT_EQ(phrases.said, (std::vector<std::string>{"nearestturnafter d20 d1 km", "nearestturnafter d100 d12 km-ov",
                                                    "nearestturnafter d500 km-ov", "nearestturnafter d600faraway"}));
}

TEST(VoiceTest, WhatIsSaidOfATurnCountsOnlyUntilThatIsMade) {
  TempDevice device;
  VoicePrompts voice([] { return 60; });
  VoiceAnnouncer announcer;
  announcer.SetPlayer(&voice.ForTurns());
  ManeuverNode turns[2];
  turns[0].type = ManeuverType::kTurn;
  turns[0].edge.element = 1;
  turns[1].edge.element = 2;
  announcer.SetManeuvers(turns[0], nullptr, 40, 1000);
  announcer.Update(40, 36, 2000);
  voice.Say(u"radar1", false);
  for (int fix = 0; fix < 2; ++fix) announcer.SetManeuvers(turns[1], nullptr, 900, 6000);
  const std::string folder = "\\Navi\\Voice\\en\\default\\";
  EXPECT_EQ(TakeCommands(),
            (std::vector<std::string>{"Turn " + folder + "turnright.en.wav*", "Turn " + folder + ".en.wav",
                                      folder + "radar1.en.wav", "TurnMade"}));
}

TEST(VoiceTest, NoWordIsDroppedByTheHostsQueue) {
  TempDevice device;
  int volume = 60;
  VoicePrompts voice([&] { return volume; });
  std::vector<std::string> expected;
  for (char16_t letter = u'a'; letter <= u'z'; ++letter) {
    voice.Say({&letter, 1}, letter != u'z');
    expected.push_back("\\Navi\\Voice\\en\\default\\" + std::string(1, letter) +
                       (letter != u'z' ? ".en.wav*" : ".en.wav"));
  }
  std::vector<std::string> commands = TakeCommands();
  voice.Flush();
  std::ranges::copy(TakeCommands(), std::back_inserter(commands));
  EXPECT_EQ(commands, expected);

  volume = 0;
  voice.Say(u"a", false);
  volume = 60;
  voice.SetEnabled(false);
  voice.Say(u"a", false);
  EXPECT_TRUE(TakeCommands().empty());
}

TEST(VoiceTest, VoicesComeFromPackagesAndFoldersAndANewOneWaitsToBeChosen) {
  TempDevice device;
  std::filesystem::create_directories(device.Root() + "/Navi/Voice/ru/иван");
  WriteVoicePackage(device.Root() + "/anna", u"anna", 1, {});
  PackageInfo anna;
  PackageManager packages;
  ASSERT_TRUE(anna.Load(u"\\anna") && packages.AddPackage(anna, PackageManager::kDeleteSource));

  VoicePrompts voice([] { return 60; });
  for (const char16_t* language : {u"ru", u"en"}) {
    voice.InitVoice(language, &packages);
    EXPECT_EQ(voice.GetVoiceList().size(), 1);
    voice.Say(u"turnLeft", false);
  }
  EXPECT_EQ(TakeCommands(), (std::vector<std::string>{"\\Navi\\Voice\\ru\\иван\\turnleft.ru.wav",
                                                      "\\Navi\\Voice\\anna\\turnleft.en.wav"}));

  std::filesystem::create_directories(device.Root() + "/Navi/Voice/en/default");
  voice.SetVoice(u"default");
  EXPECT_EQ(voice.RefreshVoices(&packages), 2u);
  EXPECT_EQ(voice.GetVoiceName(), u"default");
}
