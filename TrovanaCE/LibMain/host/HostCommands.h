// Carries out what the core wants of the device: the texts of core/HostCommandQueue.h. Host thread only.
//
//   Minimize, Maximize             the window
//   GPSOn COM1 baud4800 timeSync0 timeSyncMin1000 pause0
//                                  opens the receiver; with pause1 it rests while the window is minimised
//   GPSOff
//   Orientation-User, -Landscape, -Portrait
//   Volume 60                      for the prompts that follow, in percent
//   \Navi\Voice\...\left.wav       a prompt; a name that ends with "*" says that its phrase goes on
//   Turn \Navi\Voice\...\left.wav  a prompt about the next turn
//   TurnMade                       the car has passed that turn
//   WWW https://...                a web page
//   PHONE 0123 456                 a call; the text may hold more than a number
//   vibrate
//
// Anything else is news for devices that care, such as "InitFinished", and ignored.
#pragma once

#include <string_view>

#include "LibMain/host/GpsPort.h"
#include "LibMain/host/Sound.h"
#include "platform/Window.h"

class HostCommands {
public:
  HostCommands(platform::Window& window, SoundQueue& sounds) : window_(window), sounds_(sounds) {}

  // Runs every command that waits in the queue.
  void RunAll();
  // Called when the window is in front again, whoever brought it there.
  void OnActivated();
  bool IsGpsActive() const { return gps_.IsActive(); }

private:
  void Run(std::string_view text);
  void Minimize();
  void Maximize();

  platform::Window& window_;
  SoundQueue& sounds_;
  GpsPort gps_;
  int volumePercent_ = 60;
  int userOrientation_ = -1;  // This is the orientation before our first change, or -1 before that.
};
