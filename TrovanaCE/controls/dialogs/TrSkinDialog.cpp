#include "controls/dialogs/TrSkinDialog.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/dialogs/MapSleep.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "core/InputGuard.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"

namespace {

std::vector<TrSkinDialog*> openScreens;

// A finger that holds a button when a screen opens is lifted from that one. The button would stay pressed.
void LetGoOfButtons() {
  const auto letGo = [](const TrSkinDialog* below) {
    if (const auto keyboard = below->GetKeyboard()) keyboard->CancelPress();
  };
  std::ranges::for_each(TrPanel::GetAllPanels(), letGo);
  if (!openScreens.empty()) letGo(openScreens.back());
  GetApp().CancelZoomKeys();
}

}  // namespace

bool IsGoAction(std::u16string_view action) { return action == GetSkinResources().Peek(u"@GO"); }

std::u16string ResolveAction(std::u16string_view action) {
  const std::u16string localised(GetSkinResources().PeekPublished(action));
  const auto slot = GetQuickMenuActions().find(localised);
  return slot == GetQuickMenuActions().end() ? localised : slot->second;
}

TrSkinDialog::TrSkinDialog(TrDialog* owner, std::u16string_view screenName, int mode)
    : TrSkinScreenBase(owner, screenName), mode_(mode) {}

TrSkinDialog::~TrSkinDialog() { SetOpen(false); }

// Running

const std::vector<TrSkinDialog*>& TrSkinDialog::GetOpenScreens() { return openScreens; }

void TrSkinDialog::SetOpen(bool open) {
  std::erase(openScreens, this);
  if (open) openScreens.push_back(this);
}

DialogResult TrSkinDialog::DoModal() {
  std::optional<MapSleep> sleep;
  if (LetsMapSleep()) sleep.emplace();
  const TrResources::ShownMenu shown(texts_);
  LetGoOfButtons();
  SetOpen(true);
  SetRect(GetScreenRect());
  TrPanel::SetAllPanelsLoaded(false);
  const DialogResult result = TrSkinScreenBase::DoModal();
  SetOpen(false);
  return mode_ == 0 && IsGoAction(GetAction()) ? kDialogGo : result;
}

bool TrSkinDialog::OnInit() {
  SetAction({});
  return TrSkinScreenBase::OnInit() && LoadKeyboardLayout(GetScreenName());
}

void TrSkinDialog::OnSize(int width, int height) {
  if (!IsVisible()) return;  // It takes its layout when it opens.
  TrSkinScreenBase::OnSize(width, height);
  LoadKeyboardLayout(GetScreenName());
}

void TrSkinDialog::OnPaint() {
  if (IsLayoutForgotten()) OnSize(GetClientRect().right, GetClientRect().bottom);
  const TrResources::ShownMenu shown(texts_);
  if (textChanges_ != GetSkinResources().GetChangeCount()) ReadMenu(GetScreenName());
  CatchUp();
  TrSkinScreenBase::OnPaint();
}

// The menu and its texts

bool TrSkinDialog::ReadMenu(std::u16string_view menuName) {
  TrResources& skin = GetSkinResources();
  if (settings_) ShowSettingsOnItems(*settings_);
  // A menu without items still has its properties.
  if (!skin.LoadMenuProps(menuName, texts_) && !skin.FindNode(u"menu", menuName)) return false;
  PublishTexts();
  return true;
}

bool TrSkinDialog::LoadKeyboardLayout(std::u16string_view menuName) {
  const TrResources::ShownMenu shown(texts_);
  GetInputGuard().OnNewScreen();
  return ReadMenu(menuName) && BindKeyboard(GetLayoutVariantName(Localize(u"@layout", u"")));
}

void TrSkinDialog::CatchUp() {
  const uint32_t changes = GetSkinResources().GetChangeCount();
  if (std::exchange(textChanges_, changes) != changes) RefreshCells();
}

void TrSkinDialog::ApplyMenuRect() {
  const TrResources::ShownMenu shown(texts_);
  const std::u16string text = Localize(u"@rect", u"");
  MapRect rect;
  ScanEngineW(text, u"%i,%i,%i,%i", &rect.left, &rect.top, &rect.right, &rect.bottom);
  constexpr int32_t kFar = 30000;  // No screen is this large, and widths can't overflow.
  for (int32_t* side : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *side = std::clamp(*side, -kFar, kFar);
  if (!text.empty()) SetRect(rect);
}

// A menu that the skin can't show is not entered: the screen would keep the old layout under the new texts.
void TrSkinDialog::SwitchMenu(std::u16string_view name) {
  const std::u16string previous = GetScreenName();
  SetScreenName(name);
  if (LoadKeyboardLayout(GetScreenName())) return PushMenuHistory(History(), previous);
  SetScreenName(previous);
  ReadMenu(previous);
}

// Actions

void TrSkinDialog::FocusStart() {
  if (!GetKeyboard()->FocusAction((*choices_)[GetScreenName()])) TrSkinScreenBase::FocusStart();
}

bool TrSkinDialog::OnAction(std::u16string_view action) {
  if (!SameWord(action, u"menu_back")) (*choices_)[GetScreenName()] = action;
  if (IsGoAction(action)) {
    EndOk();
    return true;
  }
  const std::u16string resolved = ResolveAction(action);
  if (resolved.empty()) return true;
  SetAction(resolved);
  return GoBack(action, resolved) || ForwardAppAction(action) || OpenMenuAction(resolved) ||
         TrSkinScreenBase::OnAction(action);
}

bool TrSkinDialog::GoBack(std::u16string_view action, std::u16string_view localised) {
  if (!SameWord(action, u"menu_back") && !SameWord(localised, u"menu_back")) return false;
  const std::u16string previous = PopMenuHistory(History(), GetScreenName());
  if (previous.empty()) return false;
  // Going back must not put the menu that is left into the history, or the next step back would return to it.
  const MenuHistory earlier = History();
  OnAction(previous);
  History() = earlier;
  return true;
}

bool TrSkinDialog::ForwardAppAction(std::u16string_view action) {
  constexpr std::u16string_view kSuffix = u"_action";
  if (action.size() <= kSuffix.size() || !action.ends_with(kSuffix)) return false;
  action.remove_suffix(kSuffix.size());
  return GetApp().ExecuteCommand(this, action, nullptr);
}

bool TrSkinDialog::OpenMenuAction(std::u16string_view action) {
  if (SameWord(action, u"allscreens")) {
    SwitchMenu(u"mainscreens");
    return true;
  }
  if (SameWord(action, u"StartUp1")) {
    SwitchMenu(u"StartUp1");
    return true;
  }
  if (SameWord(action, u"search_favorites") || SameWord(action, u"fin_favorites") || !IsKnownScreen(action))
    return false;
  SwitchMenu(action);
  return true;
}

void TrSkinDialog::NextKeyboardLanguage() {
  const std::vector<LanguageRecord>& languages = GetSkinResources().GetLanguages();
  const auto current = std::ranges::find(languages, GetKeyboardLanguage(), &LanguageRecord::sname);
  const size_t first = current == languages.end() ? 0 : static_cast<size_t>(current - languages.begin()) + 1;
  for (size_t i = 0; i < languages.size(); ++i) {
    const LanguageRecord& language = languages[(first + i) % languages.size()];
    if (language.selected && !language.sname.empty()) return SetKeyboardLanguage(language.sname);
  }
}
