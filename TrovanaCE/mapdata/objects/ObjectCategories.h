// What the objects of a set belong to, such as streets to their towns, and which of it searches look at. Core thread only.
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
  // Texts outside the pool are empty.
  void Assign(std::span<const ObjectCategoryRecord> records, std::u16string_view textPool);

  int Count() const { return static_cast<int>(categories_.size()); }
  bool Has(int category) const { return category >= 0 && category < Count(); }
  // Empty for a number that is none.
  std::u16string_view GetName(int category) const {
    return Has(category) ? categories_[category].name : std::u16string_view();
  }
  std::u16string_view GetKey(int category) const {
    return Has(category) ? categories_[category].key : std::u16string_view();
  }
  int GetParent(int category) const { return Has(category) ? categories_[category].parent : -1; }
  // Without regard to case.
  int Find(std::u16string_view name) const;
  // Names one of the categories that are kept free for it, unless there is one of the name. -1 when none is free.
  int FindOrAssign(std::u16string_view name);

  // All are on at first.
  bool IsEnabled(int category) const { return Has(category) && categories_[category].isEnabled; }
  bool IsAnyEnabled() const;
  // A group switches what belongs to it, too.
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
