#include "app/AppScreens.h"

#include <algorithm>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "app/Shared.h"
#include "controls/dialogs/TrMessageBox.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/lists/ScrollListElement.h"
#include "platform/Window.h"
#include "screens/PopupWindow.h"
#include "screens/ScreenRunner.h"
#include "screens/SkinStartup.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "style/PoiTagIndex.h"
#include "style/TrResCatalog.h"

AppScreens::AppScreens() = default;
AppScreens::~AppScreens() = default;

// Messages

MessageAnswer AppScreens::ShowMessage(std::u16string_view text, MessageButtons buttons) {
  return TrMessageBox::Show(nullptr, text, buttons);
}

MessageAnswer AppScreens::AskCustom(TrDialog* owner, std::u16string_view text, int speed, std::u16string_view button1,
                                    std::u16string_view button2) {
  return TrMessageBox::ShowCustom(owner, text, speed, button1, button2);
}

MessageAnswer AppScreens::ShowBusy(const std::function<bool()>& isOver, std::u16string_view button1,
                                   std::u16string_view button2) {
  constexpr int kPatientSpeed = 60;
  return TrMessageBox::ShowCustom(nullptr, u"@jam_info_state_busy", kPatientSpeed, button1, button2, isOver);
}

// Menus

void AppScreens::ShowScreen(TrDialog* owner, std::u16string_view name) {
  GetSkinResources().SetDocumentsReleased(false);
  RunScreens(owner, name);
  // In a car the power goes with the ignition, so what the user has set can't wait for the end of the program.
  if (!IsMapCovered()) SaveSettings(false);
}

void AppScreens::ReloadAtlas(bool freePixels) {
  GetImageContainer().Flush(freePixels);
  ReleaseScrollBuffer();
  TrPanel::SetAllPanelsLoaded(false);
  UpdatePanelIcons();
  GetSkinResources().ReleaseDocuments();
}

// The window over other programs

PopupWindow& AppScreens::Popup() {
  if (!popup_) popup_ = std::make_unique<PopupWindow>();
  return *popup_;
}

void AppScreens::OnSoundPlayed(std::u16string_view name) { Popup().OnSoundPlayed(name); }
void AppScreens::RefreshPopup() { Popup().Refresh(); }

bool AppScreens::ShowPopupWindow(jGraphics& picture, const MapRect& place) {
  platform::Window* window = GetCoreContext().window;
  MapRect shown = place;
  shown.Intersect({place.left, place.top, place.left + picture.GetWidth(), place.top + picture.GetHeight()});
  return window && !shown.IsEmpty() &&
         window->PresentPopup(picture.GetRow(0), picture.GetWidth(),
                              {shown.left, shown.top, shown.right, shown.bottom});
}

void AppScreens::TickPopup() {
  if (!popup_ || !popup_->IsActive()) return;
  IsMinimized() ? RefreshPopup() : popup_->Close();
}

// Languages and keyboards

std::vector<SkinLanguage> AppScreens::GetLanguages() const {
  std::vector<SkinLanguage> languages;
  for (const LanguageRecord& language : GetSkinResources().GetLanguages()) {
    languages.push_back({language.id, language.sname, language.tip, language.selected});
  }
  return languages;
}

void AppScreens::SetLanguage(int id) {
  // A number below 1 stands for the system's language. While that isn't known, the present one stays.
  const bool followsSystem = id < 1 && !GetCoreContext().languageCode.empty();
  if (followsSystem || id > 0) languageId_ = std::max(id, 0);
  const uint32_t shown = ChooseLanguage(static_cast<uint32_t>(followsSystem ? GetSystemLanguageId() : languageId_));
  if (!followsSystem) languageId_ = static_cast<int>(shown);  // A number without texts must not be stored.
  SetSettingsChanged();
  GetSkinResources().SetLanguage(shown);
  if (menusLoaded_) ReloadMenus();
  LoadPoiTags();
  SetDefaultVoice();
}

void AppScreens::LoadPoiTags() {
  constexpr std::u16string_view kPlaces = u"GeneralPOI";
  TrResources& skin = GetSkinResources();
  PoiTagIndex* tags = Work() ? Work()->GetPoiTags() : nullptr;
  if (!tags || !GetResCatalog() || skin.GetLanguage() == tagLanguage_ || !skin.FindLanguage()) return;
  tags->Reset(GetResCatalog()->GetDictionary(kPlaces));
  skin.LoadPoiTags(*tags, kPlaces);
  tags->Sort();
  tagLanguage_ = skin.GetLanguage();
}

int AppScreens::GetSystemLanguageId() const {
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

void AppScreens::OnLanguageChanged() {
  if (IsMapActive()) RedrawMap(true);
  SaveSettings(false);
  ReloadAtlas(false);
}

void AppScreens::SetInputLanguages(int bits) {
  auto rest = static_cast<uint32_t>(bits);
  for (LanguageRecord& language : GetSkinResources().GetLanguages()) {
    language.selected = rest & 1;
    rest >>= 1;
  }
}

std::vector<std::u16string> AppScreens::GetKeyboardLayouts() const { return GetOfferedKeyboardTypes(); }

void AppScreens::SetKeyboardLayout(std::u16string_view name) {
  if (std::ranges::count(GetKeyboardLayouts(), name) == 0) return;
  keyboardLayout_ = name;
  SetKeyboardTypeForAll(name);
}
