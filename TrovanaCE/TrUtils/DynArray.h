// A growable array of plain records that can also be a fixed view of somebody else's memory.
//
// It is for the flat tables that are read from files in one piece, mapped in place and written back whole; everywhere
// else std::vector does. Memory comes from jMem. A fixed view never grows, moves or frees its buffer. When memory runs
// out the array is empty and the operation answers null or false. Not shared between threads without a lock.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>

#include "VmJCore/jMem.h"

template <class T>
class DynArray {
  static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= alignof(std::max_align_t));

public:
  explicit DynArray(uint32_t step = 256) : step_(step ? step : 1) {}
  DynArray(const DynArray& other) : step_(other.step_) { Append(other.Span()); }
  DynArray(DynArray&& other) noexcept { Swap(other); }
  DynArray& operator=(DynArray other) noexcept {
    Swap(other);
    return *this;
  }
  ~DynArray() { Free(); }

  // Empties the array and gives its buffer back; a view becomes an ordinary empty array.
  void Free();
  // Empties the array and keeps its buffer; a view becomes an ordinary empty array. An array that grew many times is
  // moved to one fresh buffer, to reduce fragmentation of the heap.
  void Reset();
  // Becomes a view of n records that must outlive it.
  void AttachExternal(T* buffer, uint32_t n);

  // Each answers the address of the first new record, null when there is no room. Without a source the new records are
  // zero. The source may lie in the array itself.
  T* Push(const T& value) { return Append(std::span<const T>(&value, 1)); }
  T* Append(std::span<const T> source);
  T* Extend(uint32_t n);
  T* Insert(uint32_t index, uint32_t n, const T* source = nullptr);
  // Grows the array with zeroes up to the index when needed.
  T* SetAt(uint32_t index, const T& value);
  // Makes room for n more records without changing the count.
  bool Reserve(uint32_t n) { return Grow(n); }

  void Truncate(uint32_t n) { count_ = std::min(count_, n); }
  void RemoveRange(uint32_t index, uint32_t n);
  void ShrinkToFit();

  uint32_t Count() const { return count_; }
  bool Empty() const { return count_ == 0; }
  bool IsView() const { return !owned_; }
  uint32_t Capacity() const { return capacity_; }
  T* Data() { return data_; }
  const T* Data() const { return data_; }
  std::span<T> Span() { return {data_, count_}; }
  std::span<const T> Span() const { return {data_, count_}; }
  T* begin() { return data_; }
  T* end() { return data_ + count_; }
  const T* begin() const { return data_; }
  const T* end() const { return data_ + count_; }
  T& operator[](uint32_t i) { return data_[i]; }
  const T& operator[](uint32_t i) const { return data_[i]; }
  // Returns null for an index past the end.
  const T* At(uint32_t i) const { return i < count_ ? data_ + i : nullptr; }
  T* At(uint32_t i) { return i < count_ ? data_ + i : nullptr; }

private:
  static constexpr uint32_t kMaxRecords = 0x0FFFFFFF;

  bool Grow(uint32_t n);
  bool SetCapacity(uint32_t capacity);
  void Swap(DynArray& other) noexcept;

  uint8_t growCount_ = 0;
  bool owned_ = true;
  uint32_t count_ = 0;
  uint32_t step_ = 256;
  uint32_t capacity_ = 0;
  T* data_ = nullptr;
};

template <class T>
void DynArray<T>::Free() {
  if (owned_) jMemFree(data_);
  owned_ = true;
  data_ = nullptr;
  count_ = capacity_ = 0;
  growCount_ = 0;
}

template <class T>
void DynArray<T>::Reset() {
  if (!owned_) return Free();
  if (growCount_ >= 2) {
    const uint32_t capacity = capacity_;
    Free();
    SetCapacity(capacity);
  }
  growCount_ = 0;
  count_ = 0;
}

template <class T>
void DynArray<T>::AttachExternal(T* buffer, uint32_t n) {
  Free();
  owned_ = false;
  data_ = buffer;
  count_ = capacity_ = n;
}

template <class T>
bool DynArray<T>::SetCapacity(uint32_t capacity) {
  void* moved = jMemRealloc(data_, size_t{capacity} * sizeof(T), "DynArray", __LINE__);
  data_ = static_cast<T*>(moved);
  capacity_ = data_ ? capacity : 0;
  count_ = std::min(count_, capacity_);
  return data_ || capacity == 0;
}

template <class T>
bool DynArray<T>::Grow(uint32_t n) {
  if (!owned_) return n == 0;
  if (n <= capacity_ - count_) return true;
  if (n > kMaxRecords - count_) return false;
  if (growCount_ < 255) ++growCount_;
  // The capacity grows by at least half, so that appending one by one takes linear time.
  const uint32_t wanted = std::max(count_ + n, capacity_ + std::max(step_, capacity_ / 2));
  return SetCapacity(std::min(wanted, kMaxRecords));
}

template <class T>
T* DynArray<T>::Append(std::span<const T> source) {
  const T* from = source.data();
  const bool inside = from >= data_ && from < data_ + count_;  // the source may be this array itself
  const size_t offset = inside ? from - data_ : 0;
  if (source.size() > kMaxRecords || !Grow(static_cast<uint32_t>(source.size()))) return nullptr;
  if (inside) from = data_ + offset;
  T* fresh = data_ + count_;
  if (!source.empty()) std::memcpy(static_cast<void*>(fresh), from, source.size_bytes());
  count_ += static_cast<uint32_t>(source.size());
  return fresh;
}

template <class T>
T* DynArray<T>::Extend(uint32_t n) {
  if (!Grow(n)) return nullptr;
  T* fresh = data_ + count_;
  if (n) std::memset(static_cast<void*>(fresh), 0, size_t{n} * sizeof(T));
  count_ += n;
  return fresh;
}

template <class T>
T* DynArray<T>::Insert(uint32_t index, uint32_t n, const T* source) {
  const uint32_t before = count_;
  if (index > before || !(source ? Append({source, n}) : Extend(n))) return nullptr;
  std::rotate(data_ + index, data_ + before, data_ + count_);
  return data_ + index;
}

template <class T>
T* DynArray<T>::SetAt(uint32_t index, const T& value) {
  const T copy = value;  // The value may be one of the records, which move when the array grows.
  if (index >= kMaxRecords || (index >= count_ && !Extend(index + 1 - count_))) return nullptr;
  data_[index] = copy;
  return data_ + index;
}

template <class T>
void DynArray<T>::RemoveRange(uint32_t index, uint32_t n) {
  if (index >= count_) return;
  n = std::min(n, count_ - index);
  std::memmove(static_cast<void*>(data_ + index), data_ + index + n, size_t{count_ - index - n} * sizeof(T));
  count_ -= n;
}

template <class T>
void DynArray<T>::ShrinkToFit() {
  if (!owned_ || capacity_ == count_) return;
  if (count_ == 0) return Free();
  SetCapacity(count_);
}

template <class T>
void DynArray<T>::Swap(DynArray& other) noexcept {
  std::swap(growCount_, other.growCount_);
  std::swap(owned_, other.owned_);
  std::swap(count_, other.count_);
  std::swap(step_, other.step_);
  std::swap(capacity_, other.capacity_);
  std::swap(data_, other.data_);
}
