// The one owner of the process's global state: the core's context, both queues, the settings store and the archive that
// XML documents are read from.
//
// The program has a scope around its core's life, and so has every test that touches such state: all of it is fresh when
// the scope begins and again when it has ended. Only one scope exists at a time, and no other thread may use the state
// at its beginning or end.
#pragma once

#include <optional>
#include <utility>

#include "core/CoreContext.h"

class CoreScope {
public:
  CoreScope() { Reset(); }
  ~CoreScope() { Reset(); }
  CoreScope(const CoreScope&) = delete;
  CoreScope& operator=(const CoreScope&) = delete;

private:
  static void Reset();
};

// Owns an object that others reach through a pointer of the context or the work space. The pointer is set only while the
// object is whole: after its constructor, and no longer when its destructor runs.
template <class T>
class Published {
public:
  explicit Published(T*& pointer) : pointer_(pointer) {}
  ~Published() { pointer_ = nullptr; }
  Published(const Published&) = delete;
  Published& operator=(const Published&) = delete;

  template <class... Arguments>
  T& Make(Arguments&&... arguments) {
    pointer_ = nullptr;
    pointer_ = &object_.emplace(std::forward<Arguments>(arguments)...);
    return *object_;
  }
  void Reset() {
    pointer_ = nullptr;
    object_.reset();
  }
  explicit operator bool() const { return object_.has_value(); }
  T& operator*() { return *object_; }
  T* operator->() { return &*object_; }

private:
  T*& pointer_;
  std::optional<T> object_;
};
