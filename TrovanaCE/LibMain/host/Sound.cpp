#include "LibMain/host/Sound.h"

#include <algorithm>
#include <chrono>
#include <functional>

#include "LibMain/host/HostProgram.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/Timers.h"
#include "TrUtils/text/CodePage.h"
#include "platform/Window.h"

namespace {

// Other programs need a moment to turn their sound down.
constexpr auto kAnnounceTime = std::chrono::milliseconds(300);
// A device that works stops in far less.
constexpr auto kStopTime = std::chrono::milliseconds(2000);
// Guidance speaks of a turn for the last time at most eleven seconds before it. Older phrases, and warnings, are about places
// that the car has passed.
constexpr uint32_t kWorthSayingMs = 11'000;
// This is one percent of full volume on both channels.
constexpr double kVolumePercent = 42949672.95;

}  // namespace

SoundQueue::~SoundQueue() {
  (void)Finish(0);
  thread_.join();
}

void SoundQueue::Queue(std::string path, int volumePercent, bool isAboutTurn) {
  if (volumePercent <= 0) return;
  const bool phraseGoesOn = path.ends_with('*');
  if (phraseGoesOn) path.pop_back();
  {
    std::lock_guard lock(mutex_);
    if (ending_) return;
    // The words of a phrase grow old together.
    const bool beginsPhrase = prompts_.empty() || !prompts_.back().phraseGoesOn;
    const uint32_t askedTick = beginsPhrase ? platform::TickCount() : prompts_.back().askedTick;
    prompts_.push_back({std::move(path), askedTick, phraseGoesOn, isAboutTurn});
    volume_ = SaturateCast<uint32_t>(volumePercent * kVolumePercent);
  }
  changed_.notify_all();
}

void SoundQueue::ForgetTurn() {
  std::lock_guard lock(mutex_);
  prompts_.erase(std::remove_if(NextPhrase(), prompts_.end(), std::mem_fn(&Prompt::isAboutTurn)), prompts_.end());
}

bool SoundQueue::Finish(uint32_t waitMs) {
  {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, std::chrono::milliseconds(waitMs), [this] { return prompts_.empty() && !playing_; });
    ending_ = true;
    prompts_.clear();
  }
  changed_.notify_all();
  player_.Stop();
  std::unique_lock lock(mutex_);
  return changed_.wait_for(lock, kStopTime, [this] { return !playing_; });
}

// Returns the first prompt that doesn't belong to the phrase that has begun.
std::deque<SoundQueue::Prompt>::iterator SoundQueue::NextPhrase() {
  if (!isInPhrase_) return prompts_.begin();
  const auto last = std::ranges::find(prompts_, false, &Prompt::phraseGoesOn);
  return last == prompts_.end() ? last : last + 1;
}

void SoundQueue::ForgetOverdue() {
  const uint32_t now = platform::TickCount();
  const auto isOverdue = [now](const Prompt& prompt) { return TicksBetween(prompt.askedTick, now) >= kWorthSayingMs; };
  prompts_.erase(std::remove_if(NextPhrase(), prompts_.end(), isOverdue), prompts_.end());
}

void SoundQueue::ThreadMain() {
  std::unique_lock lock(mutex_);
  while (!ending_) {
    if (prompts_.empty()) {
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
  for (ForgetOverdue(); !prompts_.empty(); ForgetOverdue()) {
    const Prompt prompt = std::move(prompts_.front());
    prompts_.pop_front();
    isInPhrase_ = prompt.phraseGoesOn;
    const uint32_t volume = volume_;
    lock.unlock();
    platform::SetSoundVolume(volume);
    player_.Play(MbToWcs(prompt.path));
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
