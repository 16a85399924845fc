// Menus, message boxes and the language.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppScreens : public virtual TrApp {
public:
  bool IsMenusLoaded() const override { return menusLoaded_; }
  void SetMenusLoaded(bool loaded) override { menusLoaded_ = loaded; }

  int GetLanguageId() const override { return languageId_; }
  void SetLanguage(int id) override;
  int GetSystemLanguageId() const override;
  std::u16string GetKeyboardLayout() const override { return keyboardLayout_; }
  void SetKeyboardLayout(std::u16string_view name) override { keyboardLayout_ = name; }

private:
  bool menusLoaded_ = false;
  int languageId_ = 1251;
  std::u16string keyboardLayout_;
};
