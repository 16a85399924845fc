// Enumerates the texts that a typed text may stand for when a key stands for several letters. It counts through them
// like an odometer, with the last key changing fastest. It is a plain value.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class SearchState {
public:
  // What is typed, and the texts that it stands for.
  struct Key {
    std::u16string typed;
    std::vector<std::u16string> texts;
  };

  // Where several keys fit, the first in the map counts. A letter that no key begins with stands for itself.
  SearchState(std::span<const Key> keyMap, std::u16string_view typed);

  // Nothing once all combinations have been seen.
  std::optional<std::u16string> CurrentCombination() const;
  // Goes on to the next combination that differs in the first so many letters; 0 stands for all of them.
  void Next(size_t letters = 0);

private:
  struct Position {
    std::vector<std::u16string> texts;
    size_t chosen = 0;
  };

  std::vector<Position> positions_;
  bool isExhausted_ = false;
};
