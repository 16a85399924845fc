// Plays voice prompts in order, on a thread of its own, so that nobody waits for the audio.
//
// Prompts that follow each other without a gap are one run. While it lasts the device's volume is the driver's, and
// other programs know that guidance speaks, to turn down their music.
//
// A sound device may hold up a prompt, or hang for good. What is overdue by then isn't said any more.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

#include "platform/Sound.h"

class HostProgram;

class SoundQueue {
public:
  explicit SoundQueue(const HostProgram& hostProgram) : hostProgram_(hostProgram) {}
  ~SoundQueue();
  SoundQueue(const SoundQueue&) = delete;
  SoundQueue& operator=(const SoundQueue&) = delete;

  // The functions below are for the host thread only.

  // Queues a prompt by its device path in UTF-8; a trailing "*" says that its phrase goes on. Nothing is queued at volume 0.
  void Queue(std::string path, int volumePercent, bool isAboutTurn = false);
  // The car has passed the turn that the prompts so far were about. A phrase that has begun is said to its end.
  void ForgetTurn();
  // Lets what is queued play on, at most that long, and then nothing more. False when the device doesn't let go of a sound:
  // the thread, and whoever destroys the queue, may then wait for ever. For the end of the program.
  [[nodiscard]] bool Finish(uint32_t waitMs);

private:
  struct Prompt {
    std::string path;
    uint32_t askedTick = 0;
    bool phraseGoesOn = false;
    bool isAboutTurn = false;
  };

  void ThreadMain();
  void PlayRun(std::unique_lock<std::mutex>& lock);
  void ForgetOverdue();
  std::deque<Prompt>::iterator NextPhrase();
  void Announce(bool begins) const;

  const HostProgram& hostProgram_;
  platform::SoundPlayer player_;

  std::mutex mutex_;  // guards what follows
  std::condition_variable changed_;
  std::deque<Prompt> prompts_;
  bool isInPhrase_ = false;  // The first of them goes on with a phrase that has begun.
  uint32_t volume_ = 0;
  bool playing_ = false;
  bool ending_ = false;

  std::thread thread_{&SoundQueue::ThreadMain, this};  // It comes last because it uses everything above.
};
