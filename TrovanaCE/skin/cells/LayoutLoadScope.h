// Bounds the loading of one layout. A few layouts that refer to each other could otherwise fill the stack or the memory.
//
// Each element that is being loaded has a scope, and the outermost scope begins a new count. Core thread only.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

class XmlDoc;

class LayoutLoadScope {
public:
  explicit LayoutLoadScope(const XmlDoc* doc = nullptr, int32_t element = -1) {
    if (open_.empty()) count_ = 0;
    open_.emplace_back(doc, element);
  }
  ~LayoutLoadScope() { open_.pop_back(); }
  LayoutLoadScope(const LayoutLoadScope&) = delete;
  LayoutLoadScope& operator=(const LayoutLoadScope&) = delete;

  // Returns true when the innermost element is already being loaded by an outer scope.
  static bool IsRing() { return std::ranges::count(open_, open_.back()) > 1; }
  static bool HasRoom() { return open_.size() < kMaxDepth && count_ < kMaxElements; }
  // Returns false when there are too many elements, or they are nested too deeply.
  static bool CountElement() {
    ++count_;
    return HasRoom();
  }

private:
  static constexpr size_t kMaxDepth = 64;
  static constexpr size_t kMaxElements = 4000;

  static inline std::vector<std::pair<const XmlDoc*, int32_t>> open_;
  static inline size_t count_ = 0;
};
