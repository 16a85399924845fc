// Menus, message boxes and the language. Texts that begin with '@' are keys of the skin's texts.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include <functional>

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;
class jGraphics;

class ScreenOps {
public:
  virtual ~ScreenOps() = default;

  // Messages.
  virtual MessageAnswer ShowMessage(std::u16string_view text, MessageButtons = MessageButtons::kOk) = 0;
  // Shows a message box with two custom buttons, the first of which answers kYes. The higher the speed, the sooner it
  // closes by itself; below 40 it doesn't.
  virtual MessageAnswer AskCustom(TrDialog* owner, std::u16string_view text, int speed, std::u16string_view button1,
                                  std::u16string_view button2 = {}) = 0;
  // Says that the program is busy. The box closes with kOk when the work that it asks is over, and after 40 seconds.
  virtual MessageAnswer ShowBusy(const std::function<bool()>& isOver, std::u16string_view button1,
                                 std::u16string_view button2 = {}) = 0;

  // Menus.
  virtual void ShowScreen(TrDialog* owner, std::u16string_view name) = 0;  // the skin's menus, from this one on
  virtual bool ShowHotKeys(TrDialog* owner) = 0;
  virtual bool IsMenusLoaded() const = 0;
  virtual void SetMenusLoaded(bool) = 0;
  virtual void ReloadAtlas(bool) = 0;  // drops what the skin and the panels hold, to be loaded again

  // The window over other programs, which sounds open while this one is minimized.
  virtual bool IsSoundPopup() const = 0;
  virtual void SetSoundPopup(bool) = 0;
  virtual void OnSoundPlayed(std::u16string_view name) = 0;
  virtual void RefreshPopup() = 0;
  virtual bool ShowPopupWindow(jGraphics&, const MapRect&) = 0;  // hands its picture to the host

  // Languages and keyboards.
  virtual std::vector<SkinLanguage> GetLanguages() const = 0;
  virtual int GetLanguageId() const = 0;  // 0x656E: "en"
  virtual void SetLanguage(int id) = 0;   // below 1: the system's
  virtual int GetSystemLanguageId() const = 0;
  virtual void OnLanguageChanged() = 0;
  virtual void SetInputLanguages(int /*bits, by language*/) = 0;
  virtual std::vector<std::u16string> GetKeyboardLayouts() const = 0;
  virtual std::u16string GetKeyboardLayout() const = 0;
  virtual void SetKeyboardLayout(std::u16string_view) = 0;  // if there is one of this name
};
