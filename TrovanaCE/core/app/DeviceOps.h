// What the program asks of the device, but for the receiver and sounds, and what it knows of its battery and phone.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class DeviceOps {
public:
  virtual ~DeviceOps() = default;

  // The program among others.
  virtual void Minimize() = 0;
  virtual bool IsMinimized() const = 0;
  virtual void RequestScreenChange() = 0;  // to full screen and back
  virtual bool IsSysIcon() const = 0;
  virtual void SetSysIcon(bool) = 0;
  virtual bool IsMemoryIndicator() const = 0;
  virtual void SetMemoryIndicator(int megabytes) = 0;  // shown below so much free memory; 0: never

  // Other programs.
  virtual void OpenUrl(std::u16string_view) = 0;
  virtual void ShowHelp() = 0;  // the page that device.ini names, if it does
  virtual void CallPhone(std::u16string_view number) = 0;
  virtual void StartInetRadio() = 0;
  virtual void StartSpeechRecognize() = 0;
  virtual void StartProgramUpdate() = 0;
  virtual void ShowExternalQuickMenu() = 0;

  // Its parts.
  virtual void Vibrate() = 0;
  virtual void SetBacklight(bool) = 0;
  virtual void OpenHwKeys() = 0;
  virtual void CloseHwKeys() = 0;
  virtual void OnBattery(int percent, bool charging) = 0;
  virtual int GetBatteryIcon() const = 0;   // 1 to 6
  virtual int GetBatteryLevel() const = 0;  // percent; below 0: unknown
  virtual bool IsCharging() const = 0;
  virtual void OnPhoneLine(int percent) = 0;
  virtual int GetPhoneSignalIcon() const = 0;  // 0 to 4
  virtual int GetPhoneLine() const = 0;        // percent; below 0: no phone
};
