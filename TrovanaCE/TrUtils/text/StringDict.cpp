#include "TrUtils/text/StringDict.h"

#include <algorithm>

#include "TrUtils/text/Strings.h"

namespace {

using Entry = StringDict::Entry;

int Compare(std::u16string_view a, std::u16string_view b) { return WcsCmpEx(a, b); }
int Compare(std::string_view a, std::string_view b) { return StrCmpFold(a, b); }

template <class Char>
std::basic_string_view<Char> KeyAt(const DynArray<Char>& chars, uint32_t offset) {
  const Char* key = chars.At(offset);
  return key ? std::basic_string_view<Char>(key) : std::basic_string_view<Char>();
}

// Returns the index at which the key is, or at which it would be inserted.
template <class Char>
Entry* Place(DynArray<Entry>& entries, const DynArray<Char>& chars, std::basic_string_view<Char> key) {
  return std::lower_bound(entries.begin(), entries.end(), key, [&chars](const Entry& entry, auto wanted) {
    return Compare(KeyAt(chars, entry.offset), wanted) < 0;
  });
}

template <class Char>
Entry* Find(DynArray<Entry>& entries, const DynArray<Char>& chars, std::basic_string_view<Char> key) {
  Entry* entry = Place(entries, chars, key);
  return entry != entries.end() && Compare(KeyAt(chars, entry->offset), key) == 0 ? entry : nullptr;
}

template <class Char>
uint32_t Store(DynArray<Char>& chars, std::basic_string_view<Char> key) {
  const uint32_t offset = chars.Count();
  chars.Append({key.data(), key.size()});
  return chars.Push(0) && chars.Count() == offset + key.size() + 1 ? offset : StringDict::kNone;
}

template <class Char>
uint32_t Add(DynArray<Entry>& entries, DynArray<Char>& chars, std::basic_string_view<Char> key, uint32_t value) {
  Entry* place = Place(entries, chars, key);
  if (place != entries.end() && Compare(KeyAt(chars, place->offset), key) == 0) {
    place->value = value;
    return place->offset;
  }
  const uint32_t index = static_cast<uint32_t>(place - entries.begin());
  const Entry entry = {Store(chars, key), value};
  return entry.offset != StringDict::kNone && entries.Insert(index, 1, &entry) ? entry.offset : StringDict::kNone;
}

}  // namespace

StringDict::StringDict(uint32_t entryStep, uint32_t charStep)
    : entries_(entryStep), wideChars_(charStep), narrowChars_(charStep) {}

uint32_t StringDict::AddKeyW(std::u16string_view key, uint32_t value) { return Add(entries_, wideChars_, key, value); }
uint32_t StringDict::AddKeyA(std::string_view key, uint32_t value) { return Add(entries_, narrowChars_, key, value); }
StringDict::Entry* StringDict::FindW(std::u16string_view key) { return Find(entries_, wideChars_, key); }
StringDict::Entry* StringDict::FindA(std::string_view key) { return Find(entries_, narrowChars_, key); }

uint32_t StringDict::AppendUnsorted(std::u16string_view key, uint32_t value) {
  const Entry entry = {Store(wideChars_, key), value};
  return entry.offset != kNone && entries_.Push(entry) ? entry.offset : kNone;
}

void StringDict::SortEntries() {
  std::sort(entries_.begin(), entries_.end(), [this](const Entry& a, const Entry& b) {
    return Compare(KeyAt(wideChars_, a.offset), KeyAt(wideChars_, b.offset)) < 0;
  });
}

void StringDict::Free() {
  entries_.Free();
  wideChars_.Free();
  narrowChars_.Free();
}
