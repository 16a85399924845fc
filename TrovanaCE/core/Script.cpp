#include "core/Script.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "TrUtils/text/Format.h"

namespace {

constexpr std::u16string_view kPrefix = u"trcmd ";
constexpr int kMaxCommands = 31;
constexpr int kMaxRoutePoints = 256;
constexpr size_t kMaxPhrases = 8;

class Builder {
public:
  void Begin(ScriptRecord type) {
    start_ = block_.size();
    Add(uint32_t{type});
    Add(uint32_t{0});
  }
  template <class Value>
  void Add(Value value) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
    block_.insert(block_.end(), bytes, bytes + sizeof value);
  }
  void End() { Set(4, static_cast<uint32_t>(Size())); }
  // A word of the record that has begun.
  void Set(size_t offset, uint32_t value) { std::memcpy(&block_[start_ + offset], &value, sizeof value); }
  size_t Size() const { return block_.size() - start_; }
  size_t Total() const { return block_.size(); }
  ScriptCommandBlock Take() { return std::move(block_); }

private:
  ScriptCommandBlock block_;
  size_t start_ = 0;
};

// Each reads what follows its word and takes it off the text. False when that is incomplete.

bool AddNumbers(Builder& out, std::u16string_view& text, int count) {
  for (; count > 0; --count) {
    size_t used = 0;
    const double value = WcsToDoubleEx(text, &used);
    if (used == 0 || !std::isfinite(value)) return false;
    out.Add(value);
    text.remove_prefix(used);
  }
  return true;
}

bool AddView(Builder& out, std::u16string_view& text) {
  out.Begin(kScriptView);
  return AddNumbers(out, text, 5);
}

bool AddRoute(Builder& out, std::u16string_view& text) {
  size_t used = 0;
  const int32_t points = WcsToLong(text, &used);
  if (points < 1 || points > kMaxRoutePoints) return true;  // no route, and no record
  text.remove_prefix(used);
  out.Begin(kScriptSetRoute);
  out.Add(points);
  return AddNumbers(out, text, 2 * points);
}

// The phrases are the lines that follow, to the end of the script.
bool AddSpeech(Builder& out, std::u16string_view& text) {
  const size_t lineEnd = std::min(text.find(u'\n'), text.size());
  std::u16string_view phrases = text.substr(lineEnd);
  text.remove_prefix(phrases.empty() ? 0 : text.size());

  out.Begin(kScriptSpeech);
  const size_t head = out.Size();
  const size_t size = head + 4 * (2 + kMaxPhrases) + 2 * phrases.size();
  out.Add(uint32_t{phrases.empty()});
  for (size_t i = 0; i < 1 + kMaxPhrases; ++i) out.Add(uint32_t{0});
  uint32_t count = 0;
  for (; phrases.size() > 1 && count < kMaxPhrases; ++count) {
    phrases.remove_prefix(1);
    const std::u16string_view phrase = phrases.substr(0, phrases.find(u'\n'));
    phrases.remove_prefix(phrase.size());
    out.Set(head + 4 * (2 + count), static_cast<uint32_t>(out.Size()));
    for (char16_t c : phrase) out.Add(c);
    out.Add(u'\0');
  }
  out.Set(head + 4, count);
  while (out.Size() < size) out.Add(u'\0');
  return true;
}

template <ScriptRecord type>
bool AddPlain(Builder& out, std::u16string_view&) {
  out.Begin(type);
  return true;
}

struct Command {
  std::u16string_view word;
  bool (*add)(Builder& out, std::u16string_view& text);
};
constexpr Command kCommands[] = {
    {u"view ", AddView},
    {u"setroute ", AddRoute},
    {u"delroute", AddPlain<kScriptDelRoute>},
    {u"show", AddPlain<kScriptShow>},
    {u"hide", AddPlain<kScriptHide>},
    {u"speechrecognize ", AddSpeech},
};

const Command* FindCommand(std::u16string_view text) {
  for (const Command& command : kCommands) {
    if (text.starts_with(command.word)) return &command;
  }
  return nullptr;
}

}  // namespace

ScriptCommandBlock BuildScriptCommands(std::u16string_view text) {
  if (!text.starts_with(kPrefix)) return {};
  text.remove_prefix(kPrefix.size());
  Builder out;
  for (int count = 0; !text.empty() && count < kMaxCommands;) {
    const Command* command = FindCommand(text);
    text.remove_prefix(command ? command->word.size() : 1);
    if (!command) continue;
    const size_t before = out.Total();
    if (!command->add(out, text)) return {};
    if (out.Total() == before) continue;
    out.End();
    ++count;
  }
  out.Begin(kScriptEnd);
  out.End();
  return out.Take();
}
