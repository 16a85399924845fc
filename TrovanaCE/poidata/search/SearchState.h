// Enumerates the texts that a typed text may stand for when a key stands for several letters. It counts through them
// like an odometer, with the last position changing fastest. It is a plain value.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class SearchState {
public:
  // The key map has pairs of a letter and its key: "a2b2c2" gives the key 2 the letters a, b and c. A key that isn't in
  // the map stands for itself.
  SearchState(std::u16string_view keyMap, std::u16string_view typed);

  // Nothing once all combinations have been seen.
  std::optional<std::u16string> CurrentCombination() const;
  // Goes on to the next combination that differs in the first so many positions; 0 stands for all of them.
  void Next(size_t positions = 0);

private:
  struct Position {
    std::u16string letters;
    size_t chosen = 0;
  };

  std::vector<Position> positions_;
  bool isExhausted_ = false;
};
