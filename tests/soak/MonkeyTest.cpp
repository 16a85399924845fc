// Random taps, drags, keys, fixes and resizes through all screens. MONKEY_SEED and MONKEY_STEPS choose the run, and the same
// seed gives the same run.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "TrUtils/CodePage.h"
#include "core/TrApp.h"
#include "platform/Messages.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

using namespace platform;

int FromEnvironment(const char* name, int byDefault) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : byDefault;
}

class Monkey {
public:
  explicit Monkey(int seed) : random_(seed) {
    story.Start();
    car_ = town_ = GetApp().GetCameraState();
  }

  void Step() {
    constexpr std::pair<int, void (Monkey::*)()> kDeeds[] = {
        {52, &Monkey::TapButton}, {10, &Monkey::TapAnywhere}, {7, &Monkey::Drag},  {7, &Monkey::PressKey},
        {5, &Monkey::TypeLetter}, {10, &Monkey::SendFix},     {8, &Monkey::Pause}, {1, &Monkey::Resize}};
    if (!story.IsRunning()) story.Start();  // It has found the way out.
    int percent = Below(100);
    for (const auto& [share, deed] : kDeeds) {
      if ((percent -= share) < 0) return (this->*deed)();
    }
  }

  Story story{{.started = false}};
  TestServer server;

private:
  int Below(size_t limit) { return static_cast<int>(random_() % limit); }
  ScreenPoint AnyPoint() { return {Below(GetCoreContext().screenWidth), Below(GetCoreContext().screenHeight)}; }

  void TapButton() {
    std::vector<MapRect> buttons;
    for (const TextCellPtr& cell : ScreenCells()) {
      if (!cell->GetAction().empty()) buttons.push_back(cell->GetFullRect());
    }
    if (buttons.empty()) return TapAnywhere();
    const MapRect rect = buttons[Below(buttons.size())];
    story.Tap({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
  }
  void TapAnywhere() { story.Tap(AnyPoint()); }
  void Drag() {
    const ScreenPoint from = AnyPoint(), to = AnyPoint();
    Below(2) ? story.Drag(from, to) : story.Fling(from, to);
  }
  void PressKey() {
    constexpr int kKeys[] = {'M',        'M',  'M',  'F',  'R',  'V',        'W',         kKeyEnter,
                             kKeyEscape, 0x25, 0x26, 0x27, 0x28, kKeyPageUp, kKeyPageDown};
    story.Press(kKeys[Below(std::size(kKeys))]);
  }
  void TypeLetter() {
    constexpr std::u16string_view kLetters = u"aeiklmosv 0159.-|%\"\\\bакč";
    story.Post(SystemMessageId::kKeyPress, kLetters[Below(kLetters.size())]);
  }
  void SendFix() {
    if (Below(200) == 0) car_ = town_;
    car_ = {car_.lat + (Below(21) - 10) * 1e-5, car_.lon + (Below(21) - 10) * 1e-5};
    const int speedKmh = Below(40), courseDeg = Below(360);
    Fix(story, car_, speedKmh, courseDeg);
    story.Wait(500);
  }
  void Pause() { story.Wait(Below(30) == 0 ? 25'000 : Below(1500)); }
  void Resize() {
    constexpr Size kSizes[] = {{320, 240}, {480, 272}, {800, 480}, {480, 800}, {240, 320}, {64, 48}, {480, 272}};
    story.Resize(kSizes[Below(std::size(kSizes))]);
  }

  std::mt19937 random_;
  GeoPoint town_;
  GeoPoint car_;
};

}  // namespace

TEST(Monkey, FindsNoFaultAndAlwaysAWayOut) {
  constexpr int kStepsBetweenChecks = 250;
  const int steps = FromEnvironment("MONKEY_STEPS", 100'000);
  Monkey monkey(FromEnvironment("MONKEY_SEED", 1));
  std::map<std::u16string, int> visits;
  for (int step = 1; step <= steps; ++step) {
    monkey.Step();
    monkey.story.HostCommands().clear();
    if (!monkey.story.IsRunning()) continue;
    ++visits[ScreenName()];
    if (step % kStepsBetweenChecks != 0) continue;
    ASSERT_TRUE(CloseScreens(monkey.story)) << "step " << step << ": " << WcsToMb(ScreenName());
  }
  for (const auto& [screen, count] : visits) std::printf("%s:%d ", WcsToMb(screen).c_str(), count);
  std::printf("\n%d steps through %zu screens\n", steps, visits.size());
}
