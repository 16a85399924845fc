#include "poidata/search/SearchState.h"

SearchState::SearchState(std::span<const Key> keyMap, std::u16string_view typed) {
  for (; !typed.empty(); typed.remove_prefix(1)) {
    std::vector<Choice>& choices = positions_.emplace_back().choices;
    for (const Key& key : keyMap) {
      if (!typed.starts_with(key.typed)) continue;
      for (const std::u16string& text : key.texts) choices.push_back({text, key.typed.size()});
    }
    if (choices.empty()) choices.push_back({std::u16string(typed.substr(0, 1)), 1});
  }
}

std::optional<std::u16string> SearchState::CurrentCombination() const {
  if (isExhausted_) return {};
  std::u16string text;
  for (size_t i = 0; i < positions_.size(); i += positions_[i].Chosen().typed) text += positions_[i].Chosen().text;
  return text;
}

void SearchState::Next(size_t letters) {
  size_t last = positions_.size();
  for (size_t i = 0, begin = 0; i < positions_.size() && (letters == 0 || begin < letters);) {
    const Position& position = positions_[i];
    if (position.chosen + 1 < position.choices.size()) last = i;
    begin += position.Chosen().text.size();
    i += position.Chosen().typed;
  }
  isExhausted_ = last == positions_.size();
  if (isExhausted_) return;
  ++positions_[last].chosen;
  while (++last < positions_.size()) positions_[last].chosen = 0;
}
