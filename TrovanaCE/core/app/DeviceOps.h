// What the program asks of the device, and what it knows of it.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class jGraphics;

class DeviceOps {
public:
  virtual ~DeviceOps() = default;

  // Requests to the host.
  virtual void Minimize() = 0;
  virtual bool IsMinimized() const = 0;
  virtual void StartInetRadio() = 0;
  virtual void StartSpeechRecognize() = 0;
  virtual void StartProgramUpdate() = 0;
  virtual void ShowExternalQuickMenu() = 0;
  virtual void RequestScreenChange() = 0;  // to full screen and back
  virtual int GetVolume() const = 0;       // 0 to 100
  virtual void SetVolume(int) = 0;
  virtual bool IsSysIcon() const = 0;
  virtual void SetSysIcon(bool) = 0;
  virtual bool IsMemoryIndicator() const = 0;
  virtual void SetMemoryIndicator(int megabytes) = 0;  // shown below so much free memory; 0: never

  // A window over other programs while this one is minimized.
  virtual bool ShowPopupWindow(jGraphics&, const MapRect&) = 0;
  virtual bool IsSoundPopup() const = 0;  // sounds open it
  virtual void SetSoundPopup(bool) = 0;
};
