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

  // Where several keys fit, each of them counts. A letter that no key begins with stands for itself.
  SearchState(std::span<const Key> keyMap, std::u16string_view typed);

  // Nothing once all combinations have been seen.
  std::optional<std::u16string> CurrentCombination() const;
  // Goes on to the next combination that differs in the first so many letters; 0 stands for all of them.
  void Next(size_t letters = 0);

private:
  struct Choice {
    std::u16string text;
    size_t typed;  // how many letters it stands for
  };
  // What may stand for a typed letter and those behind it.
  struct Position {
    std::vector<Choice> choices;
    size_t chosen = 0;

    const Choice& Chosen() const { return choices[chosen]; }
  };

  std::vector<Position> positions_;  // A choice for several letters passes over the positions of the others.
  bool isExhausted_ = false;
};
