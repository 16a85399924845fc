// A dictionary from text to a 32-bit word that keeps each key once and never moves it.
//
// A key is known by the position of its first character in one pool of characters, so records can hold names as small
// numbers, and pools and entries can be stored as flat arrays (see XmlTree.h). The entries stay sorted without regard
// to case; 'Alpha' and 'ALPHA' are one key, spelt as it came first. Keys are never removed one by one. A dictionary
// holds UTF-16 or 8-bit keys, not both. One thread at a time.
#pragma once

#include <cstdint>
#include <string_view>

#include "TrUtils/DynArray.h"

class StringDict {
public:
  // An entry, in the layout that files store.
  struct Entry {
    uint32_t offset = 0;  // of the key's first character in its pool
    uint32_t value = 0;
  };
  static_assert(sizeof(Entry) == 8);
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  explicit StringDict(uint32_t entryStep = 256, uint32_t charStep = 512);

  // Stores the key, or gives the one that is there a new value. Answers the key's offset, kNone without memory.
  uint32_t AddKeyW(std::u16string_view key, uint32_t value);
  uint32_t AddKeyA(std::string_view key, uint32_t value);
  // Null when there is no such key. The next addition moves the entries.
  Entry* FindW(std::u16string_view key);
  Entry* FindA(std::string_view key);
  const Entry* FindW(std::u16string_view key) const { return const_cast<StringDict*>(this)->FindW(key); }
  const Entry* FindA(std::string_view key) const { return const_cast<StringDict*>(this)->FindA(key); }

  // To add many UTF-16 keys quickly, append them all and then sort. Nothing may be looked up in between.
  uint32_t AppendUnsorted(std::u16string_view key, uint32_t value);
  void SortEntries();

  // Null past the end of the pool.
  const char16_t* KeyAtW(uint32_t offset) const { return wideChars_.At(offset); }
  const char* KeyAtA(uint32_t offset) const { return narrowChars_.At(offset); }

  uint32_t Count() const { return entries_.Count(); }
  Entry* At(uint32_t index) { return entries_.At(index); }
  const Entry* At(uint32_t index) const { return entries_.At(index); }

  // Empties the dictionary, which can then be filled again.
  void Free();

  // These expose the flat arrays to code that stores them in files.
  DynArray<Entry>& Entries() { return entries_; }
  const DynArray<Entry>& Entries() const { return entries_; }
  DynArray<char16_t>& WideChars() { return wideChars_; }
  const DynArray<char16_t>& WideChars() const { return wideChars_; }

private:
  DynArray<Entry> entries_;
  DynArray<char16_t> wideChars_;
  DynArray<char> narrowChars_;
};
