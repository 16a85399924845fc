#include "VmJCore/Route/result/GuidanceTypes.h"

#include <algorithm>

void ManeuverList::BuildIndex() {
  elementIndex.clear();
  for (uint32_t i = 0; i < nodes.size(); ++i) elementIndex.push_back({nodes[i].edge.element, i});
  std::ranges::stable_sort(elementIndex, {}, &IndexEntry::element);
}

uint32_t ManeuverList::FindNodeIndexByElement(int32_t way) const {
  const auto found = std::ranges::lower_bound(elementIndex, way, {}, &IndexEntry::element);
  return found != elementIndex.end() && found->element == way ? found->node : kNoIndex;
}
