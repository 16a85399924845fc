// A list of listeners that is safe against changes while it is called.
//
// Whoever adds a listener gets a subscription and keeps it, usually as its last member: the listener leaves the list when
// the subscription goes. Either of list and subscription may go first. A listener that leaves during a call isn't called
// any more, and one that comes during a call is first called the next time. Calls may nest. One thread only.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

using Subscription = std::shared_ptr<void>;

template <class Listener>
class Listeners {
public:
  [[nodiscard]] Subscription Add(Listener& listener) {
    if (calls_ == 0) std::erase_if(entries_, [](const auto& entry) { return entry.expired(); });
    std::shared_ptr<Listener> subscription(&listener, [](Listener*) {});
    entries_.push_back(subscription);
    return subscription;
  }

  // Calls `call(listener)` for each, the oldest first. The list must outlive the call.
  template <class Call>
  void CallEach(Call call) {
    const Nesting nesting(calls_);
    for (size_t i = 0, count = entries_.size(); i < count; ++i) {
      // The entry isn't kept locked, so that a listener that leaves is gone for nested calls too.
      if (Listener* listener = entries_[i].lock().get()) call(*listener);
    }
  }

private:
  struct Nesting {
    explicit Nesting(int& calls) : calls(++calls) {}
    ~Nesting() { --calls; }
    int& calls;
  };

  std::vector<std::weak_ptr<Listener>> entries_;
  int calls_ = 0;  // Entries keep their places while a call is under way.
};
