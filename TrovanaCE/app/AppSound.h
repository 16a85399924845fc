// Sounds and the voice. Without a voice of the current language the program is silent.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppSound : public virtual TrApp {
public:
  bool IsSoundOn() const override;
  void SetSoundOn(bool on) override;
  int GetVolume() const override { return volume_; }
  void SetVolume(int percent) override;
  void PlaySound(std::u16string_view name, bool moreFollows = false) override;

  std::vector<std::u16string> GetVoicePacks() const override;
  std::u16string GetVoicePack() const override;
  void SetVoicePack(std::u16string_view name) override;
  void SetDefaultVoice() override;

private:
  int volume_ = 60;
};
