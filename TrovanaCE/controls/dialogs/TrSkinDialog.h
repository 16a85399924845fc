// The screen whose look and items come from a menu of the skin. Every menu, application screen, message box and panel
// is one.
//
//   class CaptionDlg : public TrSkinDialog {
//   public:
//     explicit CaptionDlg(TrDialog* owner) : TrSkinDialog(owner, u"CaptionDlg") {
//       SetActionHandler(u"next", [this] { ++page_, PublishTexts(); });
//     }
//   private:
//     void PublishTexts() override { GetSkinResources().SetString(u"CaptionDlg_text", pages_[page_]); }
//   };
//
// A tapped button sends its action to OnAction, which tries in this order: "@GO" ends the screen; a quick-menu slot
// stands for its action; "menu_back" goes back in the history; "WORD_action" runs a command of the application and the
// screen stays; a menu's name switches to that menu; "NextPage", "PrevPage", "closedlg"; the action's handler. Whatever
// is left ends the screen with kDialogOk, and the caller reads it with GetAction.
//
// A screen keeps the texts of its menu, and reads them again when some text of the skin has changed. It calls OnSize when
// the skin has been reloaded under it. Core thread only.
#pragma once

#include <map>

#include "controls/dialogs/TrSkinScreenBase.h"
#include "skin/TrResources.h"

class SettingsList;

class TrSkinDialog : public TrSkinScreenBase {
public:
  // Loads nothing yet. With a mode other than 0, DoModal never answers kDialogGo.
  TrSkinDialog(TrDialog* owner, std::u16string_view screenName, int mode = 0);
  ~TrSkinDialog() override;

  // The map sleeps meanwhile, if LetsMapSleep says so. A screen that is shown again starts in the menu that it showed last.
  DialogResult DoModal() override;
  bool OnAction(std::u16string_view action) override;

  // The settings whose values the menus' dynamic items show. The list must outlive the screen.
  void SetSettingsList(const SettingsList* settings) { settings_ = settings; }
  // The button that was pressed last in each menu, by the menu's name. The first key finds it again, also in another
  // screen that keeps the same choices. They must outlive the screen.
  using Choices = std::map<std::u16string, std::u16string>;
  void KeepChoices(Choices& choices) { choices_ = &choices; }
  // Goes on to the keyboard of the next language that the user types in.
  void NextKeyboardLanguage();

  // The skin screens that are running, the innermost last. While there is one, the map is covered.
  static const std::vector<TrSkinDialog*>& GetOpenScreens();

protected:
  bool OnInit() override;                       // binds the menu's layout
  void OnSize(int width, int height) override;  // binds it again
  void OnPaint() override;
  void FocusStart() override;
  void SwitchMenu(std::u16string_view name) override;

  virtual bool LetsMapSleep() const { return true; }
  // A screen sets the texts that its layout shows here. It is called each time that the menu's own have been read.
  virtual void PublishTexts() {}
  // Reads the menu's texts. False when the skin lacks it.
  bool ReadMenu(std::u16string_view menuName);
  // Reads the menu and binds the layout that it names. False when the skin lacks either.
  bool LoadKeyboardLayout(std::u16string_view menuName);
  // The cells read their texts again when some text of the skin has changed since.
  void CatchUp();
  const TrResources::MenuTexts& Texts() const { return texts_; }
  void ApplyMenuRect();     // for screens without a loop: takes the rectangle that the menu gives as "rect"
  void SetOpen(bool open);  // puts it among the open screens, or takes it out

private:
  bool GoBack(std::u16string_view action, std::u16string_view localised);
  bool ForwardAppAction(std::u16string_view action);
  bool OpenMenuAction(std::u16string_view action);

  const int mode_;
  Choices ownChoices_;
  Choices* choices_ = &ownChoices_;
  const SettingsList* settings_ = nullptr;
  TrResources::MenuTexts texts_;
  std::optional<uint32_t> textChanges_;  // The skin's count when the cells last read them.
};

bool IsGoAction(std::u16string_view action);
// The action that a button's text stands for: localised, and a quick-menu slot replaced by what it holds.
std::u16string ResolveAction(std::u16string_view action);
