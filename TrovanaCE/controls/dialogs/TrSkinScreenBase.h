// The part of a skin screen that knows which menu it shows, how it came there, and which action ended it. One screen
// object walks through many menus: paging and submenus only switch its name and layout. Core thread only.
#pragma once

#include <vector>

#include "controls/dialogs/TrKeyboardHost.h"

// The way back through the menus: their names, the oldest first.
using MenuHistory = std::vector<std::u16string>;
// Appends the name unless it is the last one already.
void PushMenuHistory(MenuHistory& history, std::u16string_view name);
// Takes off and answers the last name that differs from the current one, cut before "_byopt"; empty when there is none.
std::u16string PopMenuHistory(MenuHistory& history, std::u16string_view current);

class TrSkinScreenBase : public TrKeyboardHost {
public:
  TrSkinScreenBase(TrDialog* owner, std::u16string_view screenName);
  ~TrSkinScreenBase() override;

  // The action that is being handled; after the screen has ended, the one that ended it.
  const std::u16string& GetAction() const { return action_; }
  // The menu of the skin that it shows. Setting it loads nothing.
  const std::u16string& GetScreenName() const { return screenName_; }
  void SetScreenName(std::u16string_view name) { screenName_ = name; }
  MenuHistory& History() { return history_; }

  // Acts on GetAction: "NextPage", "PrevPage", "closedlg"; otherwise runs the handler of the name, or DefaultAction.
  bool OnAction(std::u16string_view name) override;
  // Turn to the menu that the present one names as "nextmenu" or "prevmenu", if it does.
  void NextPage() { TurnPage(u"@nextmenu"); }
  void PrevPage() { TurnPage(u"@prevmenu"); }

protected:
  void OnKeyDown(int key) override;  // arrows turn pages too
  void OnMouseDown(ScreenPoint point) override;
  void OnMouseMove(ScreenPoint point) override;
  void OnMouseUp(ScreenPoint point) override;

  virtual void CloseScreen() { EndDialog(kDialogCancel); }  // "closedlg"
  // The finger went down on a button with this action.
  virtual bool OnActionPressed(std::u16string_view /*name*/) { return false; }
  // Shows this menu in place of the present one, which goes into the history.
  virtual void SwitchMenu(std::u16string_view name) = 0;

  void SetAction(std::u16string_view action) { action_ = action; }

private:
  class Listener;

  void TurnPage(std::u16string_view key);
  void OnControlItem(std::u16string_view name);

  std::unique_ptr<Listener> listener_;
  std::u16string action_;
  std::u16string screenName_;
  MenuHistory history_;
  bool pressed_ = false;
};
