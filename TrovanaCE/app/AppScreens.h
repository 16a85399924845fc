// Menus, message boxes and the language.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include <memory>

#include "core/TrApp.h"

class PopupWindow;

class AppScreens : public virtual TrApp {
public:
  AppScreens();
  ~AppScreens() override;

  // ---- Messages
  MessageAnswer ShowMessage(std::u16string_view text, MessageButtons buttons = MessageButtons::kOk) override;
  MessageAnswer AskCustom(TrDialog* owner, std::u16string_view text, int speed, std::u16string_view button1,
                          std::u16string_view button2 = {}) override;
  MessageAnswer ShowBusy(const std::function<bool()>& isOver, std::u16string_view button1,
                         std::u16string_view button2) override;

  // ---- Menus
  void ShowScreen(TrDialog* owner, std::u16string_view name) override;
  bool IsMenusLoaded() const override { return menusLoaded_; }
  void SetMenusLoaded(bool loaded) override { menusLoaded_ = loaded; }
  void ReloadAtlas(bool freePixels) override;

  // ---- The window over other programs
  bool IsSoundPopup() const override { return soundPopup_; }
  void SetSoundPopup(bool on) override { soundPopup_ = on; }
  void OnSoundPlayed(std::u16string_view name) override;
  void RefreshPopup() override;
  bool ShowPopupWindow(jGraphics& picture, const MapRect& place) override;

  // ---- Languages and keyboards
  std::vector<SkinLanguage> GetLanguages() const override;
  int GetLanguageId() const override { return languageId_; }
  void SetLanguage(int id) override;
  int GetSystemLanguageId() const override;
  void OnLanguageChanged() override;
  void SetInputLanguages(int bits) override;
  std::vector<std::u16string> GetKeyboardLayouts() const override;
  std::u16string GetKeyboardLayout() const override { return keyboardLayout_; }
  void SetKeyboardLayout(std::u16string_view name) override;

protected:
  // Keeps an opened popup window up to date, and closes it when the program is in front again.
  void TickPopup();

private:
  PopupWindow& Popup();
  void LoadPoiTags();

  bool menusLoaded_ = false;
  int languageId_ = 1251;
  uint32_t tagLanguage_ = 0;  // The words for kinds of places are in this language.
  std::u16string keyboardLayout_;
  bool soundPopup_ = false;
  std::unique_ptr<PopupWindow> popup_;
};
