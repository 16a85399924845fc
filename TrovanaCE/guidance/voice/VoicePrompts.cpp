#include "guidance/voice/VoicePrompts.h"

#include <algorithm>
#include <utility>

#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "core/HostCommandQueue.h"
#include "mapdata/packages/PackageManager.h"

namespace {

// This holds several phrases. A host that falls further behind would only speak of junctions that the car has passed.
constexpr size_t kMaxWaitingWords = 64;

}  // namespace

VoicePrompts::VoicePrompts(std::function<int()> volume)
    : volume_(std::move(volume)), baseFolder_(WithSeparator(VoicePath())) {}

void VoicePrompts::Turns::Say(std::u16string_view word, bool moreFollows) {
  prompts_.Say("Turn ", word, moreFollows);
  hasSpoken_ = true;
}

void VoicePrompts::Turns::Withdraw() {
  if (!std::exchange(hasSpoken_, false)) return;
  prompts_.waiting_.emplace_back("TurnMade");
  prompts_.Flush();
}

void VoicePrompts::Say(std::string_view kind, std::u16string_view word, bool moreFollows) {
  if (!enabled_ || volume_() == 0) return;
  std::u16string name(word);
  WcsToLowerInPlace(name);
  std::string command = std::string(kind) + WcsToMb(BuildPath(name)) + (moreFollows ? "*" : "");
  if (command.size() > kMaxHostCommandBytes || waiting_.size() >= kMaxWaitingWords) return;
  waiting_.push_back(std::move(command));
  Flush();
}

void VoicePrompts::Flush() {
  while (!waiting_.empty() && PushHostCommand(waiting_.front())) waiting_.pop_front();
}

void VoicePrompts::SetEnabled(bool on) {
  enabled_ = on;
  if (!on) waiting_.clear();
}

std::u16string VoicePrompts::BuildPath(std::u16string_view word) const {
  const auto package = voiceFolders_.find(voice_);
  std::u16string path =
      package != voiceFolders_.end() ? package->second : baseFolder_ + language_ + u'\\' + voice_ + u'\\';
  return path.append(word) + u'.' + language_ + u".wav";
}

void VoicePrompts::InitVoice(std::u16string_view language, const PackageManager* packages) {
  if (!language.empty() && language != language_) {
    language_ = language;
    voice_ = u"default";
  }
  RefreshVoices(packages);
}

size_t VoicePrompts::RefreshVoices(const PackageManager* packages) {
  voices_.clear();
  voiceFolders_.clear();
  if (packages) ListPackageVoices(*packages);
  ListFolderVoices();
  const auto isChosen = [this](const std::u16string& name) { return SameWord(name, voice_); };
  if (!voices_.empty() && std::ranges::none_of(voices_, isChosen)) voice_ = voices_.front();
  return voices_.size();
}

void VoicePrompts::ListPackageVoices(const PackageManager& packages) {
  for (const PackageInfo& package : packages.GetPackagesOfType(PackageInfo::kVoicePack)) {
    if (!package.id.starts_with(language_)) continue;
    // A package that was extracted in this run still names its folder from the voice folder on.
    const bool isWhole = package.folder.starts_with(baseFolder_);
    voices_.push_back(package.name);
    voiceFolders_[package.name] = WithSeparator(isWhole ? package.folder : baseFolder_ + package.folder);
  }
}

// Packages are extracted to the same place.
void VoicePrompts::ListFolderVoices() {
  for (const std::u16string& folder : FindFilesRecursive(baseFolder_ + language_, u"*", FindKind::kFolders, true)) {
    const auto isPackage = [&](const auto& package) { return SameWord(package.second, WithSeparator(folder)); };
    if (std::ranges::none_of(voiceFolders_, isPackage)) voices_.emplace_back(PathFile(folder));
  }
}
