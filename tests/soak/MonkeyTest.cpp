// Random taps, drags, keys, fixes and resizes through all screens, in runs that each begin on a new device. The same seed
// gives the same run, which its digest shows. MONKEY_SEED is the first run's seed; MONKEY_RUNS and MONKEY_STEPS say how many
// there are and how long. With MONKEY_TRACE=1 every step is printed.
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <random>
#include <set>
#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"
#include "app/Dispatcher.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "platform/Messages.h"
#include "skin/TrResources.h"
#include "soak/Environment.h"
#include "support/CommunityPeer.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

using platform::kKeyPageDown, platform::kKeyPageUp, platform::Size;
using Names = std::set<std::u16string>;

// The menus of the skin. Every screen and panel is one.
Names AllScreens() {
  const Story story;
  Names names;
  GetSkinResources().ForEachNodeOfType(u"menu", [&](std::u16string_view name, XmlDoc&) { names.emplace(name); });
  names.erase(u"marker");
  return names;
}

bool LiesInList(const LayoutCell& cell) {
  return cell.GetParent() && (dynamic_cast<ScrollListElement*>(cell.GetParent()) || LiesInList(*cell.GetParent()));
}

class Monkey {
public:
  explicit Monkey(int seed) : seed_(seed), random_(seed) {
    server_.Record(false);
    server_.Put("friends.txt", "mira|Mira|1|Hello!|Shall we meet here?|Corner|30|46.501|-14.001|46.502|-14.001\n");
    server_.Put("reports.txt", "2|46.5005|-14.0005|5|\n0|46.4995|-13.9995|5|Market today\n");
    server_.Put("news.txt", "1|45001|One|first|\n2|45002|Two|second|\n");
    server_.Put("tariffs.txt", "1|150|2|30|Zapadna obala\n2|400|3|50|Zapadna obala\n");
    server_.Put("1.jams", "17 0 60 5\n");
    server_.Put("catalog.txt", "4|2|1|1|South|South.trmap\n");
    server_.Put("South.trmap", story_.Device().Read("TrMaps/South.trmap"));
    if (seed % 4 == 3) std::ofstream(story_.Device().Root() + "/device.ini", std::ios::app) << "touch=0\n";
    platform::SetDeviceRoot(story_.Device().Root());  // This has device.ini read again.
    story_.Start();
    car_ = town_ = GetApp().GetCameraState();
  }

  // Answers a digest of the screens and texts that were seen after each step.
  uint64_t Run(int steps) {
    constexpr int kStepsBetweenExits = 250;
    for (int step = 1; step <= steps && !testing::Test::HasFailure(); ++step) {
      if (!story_.IsRunning()) story_.Start();  // It has found the way out.
      Step();
      story_.HostCommands().clear();
      if (!story_.IsRunning()) continue;
      Look(step);
      if (step % kStepsBetweenExits == 0) {
        EXPECT_TRUE(CloseScreens(story_)) << "seed " << seed_ << ", step " << step << ": " << WcsToMb(ScreenName());
      }
    }
    return digest_;
  }

  const Names& Seen() const { return seen_; }

private:
  void Step() {
    constexpr struct {
      int percent;
      const char* name;
      void (Monkey::*run)();
    } kDeeds[] = {{43, "button", &Monkey::TapButton},
                  {1, "pinch", &Monkey::Pinch},
                  {1, "device", &Monkey::HearFromDevice},
                  {8, "tap", &Monkey::TapAnywhere},
                  {1, "hold", &Monkey::Hold},
                  {7, "drag", &Monkey::Drag},
                  {7, "key", &Monkey::PressKey},
                  {5, "letter", &Monkey::TypeLetter},
                  {8, "fix", &Monkey::SendFix},
                  {5, "pause", &Monkey::Pause},
                  {1, "resize", &Monkey::Resize},
                  {12, "shortcut", &Monkey::UseShortcut},
                  {1, "incident", &Monkey::MeetIncident}};
    int percent = Below(100);
    for (const auto& deed : kDeeds) {
      if ((percent -= deed.percent) >= 0) continue;
      if (isTraced_) std::printf("%s ", deed.name);
      return (this->*deed.run)();
    }
  }

  void Look(int step) {
    std::u16string sight = ScreenName();
    for (const std::u16string& text : ScreenTexts()) sight += u'|' + text;
    constexpr uint64_t kPrime = 0x100000001B3;
    for (const char16_t character : sight) digest_ = (digest_ ^ character) * kPrime;
    if (isTraced_) std::printf("%d: %s\n", step, WcsToMb(sight).c_str()), std::fflush(stdout);
    for (const TrPanel* panel : TrPanel::GetAllPanels()) {
      if (panel->IsLoaded()) seen_.insert(panel->GetScreenName());
    }
    seen_.insert(ScreenName());
    ++stepsOn_[ScreenName()];
    if (!choice_.empty()) leadsTo_[std::exchange(choice_, {})] = ScreenName();
  }

