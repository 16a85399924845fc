#include "poidata/search/SearchState.h"

SearchState::SearchState(std::u16string_view keyMap, std::u16string_view typed) {
  for (const char16_t key : typed) {
    std::u16string& letters = positions_.emplace_back().letters;
    for (size_t i = 1; i < keyMap.size(); i += 2) {
      if (keyMap[i] == key) letters += keyMap[i - 1];
    }
    if (letters.empty()) letters = key;
  }
}

std::optional<std::u16string> SearchState::CurrentCombination() const {
  if (isExhausted_) return {};
  std::u16string text;
  for (const Position& position : positions_) text += position.letters[position.chosen];
  return text;
}

void SearchState::Next(size_t positions) {
  for (size_t i = positions_.size(); i-- > 0;) {
    Position& position = positions_[i];
    if ((positions == 0 || i < positions) && ++position.chosen < position.letters.size()) return;
    position.chosen = 0;
  }
  isExhausted_ = true;
}
