#include "app/AppSound.h"

#include <algorithm>

#include "app/Shared.h"
#include "core/HostCommandQueue.h"
#include "guidance/voice/VoicePrompts.h"
#include "skin/TrResources.h"

namespace {

VoicePrompts* Voice() { return Work() ? Work()->GetVoicePrompts() : nullptr; }

}  // namespace

bool AppSound::IsSoundOn() const { return Voice() && Voice()->IsEnabled(); }

void AppSound::SetSoundOn(bool on) {
  if (Voice()) Voice()->SetEnabled(on);
}

void AppSound::SetVolume(int percent) {
  volume_ = std::clamp(percent, 0, 100);
  PushHostCommand("Volume " + std::to_string(volume_));
}

void AppSound::PlaySound(std::u16string_view name, bool moreFollows) {
  if (Voice()) Voice()->Say(name, moreFollows);
  OnSoundPlayed(name);
}

std::vector<std::u16string> AppSound::GetVoicePacks() const {
  return Voice() ? Voice()->GetVoiceList() : std::vector<std::u16string>();
}

std::u16string AppSound::GetVoicePack() const { return Voice() ? Voice()->GetVoiceName() : std::u16string(); }

// A name from the settings may be that of a voice that is gone, or of another language: it would silence the program.
void AppSound::SetVoicePack(std::u16string_view name) {
  if (Voice() && std::ranges::count(Voice()->GetVoiceList(), name) != 0) Voice()->SetVoice(name);
}

void AppSound::SetDefaultVoice() {
  const TrResources& skin = GetSkinResources();
  if (Voice()) Voice()->InitVoice(skin.GetLanguageShortName(skin.GetLanguage()), Work()->GetPackages());
}