  int Below(size_t limit) { return static_cast<int>(random_() % limit); }
  ScreenPoint AnyPoint() { return {Below(GetCoreContext().screenWidth), Below(GetCoreContext().screenHeight)}; }

  // Of a few choices it takes the one that promises most that is new, or it would seldom get to the deeper screens.
  size_t ChooseFresh(const std::vector<std::u16string>& choices) {
    constexpr int kMostDraws = 12, kStepsWorthATry = 8;
    const auto staleness = [&](size_t i) {
      const auto known = leadsTo_.find(choices[i]);
      return known == leadsTo_.end() ? 0 : tries_[choices[i]] * kStepsWorthATry + stepsOn_[known->second];
    };
    size_t best = Below(choices.size());
    for (int draws = Below(kMostDraws); draws > 0; --draws) {
      const size_t other = Below(choices.size());
      if (staleness(other) < staleness(best)) best = other;
    }
    choice_ = choices[best];
    ++tries_[choice_];
    if (isTraced_) std::printf("%s ", WcsToMb(choice_).c_str()), std::fflush(stdout);
    return best;
  }

  void TapButton() {
    std::vector<MapRect> rects;
    std::vector<std::u16string> names;
    for (const TextCellPtr& cell : ScreenCells()) {
      const bool isRow = !cell->GetText().empty() && LiesInList(*cell);
      if (!cell->IsEnabled() || (cell->GetAction().empty() && !isRow)) continue;
      rects.push_back(cell->GetFullRect());
      // All keys of a keyboard count as one button.
      const std::u16string& name = cell->GetAction().empty() ? cell->GetText() : cell->GetAction();
      names.push_back(ScreenName() + u'|' + (name.starts_with(u"k_") ? u"k_" : name));
    }
    if (rects.empty()) return TapAnywhere();
    const size_t choice = ChooseFresh(names);
    const ScreenPoint middle = {(rects[choice].left + rects[choice].right) / 2,
                                (rects[choice].top + rects[choice].bottom) / 2};
    const std::u16string screen = ScreenName();
    story_.Tap(middle);
    // The first tap on a row may only select it.
    if (story_.IsRunning() && TopScreen() && ScreenName() == screen && Below(2) == 0) story_.Tap(middle);
  }
  void TapAnywhere() { story_.Tap(AnyPoint()); }
  void Hold() {
    const ScreenPoint point = AnyPoint();
    story_.PutFinger(point);
    story_.Wait(Below(3000));
    story_.LiftFinger(point);
  }
  void Drag() {
    const ScreenPoint from = AnyPoint(), to = AnyPoint();
    Below(2) ? story_.Drag(from, to) : story_.Fling(from, to);
  }
  void Pinch() {
    using enum SystemMessageId;
    const ScreenPoint first = AnyPoint();
    story_.PutFinger(first);
    for (int moves = Below(4); moves >= 0; --moves) {
      const ScreenPoint second = AnyPoint();
      story_.Post(kMouseMove, first.x, first.y, second.x, second.y);
      story_.Wait(100);
    }
    story_.LiftFinger(first);
  }
  void PressKey() {
    constexpr int kKeys[] = {'M',        'M',      'F',    'R',       'V',      'W',        kKeyEnter,   kKeyEnter,
                             kKeyEscape, kKeyLeft, kKeyUp, kKeyRight, kKeyDown, kKeyPageUp, kKeyPageDown};
    story_.Press(kKeys[Below(std::size(kKeys))]);
  }
  void TypeLetter() {
    constexpr std::u16string_view kLetters = u"aeiklmosv 0159.-|%\"\\\bакč";
    story_.Post(SystemMessageId::kKeyPress, kLetters[Below(kLetters.size())]);
  }
  void SendFix() {
    if (Below(200) == 0) car_ = town_;
    car_ = {car_.lat + (Below(21) - 10) * 1e-5, car_.lon + (Below(21) - 10) * 1e-5};
    const int speedKmh = Below(40), courseDeg = Below(360);
    Fix(story_, car_, speedKmh, courseDeg);
    story_.Wait(500);
  }
  void Pause() { story_.Wait(Below(50) == 0 ? 25'000 : Below(1500)); }
  void Resize() {
    constexpr Size kUsual[] = {{320, 240}, {240, 320}, {480, 272}}, kRare[] = {{800, 480}, {480, 800}, {64, 48}};
    story_.Resize((Below(6) == 0 ? kRare : kUsual)[Below(std::size(kUsual))]);
  }

  // On the map, it does what a hot key would do that the user has given any menu, page, item or command.
  void UseShortcut() {
    if (TopScreen()) return TapButton();
    if (Below(8) == 0) return MeetIncident();  // Most of them need the map, where the monkey seldom stays.
    std::vector<std::u16string> actions = GetScreenNames();
    for (const std::u16string& menu : GetScreenNames()) {
      ForEachMenuItem(menu, [&](XmlDoc& item) { actions.emplace_back(item.GetAttr(u"name")); });
    }
    for (const std::u16string_view word : GetCommandWords()) actions.emplace_back(word);
    for (const QuickMenuEntry& entry : GetQuickMenuCatalog()) actions.push_back(entry.name);
    for (const auto& [name, page] : GetOptionsMenus()) actions.push_back(name);
    OpenMenu(story_, actions[ChooseFresh(actions)]);
  }

  void HearFromDevice() {
    using enum SystemMessageId;
    constexpr SystemMessageId kEvents[] = {kMute,        kShowPopup,      kPhoneLineState, kBatteryState,
                                           kResetMemory, kCloseActiveDlg, kSaveSettings,   kSetSleepState};
    const SystemMessageId event = kEvents[Below(std::size(kEvents))];
    if (isTraced_) std::printf("%d ", static_cast<int>(event)), std::fflush(stdout);
    story_.Post(event, Below(2));
    if (event != kSetSleepState) return;
    Pause();
    story_.Post(kSetSleepState, 0);
  }

  // Some screens open only when the world does its part.
  void MeetIncident() {
    using enum FieldId;
    CommunityPeer bob(server_, u"bob");
    const GeoPoint finish = OffsetPoint(town_, 800, Below(360));
    switch (Below(8)) {
      case 0:
        bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(kLogin, u"guest").Text(kText, u"Where are you?"));
        return;
      case 1:
        bob.Send("moni",
                 OutgoingMessage(ContactOperation::kRequest).Text(kLogin, u"guest").Text(kName, u"Bob").Int(kKind, 3));
        return;
      case 2:
        return story_.Do([] { GetApp().AskSendJam(); });
      case 3:
        return server_.SetFault("jams", {Below(2) ? navserv::Fault::kRefuse : navserv::Fault::kNone});
      case 4:
        GetCoreContext().minimized = true;  // It speaks from behind another program.
        story_.Do([] {
          GetApp().SetSoundPopup(true);
          GetApp().PlaySound(u"finish", false);
        });
        story_.Post(SystemMessageId::kShowPopup, 1);
        story_.Wait(1000);
        if (!story_.IsRunning()) return;
        seen_.insert(ScreenName());
        GetCoreContext().minimized = false;
        return story_.Wait(1000);
      case 5:  // The application has these two screens, but no command for them.
        if (TopScreen()) return;
        return story_.Do([coordinates = Below(2)] {
          coordinates ? GetApp().ShowCoordinates(nullptr) : GetApp().ShowCursorPointInfo();
        });
      default:
        if (!TopScreen()) story_.Do([finish] { GetApp().SetRouteFinish(finish); });
    }
  }

  const int seed_;
  const bool isTraced_ = FromEnvironment("MONKEY_TRACE", 0);
  // Drawing the map takes nearly all of the time, so the device is small, and but for every tenth run a slow one.
  Story story_{{.screen = {320, 240}, .started = false, .slowMs = seed_ % 10 == 0 ? 0u : 200u, .networkInTurns = true}};
  TestServer server_;
  std::mt19937 random_;
  GeoPoint town_;
  GeoPoint car_;
  std::u16string choice_;                             // that of the step that is under way
  std::map<std::u16string, int> tries_;               // by choices
  std::map<std::u16string, std::u16string> leadsTo_;  // the screen that a choice last led to
  std::map<std::u16string, int> stepsOn_;             // by screens
  Names seen_;
  uint64_t digest_ = 0;
};

}  // namespace

