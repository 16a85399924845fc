// Menus, message boxes and the language. Texts that begin with '@' are keys of the skin's texts.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;

class ScreenOps {
public:
  virtual ~ScreenOps() = default;

  // Messages.
  virtual MessageAnswer ShowMessage(std::u16string_view /*text*/, MessageButtons = MessageButtons::kOk) {
    return MessageAnswer::kCancel;
  }
  // With two buttons of its own, the first of which answers kYes. The box goes when the program stops waiting. The
  // higher the speed, the sooner it closes by itself; below 40 it doesn't.
  virtual MessageAnswer ShowCustomMessage(std::u16string_view /*text*/, int /*speed*/, std::u16string_view /*button1*/,
                                          std::u16string_view /*button2*/ = {}) {
    return MessageAnswer::kNo;
  }
  // The same, and the program begins to wait.
  virtual MessageAnswer AskCustom(TrDialog* /*owner*/, std::u16string_view /*text*/, int /*speed*/,
                                  std::u16string_view /*button1*/, std::u16string_view /*button2*/ = {}) {
    return MessageAnswer::kNo;
  }

  // Menus.
  virtual void ShowScreen(TrDialog* /*owner*/, std::u16string_view /*name*/) {}  // the skin's menus, from this one on
  virtual bool ShowHotKeys(TrDialog* /*owner*/) { return false; }
  virtual bool IsMenusLoaded() const { return false; }
  virtual void SetMenusLoaded(bool) {}
  virtual void ReloadAtlas(bool) {}  // drops what the skin and the panels hold, to be loaded again
  virtual void ShowPopup(int) {}
  virtual void RefreshPopup() {}

  // Languages and keyboards.
  virtual std::vector<SkinLanguage> GetLanguages() const { return {}; }
  virtual int GetLanguageId() const { return 0; }  // 0x656E: "en"
  virtual void SetLanguage(int /*id*/) {}          // below 1: the system's
  virtual int GetSystemLanguageId() const { return 0; }
  virtual void OnLanguageChanged() {}
  virtual void SetInputLanguages(int /*bits, by language*/) {}
  virtual std::vector<std::u16string> GetKeyboardLayouts() const { return {}; }
  virtual std::u16string GetKeyboardLayout() const { return {}; }
  virtual void SetKeyboardLayout(std::u16string_view) {}  // if there is one of this name
};
