// The program's one window. It turns what happens to it into events for the core and touches none of the core's data.
//
// Created and run by the host thread. A wish to close it, wherever it comes from, asks the core to shut down; the window
// goes when the core has ended, so that everything is saved by then.
#pragma once

#include <atomic>
#include <cstdint>

#include "LibMain/host/HostCommands.h"
#include "LibMain/host/HostProgram.h"
#include "LibMain/host/Pinch.h"
#include "LibMain/host/Sound.h"
#include "TrUtils/Timers.h"
#include "platform/Window.h"

class MainWindow {
public:
  MainWindow(const HostProgram& hostProgram, SoundQueue& sounds)
      : hostProgram_(hostProgram), commands_(window_, sounds) {}

  // Other programs, and a second start of this one, find the window by this title.
  static constexpr const char* kTitle = "NAVI";

  // False when a program with this window runs already, or without a display.
  bool Create();
  // Starts the timers and handles messages until the window is gone.
  void Run();
  // Closes the window once the core has ended. Any thread may call it.
  void Close();

  platform::Window& Get() { return window_; }
  // The window's procedure. Messages may come from any program of the device.
  void OnMessage(uint32_t message, intptr_t w, intptr_t l);

private:
  static constexpr uint32_t kLongestGapMs = 10000;

  void OnPaint();
  void OnTimer(intptr_t id);
  void OnPower();

  const HostProgram& hostProgram_;
  platform::Window window_;
  HostCommands commands_;
  Pinch pinch_;
  platform::Size reported_;  // The size that the core was last told.
  // The timers keep messages coming, so a long gap between two means that the host thread hung. The probes log it.
  GapProbe entryProbe_{"MainWndProc", kLongestGapMs};
  GapProbe finishProbe_{"MainWndProc.Finish", kLongestGapMs};
  std::atomic<bool> coreEnded_ = false;
};
