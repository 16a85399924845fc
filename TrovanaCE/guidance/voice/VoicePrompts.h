// The program's voice. All speech is prerecorded: a phrase is a run of words, and each word is the name of a wave file,
// which the host plays in order. A word without a file is silent. Core thread only.
//
//   Voice\en\default\turnleft.en.wav      the voice "default" of the language "en"
//   <folder of a package>\turnleft.en.wav a voice that was installed as a package
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "VmJCore/Route/RouteHooks.h"

class PackageManager;

class VoicePrompts final : public VoicePlayer {
public:
  // The function tells the volume in percent; at 0 nothing is said.
  explicit VoicePrompts(std::function<int()> volume);

  // A phrase ends with a word, which may be empty, for which moreFollows is false.
  void Say(std::u16string_view word, bool moreFollows) override { Say({}, word, moreFollows); }
  VoicePlayer& ForTurns() override { return turns_; }
  // Hands on the words for which the host's queue had no room. Call it on every tick.
  void Flush();

  void SetEnabled(bool on);
  bool IsEnabled() const { return enabled_; }

  // Looks for the voices of a language, given by its short name. Another language begins with its voice "default".
  // The packages may be null.
  void InitVoice(std::u16string_view language, const PackageManager* packages);
  // Lists the installed packages of the language and the voices in its folder. The present voice changes only when it is
  // gone. Returns the number of voices.
  size_t RefreshVoices(const PackageManager* packages);
  const std::vector<std::u16string>& GetVoiceList() const { return voices_; }
  const std::u16string& GetVoiceName() const { return voice_; }
  void SetVoice(std::u16string_view name) { voice_ = name; }

  std::u16string BuildPath(std::u16string_view word) const;

private:
  class Turns final : public VoicePlayer {
  public:
    explicit Turns(VoicePrompts& prompts) : prompts_(prompts) {}
    void Say(std::u16string_view word, bool moreFollows) override;
    void Withdraw() override;

  private:
    VoicePrompts& prompts_;
    bool hasSpoken_ = false;  // since the last withdrawal
  };

  void Say(std::string_view kind, std::u16string_view word, bool moreFollows);
  void ListPackageVoices(const PackageManager& packages);
  void ListFolderVoices();

  std::function<int()> volume_;
  std::u16string baseFolder_;
  std::u16string language_ = u"en";
  std::u16string voice_ = u"default";
  std::vector<std::u16string> voices_;
  std::map<std::u16string, std::u16string> voiceFolders_;  // These are the folders of the voices from packages.
  std::deque<std::string> waiting_;                        // These host commands haven't been queued yet.
  bool enabled_ = true;
  Turns turns_{*this};
};
