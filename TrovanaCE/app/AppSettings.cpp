#include "app/AppSettings.h"

#include <algorithm>

#include "TrUtils/CodePage.h"
#include "TrUtils/Paths.h"
#include "TrUtils/WideString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "core/HostCommandQueue.h"
#include "navi/TrNaviView.h"
#include "style/TrResCatalog.h"

namespace {

// As the levels of detail name them, and as views do.
constexpr SizeMode kSizeModes[] = {SizeMode::kSmallest, SizeMode::kSmall, SizeMode::kNormal, SizeMode::kLarge,
                                   SizeMode::kLargest};

DetailLevel ToLevel(SizeMode mode) {
  return static_cast<DetailLevel>(std::ranges::find(kSizeModes, mode) - std::begin(kSizeModes));
}

// What the dictionaries of the maps' objects are called.
constexpr std::u16string_view kPlaces = u"GeneralPOI";
constexpr std::u16string_view kSigns = u"TrafficSign";
constexpr std::u16string_view kCameras = u"Radars";

const TrDictionary::Group& WarningFlag(WarnBy by) {
  return by == WarnBy::kVoice ? TrDictionary::kWarned : TrDictionary::kSpeedPrompt;
}

std::vector<int32_t> Categories(const TrDictionary* dictionary) {
  std::vector<int32_t> categories;
  if (!dictionary) return categories;
  for (int32_t category = dictionary->FirstCategory(dictionary->Top()); category != TrDictionary::kNone;
       category = dictionary->NextCategory(category)) {
    categories.push_back(category);
  }
  return categories;
}

bool IsOn(const TrDictionary* dictionary, int32_t category, const TrDictionary::Group& flag) {
  return dictionary->GetFlags(category) & (flag.on | flag.partly);
}

bool IsAnyWarned(const TrDictionary* dictionary, WarnBy by) {
  return std::ranges::any_of(Categories(dictionary), [&](int32_t category) {
    return (dictionary->GetFlags(category) & TrDictionary::kSelected) && IsOn(dictionary, category, WarningFlag(by));
  });
}

TrDrawParams* DrawParams() {
  TrNaviView* view = GetCoreContext().view;
  return view ? &view->Params() : nullptr;
}

// Only what the dictionary lets users switch.
void Switch(TrDictionary* dictionary, int32_t category, const TrDictionary::Group& flag, bool on) {
  if (dictionary->GetFlags(category) & TrDictionary::kSelected) dictionary->SetGroupFlag(category, flag, on);
}

void WarnOfAll(TrDictionary* dictionary, WarnBy by, bool on) {
  if (IsAnyWarned(dictionary, by) == on) return;
  for (const int32_t category : Categories(dictionary)) Switch(dictionary, category, WarningFlag(by), on);
}

}  // namespace

// Whoever builds a keeper adds it here, and overrides its getters and setters.
bool TrAppSettings::HasKeeper(const Setting& setting) const {
  switch (setting.keeper) {
    case Keeper::kApplication:
      return true;
    case Keeper::kMapView:
      return GetCoreContext().view;
    case Keeper::kDictionaries:
      return GetDictionary(kPlaces) && GetDictionary(kSigns) && GetDictionary(kCameras);
    default:
      return false;
  }
}

TrDictionary* TrAppSettings::GetDictionary(std::u16string_view topic) const {
  const WorkSpace* workSpace = GetCoreContext().workSpace;
  TrResCatalog* catalog = workSpace ? workSpace->GetResCatalog() : nullptr;
  return catalog ? catalog->GetDictionary(topic) : nullptr;
}

// The map's look

DetailLevel TrAppSettings::GetTextSize() const {
  return DrawParams() ? ToLevel(DrawParams()->sizeMode) : DetailLevel::kNormal;
}

void TrAppSettings::SetTextSize(DetailLevel size) {
  if (!DrawParams()) return;
  DrawParams()->sizeMode = kSizeModes[static_cast<int>(size)];
  SetMapActive(true);
}

DetailLevel TrAppSettings::GetQuality() const {
  return DrawParams() ? ToLevel(DrawParams()->textSizeMode) : DetailLevel::kNormal;
}

void TrAppSettings::SetQuality(DetailLevel quality) {
  if (!DrawParams()) return;
  DrawParams()->textSizeMode = kSizeModes[static_cast<int>(quality)];
  SetMapActive(true);
}

uint32_t TrAppSettings::GetPerspMode() const {
  const TrDrawParams* params = DrawParams();
  if (!params) return 0;
  return params->objects3D * kPersp3DObjects | params->junctions3D * kPersp3DJunctions |
         params->sightsSprite * kPerspSights;
}

