#include "core/HostCommandQueue.h"

#include <deque>
#include <mutex>

namespace {

struct Queue {
  std::mutex mutex;
  std::deque<std::string> commands;
};

// Never destroyed: threads that outlive main may still push.
Queue& GetQueue() {
  static Queue& queue = *new Queue;
  return queue;
}

}  // namespace

bool PushHostCommand(std::string_view text) {
  if (text.size() > kMaxHostCommandBytes || text.find('\0') != text.npos) return false;
  Queue& queue = GetQueue();
  std::lock_guard lock(queue.mutex);
  if (queue.commands.size() == kMaxHostCommands) return false;
  queue.commands.emplace_back(text);
  return true;
}

std::optional<std::string> PopHostCommand() {
  Queue& queue = GetQueue();
  std::lock_guard lock(queue.mutex);
  if (queue.commands.empty()) return {};
  std::string text = std::move(queue.commands.front());
  queue.commands.pop_front();
  return text;
}
