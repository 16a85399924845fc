// Plays wave files, one after the other.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace platform {

// One thread plays; any thread may stop it. A sound takes its time also where no audio device is to be had, so that
// what is tied to its end stays true.
class SoundPlayer {
public:
  SoundPlayer();
  ~SoundPlayer();
  SoundPlayer(const SoundPlayer&) = delete;
  SoundPlayer& operator=(const SoundPlayer&) = delete;

  // Returns when the sound is over; at once and silently when the file is missing or no wave file, or after Stop.
  bool Play(std::u16string_view path);
  // Gives the audio device back until the next Play. For the end of a run of sounds; same thread as Play.
  void Rest();
  // Ends the sound that plays and keeps all later ones silent.
  void Stop();

private:
  struct State;
  std::unique_ptr<State> state_;
};

// The device's volume: the left channel in the low half, the right one in the high half, 0xFFFF is full. Any thread.
uint32_t SoundVolume();
void SetSoundVolume(uint32_t volume);

}  // namespace platform
