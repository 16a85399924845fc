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
  virtual void Minimize() {}
  virtual bool IsMinimized() const { return false; }
  virtual void StartInetRadio() {}
  virtual void StartSpeechRecognize() {}
  virtual void StartProgramUpdate() {}
  virtual void ShowExternalQuickMenu() {}
  virtual void RequestScreenChange() {}        // to full screen and back
  virtual int GetVolume() const { return 0; }  // 0 to 100
  virtual void SetVolume(int) {}
  virtual bool IsSysIcon() const { return false; }
  virtual void SetSysIcon(bool) {}
  virtual bool IsMemoryIndicator() const { return false; }
  virtual void SetMemoryIndicator(int /*megabytes*/) {}  // shown below so much free memory; 0: never

  // A window over other programs while this one is minimized.
  virtual bool ShowPopupWindow(jGraphics&, const MapRect&) { return false; }
  virtual bool IsSoundPopup() const { return false; }  // sounds open it
  virtual void SetSoundPopup(bool) {}
};
