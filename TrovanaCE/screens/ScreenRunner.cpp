#include "screens/ScreenRunner.h"

#include <optional>

#include "TrUtils/text/WideString.h"
#include "controls/dialogs/MapSleep.h"
#include "controls/dialogs/QuickMenuDialog.h"
#include "controls/dialogs/SkinMenus.h"
#include "core/CoreContext.h"

namespace {

constexpr std::u16string_view kBack = u"menu_back";
// A press on the exit button that lasts this long needs no question.
constexpr uint32_t kSureExitMs = 1000;

// A menu that leaves its name in the history when it hands an action on, so that the way back leads to it.
class MenuScreen : public TrSkinDialog {
public:
  using TrSkinDialog::TrSkinDialog;

private:
  // Escape goes back by one menu, as the button does.
  void OnBack() override { OnAction(kBack); }
  void DefaultAction() override {
    PushMenuHistory(History(), GetScreenName());
    EndOk();
  }
};

// What is changed here counts when the page closes, but for what others get to know of the user, and the sound.
class SettingsPage : public TrMenuDialog {
public:
  SettingsPage(TrDialog* owner, std::u16string_view screenName, SettingsList& items)
      : TrMenuDialog(owner, screenName), items_(items) {
    SetItems(items);
  }

private:
  void DefaultAction() override {
    if (GetApp().ApplyAtOnce(items_)) RefreshRows();
    TrMenuDialog::DefaultAction();
  }

  SettingsList& items_;
};

// Builds the rows of a settings page. An entry that names no setting becomes an action.
SettingsList BuildOptionsPage(const OptionsMenu& menu, const SettingsList& settings) {
  SettingsList page;
  for (const OptionsMenu::Entry& entry : menu.entries) {
    if (const SettingsNode* setting = settings.FindByKey(entry.name)) {
      page.Append(*setting).layout = entry.layout;
    } else {
      page.AddAction(entry.name, entry.name, true, entry.layout, entry.info);
    }
  }
  return page;
}

class Runner {
public:
  Runner(TrDialog* owner, SettingsList& settings) : owner_(owner), settings_(settings) {}

  // Answers the last action.
  std::u16string Run(std::u16string name);

private:
  std::u16string RunOptionsDialog(std::u16string name);
  void ReadSettings();
  std::u16string RunMenu(const std::u16string& name);
  std::optional<std::u16string> RunPage(const std::u16string& name);
  std::u16string ShowPage(TrMenuDialog& page, const std::u16string& name);

  TrApp& app_ = GetApp();
  TrDialog* const owner_;
  SettingsList& settings_;
  MenuHistory history_;
  TrSkinDialog::Choices choices_;
};

std::u16string Runner::Run(std::u16string name) {
  // Commands that only name each other, without a screen between, must come to an end.
  constexpr int kMaxChain = 16;
  for (int chain = 0;;) {
    app_.CheckMapMemory();
    app_.RememberCarPosition();
    app_.UpdatePanelIcons();
    const std::u16string action = RunOptionsDialog(name);
    chain = action == name && !IsKnownScreen(name) ? chain + 1 : 0;
    std::u16string next;
    if (action.empty() || app_.ExecuteCommand(owner_, action, &next) || app_.IsExitRequested() || chain > kMaxChain) {
      return action;
    }
    name = next.empty() || SameWord(next, kBack) ? PopMenuHistory(history_, action) : next;
  }
}

// One setting may change others, and so may a command. So each screen begins with what holds now.
void Runner::ReadSettings() {
  settings_.Clear();
  app_.BuildSettingsTree(settings_, false);
}

// Runs menus and pages until an action is left that is neither.
std::u16string Runner::RunOptionsDialog(std::u16string name) {
  while (!name.empty() && !GetCoreContext().quit) {
    if (IsKnownScreen(name)) name = RunMenu(name);
    if (const int emptySlot = QuickMenuSlotOfKey(name)) {
      EditQuickMenuSlot(emptySlot, owner_);
      name = PopMenuHistory(history_, name);
      continue;
    }
    const std::optional<std::u16string> next = RunPage(name);
    if (!next) return name;
    app_.SaveSettings(false);  // The menus may still be open when the ignition goes off.
    name = *next;
  }
  return {};
}

std::u16string Runner::RunMenu(const std::u16string& name) {
  PushMenuHistory(history_, name);
  ReadSettings();
  MenuScreen screen(owner_, name);
  screen.SetSettingsList(&settings_);
  screen.History() = history_;
  screen.KeepChoices(choices_);
  if (screen.DoModal() != kDialogOk) return {};
  history_ = screen.History();
  const bool needsQuestion = SameWord(screen.GetAction(), u"program_exit") && screen.GetLastPressMs() < kSureExitMs;
  if (needsQuestion && app_.ShowMessage(u"@ask_exit_program", MessageButtons::kYesNo) != MessageAnswer::kYes) return {};
  return screen.GetAction();
}

// Shows a settings page of the skin, or a page of one setting. Returns nothing when the name is neither.
std::optional<std::u16string> Runner::RunPage(const std::u16string& name) {
  ReadSettings();
  const OptionsMenu* menu = FindOptionsMenu(name);
  const SettingsNode* setting = settings_.FindByKey(name);
  if (!menu && !setting) return {};
  SettingsList items;
  if (menu) {
    items = BuildOptionsPage(*menu, settings_);
  } else {
    items.Append(*setting);
  }

  if (menu && SameWord(name, u"settings_mymenu")) {
    TrQuickMenuDialog page(owner_, menu->menu, items);
    return ResolveAction(ShowPage(page, name));
  }
  SettingsPage page(owner_, menu ? menu->menu : u"OptionsDlg", items);
  const std::u16string next = ShowPage(page, name);
  if (page.IsChanged()) app_.ApplySettingsItem(items, false);
  return next;
}

std::u16string Runner::ShowPage(TrMenuDialog& page, const std::u16string& name) {
  PushMenuHistory(history_, name);
  page.SetTitle(u"@" + name);
  page.DoModal();
  return SameWord(page.GetResultText(), kBack) ? PopMenuHistory(history_, name) : page.GetResultText();
}

}  // namespace

void RunScreens(TrDialog* owner, std::u16string_view startName) {
  if (startName == u"null") return;
  TrApp& app = GetApp();
  SettingsList& settings = app.GetSettingsList();
  // Runs nest, and only the outermost one empties the list.
  const bool ownsSettings = settings.IsEmpty();
  {
    const MapSleep sleep;
    const std::u16string last =
        Runner(owner, settings).Run(std::u16string(startName.empty() ? u"mainscreens" : startName));
    if (app.IsExitRequested()) {
      app.AskExitProgram(true);
    } else {
      app.OnLanguageChanged();
    }
    SameWord(last, kBack) ? app.SetMapScreenFlag(true) : app.RefreshMapScreen();
  }
  app.RedrawMap(false);
  if (ownsSettings) settings.Clear();
}
