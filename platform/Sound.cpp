#include "platform/Sound.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/DeviceIni.h"
#include "platform/Files.h"
#include "platform/Text.h"
#include "platform/machine/Desktop.h"

namespace platform {

namespace {

using std::chrono::milliseconds;

std::atomic<uint32_t> soundVolume{0xFFFFFFFF};

// A wave file in memory, at the device's volume.
struct Wave {
  SDL_AudioSpec spec = {};
  std::vector<Uint8> samples;

  milliseconds Length() const {
    const uint64_t second = static_cast<uint64_t>(spec.freq) * spec.channels * (SDL_AUDIO_BITSIZE(spec.format) / 8);
    return milliseconds(samples.size() * 1000 / std::max<uint64_t>(second, 1));
  }
};

bool LoadWave(std::u16string_view path, Wave& wave) {
  const File file(OpenFile(path, "rb"));
  if (!file) return false;
  constexpr uint64_t kLongest = 64 << 20;  // Whatever is longer has a damaged size.
  std::vector<Uint8> bytes(std::min(FileSize(file.get()), kLongest));
  bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
  if (bytes.empty()) return false;
  Uint8* samples = nullptr;
  Uint32 size = 0;
  SDL_RWops* source = SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size()));
  if (!SDL_LoadWAV_RW(source, 1, &wave.spec, &samples, &size)) return false;
  // Both channels have the same volume.
  const int volume = static_cast<int>((soundVolume & 0xFFFF) * SDL_MIX_MAXVOLUME / 0xFFFF);
  wave.samples.assign(size, wave.spec.silence);
  SDL_MixAudioFormat(wave.samples.data(), samples, wave.spec.format, size, volume);
  SDL_FreeWAV(samples);
  return true;
}

}  // namespace

struct SoundPlayer::State {
  std::mutex mutex;
  std::condition_variable stopping;
  bool stopped = false;

  // Only the playing thread uses these. The device stays open between sounds, so that the words of an announcement
  // follow each other without a gap.
  std::optional<SdlUse> sdl;
  SDL_AudioDeviceID device = 0;
  SDL_AudioSpec spec = {};

  void OpenDevice(const SDL_AudioSpec& wanted);
  void CloseDevice();
  // Sleeps for the time, and returns true when Stop ended the sleep early.
  bool Wait(milliseconds time) {
    std::unique_lock lock(mutex);
    return stopping.wait_for(lock, time, [this] { return stopped; });
  }
  void WaitForEnd(milliseconds length);
};

void SoundPlayer::State::OpenDevice(const SDL_AudioSpec& wanted) {
  const bool fits = spec.freq == wanted.freq && spec.channels == wanted.channels && spec.format == wanted.format;
  if (sdl && fits) return;  // A missing device isn't asked for again either, since that takes time.
  if (device) SDL_CloseAudioDevice(device);
  if (!sdl) sdl.emplace(SDL_INIT_AUDIO);
  spec = wanted;
  SDL_AudioSpec asked = wanted;
  asked.samples = 1024;
  asked.callback = nullptr;
  device = *sdl ? SDL_OpenAudioDevice(nullptr, 0, &asked, nullptr, 0) : 0;
  if (device) SDL_PauseAudioDevice(device, 0);
}

void SoundPlayer::State::CloseDevice() {
  if (device) SDL_CloseAudioDevice(device);
  device = 0;
  sdl.reset();
}

void SoundPlayer::State::WaitForEnd(milliseconds length) {
  if (!device) {
    Wait(length);
    return;
  }
  // A device that has stopped taking samples must not hold up the announcements for ever.
  const auto latest = std::chrono::steady_clock::now() + length + milliseconds(1000);
  while (SDL_GetQueuedAudioSize(device) > 0 && std::chrono::steady_clock::now() < latest) {
    if (Wait(milliseconds(5))) break;
  }
  SDL_ClearQueuedAudio(device);
}

SoundPlayer::SoundPlayer() : state_(std::make_unique<State>()) {}

SoundPlayer::~SoundPlayer() { Rest(); }

bool SoundPlayer::Play(std::u16string_view path) {
  Wave wave;
  if (state_->Wait({}) || !LoadWave(path, wave)) return false;
  Journal("sound " + ToUtf8(path));
  state_->OpenDevice(wave.spec);
  if (state_->device) SDL_QueueAudio(state_->device, wave.samples.data(), static_cast<Uint32>(wave.samples.size()));
  state_->WaitForEnd(wave.Length());
  return true;
}

void SoundPlayer::Rest() { state_->CloseDevice(); }

void SoundPlayer::Stop() {
  std::lock_guard lock(state_->mutex);
  state_->stopped = true;
  state_->stopping.notify_all();
}

uint32_t SoundVolume() { return soundVolume; }

void SetSoundVolume(uint32_t volume) { soundVolume = volume; }

}  // namespace platform
