// What the program asks of the device, but for the receiver and sounds: mostly one command for the host each.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppDevice : public virtual TrApp {
public:
  void Minimize() override;
  bool IsMinimized() const override;
  void RequestScreenChange() override;
  bool IsSysIcon() const override { return sysIcon_; }
  void SetSysIcon(bool on) override;
  bool IsMemoryIndicator() const override;
  void SetMemoryIndicator(int megabytes) override;

  void OpenUrl(std::u16string_view url) override;
  void ShowHelp() override;
  void CallPhone(std::u16string_view number) override;
  void StartInetRadio() override;
  void StartSpeechRecognize() override;
  void StartProgramUpdate() override;
  void ShowExternalQuickMenu() override;

  void Vibrate() override;
  void SetBacklight(bool on) override;
  void OpenHwKeys() override;
  void CloseHwKeys() override;
  void OnBattery(int percent, bool charging) override;
  int GetBatteryIcon() const override;
  int GetBatteryLevel() const override { return batteryPercent_; }
  bool IsCharging() const override { return charging_; }
  void OnPhoneLine(int percent) override { phonePercent_ = percent; }
  int GetPhoneSignalIcon() const override;
  int GetPhoneLine() const override { return phonePercent_; }

private:
  bool sysIcon_ = false;
  int batteryPercent_ = -1;
  bool charging_ = false;
  int phonePercent_ = -1;
};
