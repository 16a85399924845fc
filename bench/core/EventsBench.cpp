// Events from three threads to the core, against the same through a plain deque under a lock.
#include <chrono>
#include <deque>
#include <thread>

#include "Bench.h"
#include "core/EventQueue.h"
#include "platform/Clock.h"

namespace {

constexpr int kPosters = 3, kEach = 100000;

class PlainQueue {
public:
  void Post(SystemMessage&& message) {
    message.tick = platform::TickCount();
    {
      std::lock_guard lock(mutex_);
      messages_.push_back(std::move(message));
    }
    posted_.notify_one();
  }
  bool Take(SystemMessage& next) {
    std::lock_guard lock(mutex_);
    if (messages_.empty()) return false;
    next = std::move(messages_.front());
    messages_.pop_front();
    return true;
  }
  void Wait(uint32_t ms) {
    std::unique_lock lock(mutex_);
    posted_.wait_for(lock, std::chrono::milliseconds(ms), [this] { return !messages_.empty(); });
  }

private:
  std::mutex mutex_;
  std::condition_variable posted_;
  std::deque<SystemMessage> messages_;
};

template <class Queue>
uint64_t PostAndTake() {
  static Queue queue;  // lives as long as the program, as the core's does
  std::vector<std::thread> posters;
  for (int i = 0; i < kPosters; ++i) {
    posters.emplace_back([] {
      for (int n = 0; n < kEach; ++n) queue.Post({.id = SystemMessageId::kKeyDown, .p = {n}});
    });
  }
  uint64_t sum = 0;
  SystemMessage message;
  for (int taken = 0; taken < kPosters * kEach;) {
    if (queue.Take(message)) {
      sum += static_cast<uint64_t>(message.P(1));
      ++taken;
    } else {
      queue.Wait(20);
    }
  }
  for (std::thread& poster : posters) poster.join();
  return sum;
}

const Bench events([] { Compare("events_300k", PostAndTake<EventQueue>, PostAndTake<PlainQueue>); });

}  // namespace
