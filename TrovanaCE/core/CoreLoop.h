// The loops in which the core thread spends its life: the main loop under the map screen, and one nested in it for each
// dialog on the screen.
//
// Core thread only. A loop takes events one at a time and hands them to the handlers, pauses when none waits, and posts
// the core's tick. Handlers may open dialogs, post events and end any loop.
#pragma once

#include <cstdint>

#include "core/EventQueue.h"

// A dialog, as the loop that runs it sees it.
class ModalClient {
public:
  virtual ~ModalClient() = default;
  // Returns false when the dialog declines to be shown. No loop runs then.
  virtual bool OpenModal(intptr_t id) = 0;
  virtual void Paint() = 0;
  virtual void BeginModal() = 0;
  // Receives keys, characters, pointer events and ticks, and a new screen size once the core has adapted to it.
  virtual void OnModalEvent(const SystemMessage& message) = 0;
  // Asks the dialog to close. It must end its loop.
  virtual void CancelModal() = 0;
};

// What the core does about each event. LibMain has the tables.
class EventHandlers {
public:
  virtual ~EventHandlers() = default;
  virtual void OnMapScreen(SystemMessage& message) = 0;
  virtual void OnModal(ModalClient& dialog, SystemMessage& message) = 0;
};

// Merged events wait at most this long while the core is idle; all others wake it.
constexpr uint32_t kLoopPauseMs = 20;

// The loop of the map screen; returns when the program ends.
void CoreMainLoop();

class ModalLoop {
public:
  explicit ModalLoop(ModalClient& dialog) : dialog_(dialog) {}
  ModalLoop(const ModalLoop&) = delete;
  ModalLoop& operator=(const ModalLoop&) = delete;

  // Shows the dialog until it ends, and returns what End was given; 0 when it refused or the program ends.
  int32_t Run(intptr_t id);
  // The loop returns after the event that is being handled. Loops that run inside it end before it.
  void End(int32_t result);

private:
  friend void CoreMainLoop();
  // A null loop is the main loop.
  static void RunLoop(ModalLoop* loop);
  static bool Dispatch(ModalLoop* loop);
  static bool Over(const ModalLoop* loop);

  ModalClient& dialog_;
  ModalLoop* outer_ = nullptr;  // the one it runs in
  int32_t result_ = 0;
  bool ended_ = false;
};
