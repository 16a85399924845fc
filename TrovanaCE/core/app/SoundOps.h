// Sounds and the voice.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SoundOps {
public:
  virtual ~SoundOps() = default;

  virtual bool IsSoundOn() const = 0;
  virtual void SetSoundOn(bool) = 0;
  virtual int GetVolume() const = 0;  // 0 to 100
  virtual void SetVolume(int) = 0;
  virtual void PlaySound(std::u16string_view name, bool moreFollows = false) = 0;

  virtual std::vector<std::u16string> GetVoicePacks() const = 0;
  virtual std::u16string GetVoicePack() const = 0;
  virtual void SetVoicePack(std::u16string_view) = 0;
  virtual void SetDefaultVoice() = 0;  // looks for the voices of the current language
};
