#include "LibMain/Sound.h"

#include <algorithm>
#include <chrono>

#include "LibMain/HostProgram.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/text/CodePage.h"
#include "platform/Window.h"

namespace {

// Other programs need a moment to turn their sound down.
constexpr auto kAnnounceTime = std::chrono::milliseconds(300);
// A device that works stops in far less.
constexpr auto kStopTime = std::chrono::milliseconds(2000);
// This is one percent of full volume on both channels.
constexpr double kVolumePercent = 42949672.95;

}  // namespace

void SoundQueue::Queue(std::string path, int volumePercent) {
  if (volumePercent <= 0) return;
  if (path.ends_with('*')) path.pop_back();
  {
    std::lock_guard lock(mutex_);
    if (ending_) return;
    paths_.push_back(std::move(path));
    volume_ = SaturateCast<uint32_t>(volumePercent * kVolumePercent);
  }
  changed_.notify_all();
}

bool SoundQueue::Finish(uint32_t waitMs) {
  {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, std::chrono::milliseconds(waitMs), [this] { return paths_.empty() && !playing_; });
    ending_ = true;
    paths_.clear();
  }
  changed_.notify_all();
  player_.Stop();
  std::unique_lock lock(mutex_);
  return changed_.wait_for(lock, kStopTime, [this] { return !playing_; });
}

void SoundQueue::ThreadMain() {
  std::unique_lock lock(mutex_);
  while (!ending_) {
    if (paths_.empty()) {
      changed_.wait(lock);
      continue;
    }
    playing_ = true;
    PlayRun(lock);
    playing_ = false;
    changed_.notify_all();
  }
}

// The caller holds the lock. It is released while a prompt plays.
void SoundQueue::PlayRun(std::unique_lock<std::mutex>& lock) {
  lock.unlock();
  Announce(true);
  lock.lock();
  changed_.wait_for(lock, kAnnounceTime, [this] { return ending_; });

  const uint32_t volumeBefore = platform::SoundVolume();
  while (!paths_.empty()) {
    const std::string path = std::move(paths_.front());
    paths_.pop_front();
    const uint32_t volume = volume_;
    lock.unlock();
    platform::SetSoundVolume(volume);
    player_.Play(MbToWcs(path));
    lock.lock();
  }
  lock.unlock();
  player_.Rest();
  platform::SetSoundVolume(volumeBefore);
  Announce(false);
  lock.lock();
}

void SoundQueue::Announce(bool begins) const {
  static const uint32_t guidance = platform::RegisterMessage("NAV_VOICE_GUIDANCE");
  static const uint32_t start = platform::RegisterMessage("NAVI_START_GUIDENCE");
  static const uint32_t stop = platform::RegisterMessage("NAVI_STOP_GUIDENCE");
  platform::Broadcast(guidance, begins, 0);
  platform::Broadcast(begins ? start : stop, 0, 0);
  hostProgram_.TellSpeaking(begins);
}