TEST(Monkey, FindsNoFaultAndAlwaysAWayOut) {
  constexpr int kAllRuns = 20, kAllSteps = 5000;
  const int first = FromEnvironment("MONKEY_SEED", 1), runs = FromEnvironment("MONKEY_RUNS", kAllRuns),
            steps = FromEnvironment("MONKEY_STEPS", kAllSteps);
  Names unseen = AllScreens();
  const size_t screens = unseen.size();
  for (int seed = first; seed < first + runs && !HasFailure(); ++seed) {
    Monkey monkey(seed);
    const uint64_t digest = monkey.Run(steps);
    for (const std::u16string& name : monkey.Seen()) unseen.erase(name);
    std::printf("seed %d: %d steps, %zu screens, digest %016lx\n", seed, steps, monkey.Seen().size(), digest);
    std::fflush(stdout);
  }
  std::string names;
  for (const std::u16string& name : unseen) names += " " + WcsToMb(name);
  std::printf("%zu of %zu screens; not seen:%s\n", screens - unseen.size(), screens, names.c_str());
  if (runs * steps >= kAllRuns * kAllSteps) { EXPECT_EQ(names, ""); }
}

TEST(Monkey, RepeatsItselfWithTheSameSeed) {
  constexpr int kSteps = 1500;
  const int seed = FromEnvironment("MONKEY_SEED", 1);
  const uint64_t digest = Monkey(seed).Run(kSteps);
  EXPECT_EQ(Monkey(seed).Run(kSteps), digest);
  EXPECT_NE(Monkey(seed + 1).Run(kSteps), digest);
}
