// The categories that the objects of a set belong to, such as the towns of streets, and which of them searches include.
// Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/objects/ObjectSetFormat.h"

// Categories are known by their number, -1 for none.
class ObjectCategories {
public:
  // A text whose offset lies outside the pool reads as empty.
  void Assign(std::span<const ObjectCategoryRecord> records, std::u16string_view textPool);

  int Count() const { return static_cast<int>(categories_.size()); }
  bool Has(int category) const { return category >= 0 && category < Count(); }
  // Returns an empty name for an invalid category.
  std::u16string_view GetName(int category) const {
    return Has(category) ? categories_[category].name : std::u16string_view();
  }
  std::u16string_view GetKey(int category) const {
    return Has(category) ? categories_[category].key : std::u16string_view();
  }
  int GetParent(int category) const { return Has(category) ? categories_[category].parent : -1; }
  // Names are compared without regard to case.
  int Find(std::u16string_view name) const;
  // Returns the category of this name, giving the name to a spare category if necessary. Returns -1 when none is spare.
  int FindOrAssign(std::u16string_view name);

  // All categories are enabled at first.
  bool IsEnabled(int category) const { return Has(category) && categories_[category].isEnabled; }
  bool IsAnyEnabled() const;
  // Enabling or disabling a group also switches its members.
  void SetEnabled(int category, bool enabled);
  void SetAllEnabled(bool enabled);

private:
  struct Category {
    std::u16string name;
    std::u16string key;
    int parent = -1;
    uint16_t flags = 0;
    bool isEnabled = true;
  };

  void SortNames();

  std::vector<Category> categories_;
  std::vector<int> byName_;
};