void TrAppSettings::SetPerspMode(uint32_t mode) {
  TrDrawParams* params = DrawParams();
  if (!params) return;
  params->objects3D = mode & kPersp3DObjects;
  params->junctions3D = mode & kPersp3DJunctions;
  params->sightsSprite = mode & kPerspSights;
}

double TrAppSettings::GetScreenSize() const {
  const TrNaviView* view = GetCoreContext().view;
  return view && view->GetDevice() ? view->GetDevice()->GetScreenDiagonal() : TrApp::GetScreenSize();
}

void TrAppSettings::SetScreenSize(double inches) {
  TrNaviView* view = GetCoreContext().view;
  if (view && view->SetScreenDiagonal(inches)) screenChosen_ = true;
}

std::u16string TrAppSettings::GetMapsFolder() const { return mapsFolder_.empty() ? MapsDirNoCreate() : mapsFolder_; }

// Warnings. Settings are applied at every start, and somebody may have switched single classes of objects: so these leave
// alone what is as it should be on the whole.

bool TrAppSettings::IsRadarWarned(WarnBy by) const { return IsAnyWarned(GetDictionary(kCameras), by); }
void TrAppSettings::SetWarnRadars(WarnBy by, bool on) { WarnOfAll(GetDictionary(kCameras), by, on); }
bool TrAppSettings::IsTrafficSignWarned(WarnBy by) const { return IsAnyWarned(GetDictionary(kSigns), by); }
void TrAppSettings::SetWarnTrafficSigns(WarnBy by, bool on) { WarnOfAll(GetDictionary(kSigns), by, on); }

bool TrAppSettings::IsShown(std::u16string_view topic) const {
  const TrDictionary* dictionary = GetDictionary(topic);
  return dictionary && (dictionary->GetAllFlags() & TrDictionary::kOnMap.on);
}

void TrAppSettings::Show(std::u16string_view topic, bool on) {
  if (IsShown(topic) != on && GetDictionary(topic)) GetDictionary(topic)->SetGroupAll(TrDictionary::kOnMap, on);
  SetMapActive(true);
}

bool TrAppSettings::IsShowRadars() const { return IsShown(kCameras); }
void TrAppSettings::SetShowRadars(bool on) { Show(kCameras, on); }
bool TrAppSettings::IsShowTraffic() const { return IsShown(kSigns); }
void TrAppSettings::SetShowTraffic(bool on) { Show(kSigns, on); }

void TrAppSettings::FillPoiWarnList(SettingsList& choices) {
  const TrDictionary* places = GetDictionary(kPlaces);
  for (const int32_t category : Categories(places)) {
    choices.AddOption(places->GetAcron(category), IsOn(places, category, TrDictionary::kWarned));
  }
}

void TrAppSettings::ApplyPoiWarnList(const SettingsList& choices) {
  TrDictionary* places = GetDictionary(kPlaces);
  for (const int32_t category : Categories(places)) {
    const SettingsNode* choice = choices.FindByKey(places->GetAcron(category));
    if (!choice || choice->IsChecked() == IsOn(places, category, TrDictionary::kWarned)) continue;
    Switch(places, category, TrDictionary::kWarned, choice->IsChecked());
  }
}

// Sound and device

void TrAppSettings::SetVolume(int percent) {
  volume_ = std::clamp(percent, 0, 100);
  PushHostCommand("Volume " + std::to_string(volume_));
}

void TrAppSettings::SetSysIcon(bool on) {
  sysIcon_ = on;
  PushHostCommand(on ? "SYSICONAdd" : "SYSICONDelete");
}

bool TrAppSettings::IsMemoryIndicator() const { return GetCoreContext().memoryIndicatorMb != 0; }
void TrAppSettings::SetMemoryIndicator(int megabytes) { GetCoreContext().memoryIndicatorMb = megabytes; }

// Languages

void TrAppSettings::SetLanguage(int id) {
  languageId_ = id;
  SetSettingsChanged();
}

int TrAppSettings::GetSystemLanguageId() const {
  constexpr int kEnglish = 'e' << 8 | 'n';
  const std::string& codes = GetCoreContext().languageCode;  // one or more, separated by commas
  if (codes.empty()) return languageId_;
  const std::vector<SkinLanguage> languages = GetLanguages();
  for (const std::u16string& code : WStringSplit(MbToWcs(codes, kCpSystem), u",")) {
    const auto found = std::ranges::find(languages, code, &SkinLanguage::code);
    if (found != languages.end()) return found->id;
  }
  return languageId_ ? languageId_ : kEnglish;
}
