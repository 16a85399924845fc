// Any text as a script, and any bytes as a block of records, sent to the whole program as another program would send them.
// A script becomes whole records or none. Afterwards the camera is still somewhere on earth.
#include <cmath>
#include <cstring>

#include "core/Script.h"
#include "core/TrApp.h"
#include "support/Story.h"

namespace {

// Chance alone seldom spells a command or hits a road of the demo town, so the bytes from 128 on stand for these.
constexpr std::u16string_view kWords[] = {u"view ",
                                          u"setroute ",
                                          u"delroute ",
                                          u"show ",
                                          u"hide ",
                                          u"speechrecognize \n",
                                          u"46.5 -14 ",
                                          u"46.51 -13.99 ",
                                          u"46.49 -14.01 ",
                                          u"1 ",
                                          u"2 ",
                                          u"1e300 ",
                                          u"1e-300 ",
                                          u"-1 "};
constexpr double kNumbers[] = {46.5, -14, 46.51, -13.99, 0, 60, 90, 180, 5000, -1, 1e300, 1e-300, INFINITY, NAN};

template <class T>
void Append(EventData& bytes, T value) {
  const auto* first = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

void CheckRecords(const ScriptCommandBlock& block) {
  uint32_t head[2] = {kScriptEnd, 0};
  for (size_t at = 0; at < block.size(); at += head[1]) {
    std::memcpy(head, &block[at], sizeof head);
    if (head[1] < sizeof head || head[1] > block.size() - at) __builtin_trap();
  }
  if (head[0] != kScriptEnd) __builtin_trap();
}

EventData AsScript(std::span<const uint8_t> input) {
  std::u16string text = u"trcmd ";
  for (const uint8_t byte : input)
    text += byte < 128 ? std::u16string(1, byte) : std::u16string(kWords[byte % std::size(kWords)]);
  CheckRecords(BuildScriptCommands(text));
  EventData bytes;
  for (const char16_t c : text) Append(bytes, c);
  return bytes;
}

// Here the other bytes stand for words of 32 bits.
EventData AsWords(std::span<const uint8_t> input) {
  EventData bytes;
  for (const uint8_t byte : input) {
    if (byte < 128) {
      Append(bytes, uint32_t{byte});
    } else {
      Append(bytes, kNumbers[byte % std::size(kNumbers)]);
    }
  }
  return bytes;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // It never ends: at the exit the program's own statics may be gone before it.
  static Story& story = *new Story({.screen = {320, 240}});
  if (size == 0) return 0;
  const std::span input(data + 1, size - 1);
  const int form = data[0] % 3;
  EventData bytes = form == 0 ? AsScript(input) : form == 1 ? AsWords(input) : EventData(input.begin(), input.end());
  story.Post({.id = form == 0 ? SystemMessageId::kObtainString : SystemMessageId::kObtainData,
              .data = std::make_unique<EventData>(std::move(bytes))});
  story.HostCommands().clear();
  const GeoPoint centre = GetApp().GetCameraState();
  if (!story.IsRunning() || !(std::abs(centre.lat) <= 90 && std::abs(centre.lon) <= 180)) __builtin_trap();
  return 0;
}
