// A skin screen that shows a list of settings items in its layout's cell "list": options, routes, tracks, categories.
//
//   SettingsList items;
//   items.AddAction(u"Home", u"home", false);
//   TrMenuDialog dialog(owner, u"RoutesDlg");
//   dialog.SetItems(items);
//   dialog.DoModal();
//   if (!dialog.WasLeft()) Use(dialog.GetSelectedIndex());
//
// Switches and choices change in place; texts and numbers are edited on the keyboard screen; an action item ends the
// screen with its value as the result text. However the user ends it, DoModal answers kDialogOk, and GetResultText tells
// how: "menu_back", "closedlg", "action", or the action of a button that has no handler. Without items or a list cell
// the screen doesn't open, and DoModal answers kDialogCancel. Core thread only.
#pragma once

#include "controls/dialogs/TrSkinDialog.h"
#include "core/Settings.h"

class ScrollListElement;

class TrMenuDialog : public TrSkinDialog {
public:
  struct Selection {
    SettingsNode* item = nullptr;  // for a choice of a group, the group
    int child = -1;                // which of its choices; -1 for the item itself
  };

  TrMenuDialog(TrDialog* owner, std::u16string_view screenName);
  ~TrMenuDialog() override;

  // The list must outlive the screen. Call it again whenever items have been added or removed: the rows point at them.
  void SetItems(SettingsList& items);
  SettingsList* GetItems() const { return items_; }
  // The group of this index is open when the screen opens. A list of only one group opens it anyway.
  void SetOpenGroup(int index) { openGroup_ = index; }
  // The keyboard screen's title is the item's key as it stands, not the skin's text for it.
  void SetTitleFromText(bool on) { titleFromText_ = on; }
  // The screen's title: a text or a key. It is published under the screen's name followed by "_title".
  void SetTitle(std::u16string_view title) { title_ = title; }

  // The row that was tapped or has the keys' highlight. Both still answer after the screen has ended.
  Selection GetSelectedItem() const;
  int GetSelectedIndex() const;  // among the rows, those of open groups included; -1: none
  bool IsChanged() const;        // some item's value
  bool WasLeft() const;          // by "menu_back" or "closedlg"; or it was cancelled or never opened

  void EndOk() override { OnEdit(); }

protected:
  bool OnInit() override;
  void OnLayoutBound() override { BindList(); }
  void OnPaint() override;
  void OnKeyDown(int key) override;
  bool OnArrowKey(int key) override;
  void OnEnter() override;
  void OnItemAction(ListItem& item) override;
  void DefaultAction() override;
  void CloseScreen() override { CloseWith(u"closedlg"); }
  void PublishTexts() override;

  // Runs before each paint. A button that could do nothing is off, such as one for the selected row while there is none.
  virtual void EnableButtons() {}
  void EnableButton(std::u16string_view action, bool enabled);

  virtual void OnEdit();                                   // a row was tapped: "edit", or Enter
  virtual void CloseOk();                                  // "StdButtonClose"
  void OnBack() override;                                  // "StdButtonBack": closes an open group first
  virtual void OnNext() { CloseOk(); }                     // "StdButtonNext"
  virtual void OnActionButton() { CloseWith(u"action"); }  // "StdButtonAction", a row's part "action"
  virtual void EditSetting(SettingsNode& item);            // asks for a text or a number

  void CloseWith(std::u16string_view resultText);  // sets it, then CloseOk
  void SetChanged() { changed_ = true; }
  void RefreshRows();                                         // the rows read their items' values again
  ScrollListElement* GetList() const { return list_.get(); }  // null until the screen has opened

private:
  void BindList();
  void ChooseFirst();
  void ReleaseList();

  SettingsList* items_ = nullptr;
  std::shared_ptr<ScrollListElement> list_;
  std::u16string title_;
  int openGroup_ = -1;
  bool titleFromText_ = false;
  bool changed_ = false;
  bool listHasFocus_ = true;  // up and down move in the list, not among the buttons
};
