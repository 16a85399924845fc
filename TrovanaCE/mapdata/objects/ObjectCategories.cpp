#include "mapdata/objects/ObjectCategories.h"

#include <algorithm>
#include <numeric>

#include "TrUtils/text/Strings.h"

void ObjectCategories::Assign(std::span<const ObjectCategoryRecord> records, std::u16string_view textPool) {
  const auto textAt = [textPool](uint32_t place) {
    const std::u16string_view text = textPool.substr(std::min<size_t>(place, textPool.size()));
    return std::u16string(text.substr(0, text.find(u'\0')));
  };
  categories_.clear();
  for (const ObjectCategoryRecord& record : records) {
    categories_.push_back({textAt(record.name), textAt(record.key), record.parent - 1, record.flags});
  }
  SortNames();
}

void ObjectCategories::SortNames() {
  byName_.resize(categories_.size());
  std::iota(byName_.begin(), byName_.end(), 0);
  std::ranges::stable_sort(byName_, [this](int a, int b) { return WcsCmpEx(GetName(a), GetName(b)) < 0; });
}

int ObjectCategories::Find(std::u16string_view name) const {
  const auto found =
      std::ranges::lower_bound(byName_, 0, [&](int category, int) { return WcsCmpEx(GetName(category), name) < 0; });
  return found != byName_.end() && WcsCmpEx(GetName(*found), name) == 0 ? *found : -1;
}

int ObjectCategories::FindOrAssign(std::u16string_view name) {
  if (const int known = Find(name); known != -1) return known;
  const auto free =
      std::ranges::find_if(categories_, [](const Category& c) { return (c.flags & ObjectCategoryRecord::kFree) != 0; });
  if (free == categories_.end()) return -1;
  free->name = name;
  free->flags &= ~ObjectCategoryRecord::kFree;
  SortNames();
  return static_cast<int>(free - categories_.begin());
}

bool ObjectCategories::IsAnyEnabled() const {
  return categories_.empty() || std::ranges::any_of(categories_, &Category::isEnabled);
}

void ObjectCategories::SetEnabled(int category, bool enabled) {
  if (!Has(category)) return;
  categories_[category].isEnabled = enabled;
  if (categories_[category].flags & ObjectCategoryRecord::kGroup) {
    for (Category& member : categories_) {
      if (member.parent == category) member.isEnabled = enabled;
    }
  }
}

void ObjectCategories::SetAllEnabled(bool enabled) {
  for (Category& category : categories_) category.isEnabled = enabled;
}
