// Words by which users ask for kinds of places: "cafe", "fuel". The skin's lists tie them, in the user's language, to
// the classes and categories of a dictionary.
//
// After a change of language: Reset, Add for each line of the lists, Sort. Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class TrDictionary;

class PoiTagIndex {
public:
  // The dictionary may be null: then there are no words.
  void Reset(TrDictionary* dictionary);
  // The keywords are separated by commas. False when the dictionary has neither a category nor a class of the acronym.
  bool Add(std::u16string_view acronym, std::u16string_view keywords);
  void Sort();

  // Switches the dictionary's search on for what the text asks for, and off for everything else. Text that only begins
  // a keyword asks for it too. Answers where the rest begins after a whole keyword, for a search among names: 5 in
  // "cafe central", 0 when all of the text is a keyword or none is.
  size_t Match(std::u16string_view text);
  // The keyword by which the last Match found the class or category; null when it didn't.
  std::u16string_view GetKeyword(int32_t node) const;

  // Adds the first letters of all keywords, as capitals, to sorted letters: what can be typed next.
  void MergeInitials(std::u16string& letters) const;

private:
  struct Entry {
    std::u16string keyword;
    int32_t node = -1;  // in the dictionary
  };

  TrDictionary* dictionary_ = nullptr;
  std::vector<Entry> entries_;
  std::map<int32_t, size_t> matched_;  // entry by node
};
