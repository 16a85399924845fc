#include "app/drive/AppWarnings.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "View/places/OnlinePoiLayer.h"
#include "app/Shared.h"
#include "navi/NaviWarnings.h"
#include "navi/TrNaviView.h"
#include "style/TrResCatalog.h"

namespace {

// These are the names of the dictionaries of map objects.
constexpr std::u16string_view kPlaces = u"GeneralPOI";
constexpr std::u16string_view kSigns = u"TrafficSign";
constexpr std::u16string_view kCameras = u"Radars";
// This category of the signs has a setting of its own, so those for signs leave it out.
constexpr std::u16string_view kLaneSigns = u"TRLMAN";

const TrDictionary::Group& WarningFlag(WarnBy by) {
  return by == WarnBy::kVoice ? TrDictionary::kWarned : TrDictionary::kSpeedPrompt;
}

std::vector<int32_t> Categories(const TrDictionary* dictionary) {
  std::vector<int32_t> categories;
  if (!dictionary) return categories;
  for (int32_t category = dictionary->FirstCategory(dictionary->Top()); category != TrDictionary::kNone;
       category = dictionary->NextCategory(category)) {
    if (dictionary->GetAcron(category) != kLaneSigns) categories.push_back(category);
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

// Switches the flag for the objects of a category, unless the dictionary keeps users from switching that one.
void Switch(TrDictionary* dictionary, int32_t category, const TrDictionary::Group& flag, bool on) {
  if (dictionary->GetFlags(category) & TrDictionary::kSelected) dictionary->SetGroupFlag(category, flag, on);
}

void WarnOfAll(TrDictionary* dictionary, WarnBy by, bool on) {
  if (IsAnyWarned(dictionary, by) == on) return;
  for (const int32_t category : Categories(dictionary)) Switch(dictionary, category, WarningFlag(by), on);
}

TrDictionary* GetDictionary(std::u16string_view topic) {
  TrResCatalog* catalog = Work() ? Work()->GetResCatalog() : nullptr;
  return catalog ? catalog->GetDictionary(topic) : nullptr;
}

bool IsShown(std::u16string_view topic) {
  const TrDictionary* dictionary = GetDictionary(topic);
  return std::ranges::any_of(Categories(dictionary),
                             [&](int32_t category) { return IsOn(dictionary, category, TrDictionary::kOnMap); });
}

TrWarnings* Warner() { return Work() ? Work()->GetWarnings() : nullptr; }

}  // namespace

bool AppWarnings::HasDictionaries() {
  return GetDictionary(kPlaces) && GetDictionary(kSigns) && GetDictionary(kCameras);
}

// Settings are applied at every start, and the user may have switched single classes of objects. These setters
// therefore change nothing when the group as a whole is already in the wanted state.

bool AppWarnings::IsRadarWarned(WarnBy by) const { return IsAnyWarned(GetDictionary(kCameras), by); }
void AppWarnings::SetWarnRadars(WarnBy by, bool on) { WarnOfAll(GetDictionary(kCameras), by, on); }
bool AppWarnings::IsTrafficSignWarned(WarnBy by) const { return IsAnyWarned(GetDictionary(kSigns), by); }
void AppWarnings::SetWarnTrafficSigns(WarnBy by, bool on) { WarnOfAll(GetDictionary(kSigns), by, on); }

void AppWarnings::Show(std::u16string_view topic, bool on) {
  if (IsShown(topic) != on && GetDictionary(topic)) GetDictionary(topic)->SetGroupAll(TrDictionary::kOnMap, on);
  SetMapActive(true);
}

bool AppWarnings::IsShowRadars() const { return IsShown(kCameras); }
void AppWarnings::SetShowRadars(bool on) { Show(kCameras, on); }
bool AppWarnings::IsShowTraffic() const { return IsShown(kSigns); }
void AppWarnings::SetShowTraffic(bool on) { Show(kSigns, on); }

void AppWarnings::FillPoiWarnList(SettingsList& choices) {
  const TrDictionary* places = GetDictionary(kPlaces);
  for (const int32_t category : Categories(places)) {
    choices.AddOption(places->GetAcron(category), IsOn(places, category, TrDictionary::kWarned));
  }
}

void AppWarnings::ApplyPoiWarnList(const SettingsList& choices) {
  TrDictionary* places = GetDictionary(kPlaces);
  for (const int32_t category : Categories(places)) {
    const SettingsNode* choice = choices.FindByKey(places->GetAcron(category));
    if (!choice || choice->IsChecked() == IsOn(places, category, TrDictionary::kWarned)) continue;
    Switch(places, category, TrDictionary::kWarned, choice->IsChecked());
  }
}

void AppWarnings::SetTrLane(int mode) {
  TrApp::SetTrLane(mode);
  TrDictionary* signs = GetDictionary(kSigns);
  if (!signs) return;
  const int32_t lanes = signs->FindCategoryByAcron(kLaneSigns);
  for (const TrDictionary::Group& flag : {TrDictionary::kOnMap, TrDictionary::kSpeedPrompt}) {
    if (IsOn(signs, lanes, flag) != (mode != 0)) Switch(signs, lanes, flag, mode != 0);
  }
}

// The search for dangers

int AppWarnings::GetWarnApproach() const { return Warner() ? static_cast<int>(Warner()->GetApproachDistance()) : 0; }
void AppWarnings::SetWarnApproach(int metres) {
  if (Warner()) Warner()->SetApproachDistance(static_cast<uint32_t>(std::max(metres, 0)));
}

uint32_t AppWarnings::GetDinPoiWarnings() const { return View() ? View()->Warnings().Reports().GetDPoiMask() : 0; }
void AppWarnings::SetDinPoiWarnings(uint32_t kinds) {
  if (View()) View()->Warnings().Reports().SetDPoiMask(kinds);
}

int AppWarnings::GetCodirDetectedAngle() const { return Warner() ? SaturateCast<int>(Warner()->GetCodirAngle()) : 0; }
void AppWarnings::SetCodirDetectedAngle(int degrees) {
  if (Warner()) Warner()->SetCodirAngle(degrees);
}

int AppWarnings::GetRouteDetectionDist() const {
  return Warner() ? static_cast<int>(Warner()->GetRouteDetectionDist()) : 0;
}
void AppWarnings::SetRouteDetectionDist(int metres) {
  if (Warner()) Warner()->SetRouteDetectionDist(static_cast<uint32_t>(std::max(metres, 0)));
}

int AppWarnings::GetViewTraffSignZones() const { return View() ? View()->Places().GetZones() : 0; }
void AppWarnings::SetViewTraffSignZones(int zones) {
  if (View()) View()->Places().SetZones(zones);
}
