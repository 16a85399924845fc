// Tells the skin which warnings are in force. Its texts "warn_PICT1", "warn_PICT2"... name their pictures, the speed limit
// first, and are empty behind the last one. Each picture is also in a text of its own: "warn_SPD" for the limit, else
// "warn_" and the acronym. Core thread only.
#pragma once

#include <map>
#include <string>

#include "poidata/warnings/DinPoiStore.h"

class WarnPictures {
public:
  // A warning for which the skin has no icon gets no picture.
  void Publish(const DinPoiStore::ActiveWarnings& warnings);

private:
  void Compose();

  std::array<std::u16string_view, DinPoiStore::kKindCount> acronyms_;
  int sizeClass_ = -1;
  std::map<std::u16string, std::u16string> texts_;  // It holds every text that was ever set.
};
