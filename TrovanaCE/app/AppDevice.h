// What the program asks of the device: mostly one command for the host each.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppDevice : public virtual TrApp {
public:
  void Minimize() override;
  bool IsMinimized() const override;
  void StartInetRadio() override;
  void StartSpeechRecognize() override;
  void StartProgramUpdate() override;
  void ShowExternalQuickMenu() override;
  void RequestScreenChange() override;
  int GetVolume() const override { return volume_; }
  void SetVolume(int percent) override;
  bool IsSysIcon() const override { return sysIcon_; }
  void SetSysIcon(bool on) override;
  bool IsMemoryIndicator() const override;
  void SetMemoryIndicator(int megabytes) override;

  bool ShowPopupWindow(jGraphics& picture, const MapRect& place) override;
  bool IsSoundPopup() const override { return soundPopup_; }
  void SetSoundPopup(bool on) override { soundPopup_ = on; }

private:
  int volume_ = 60;
  bool sysIcon_ = false;
  bool soundPopup_ = false;
};
