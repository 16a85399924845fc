#include "poidata/search/SearchState.h"

#include <algorithm>

SearchState::SearchState(std::span<const Key> keyMap, std::u16string_view typed) {
  while (!typed.empty()) {
    const auto key = std::ranges::find_if(keyMap, [&](const Key& k) { return typed.starts_with(k.typed); });
    const std::u16string letter(typed.substr(0, 1));
    positions_.push_back({key == keyMap.end() ? std::vector{letter} : key->texts});
    typed.remove_prefix(key == keyMap.end() ? 1 : key->typed.size());
  }
}

std::optional<std::u16string> SearchState::CurrentCombination() const {
  if (isExhausted_) return {};
  std::u16string text;
  for (const Position& position : positions_) text += position.texts[position.chosen];
  return text;
}

void SearchState::Next(size_t letters) {
  size_t begin = CurrentCombination().value_or(u"").size();
  for (size_t i = positions_.size(); i-- > 0;) {
    Position& position = positions_[i];
    begin -= position.texts[position.chosen].size();
    if ((letters == 0 || begin < letters) && ++position.chosen < position.texts.size()) return;
    position.chosen = 0;
  }
  isExhausted_ = true;
}
