// Questions that come from the services wait here, and are put to the user one after the other.
//
// It is a job that runs once a second. While one of its boxes is open the job counts as running, so no second box opens
// over it, and all other jobs go on. Core thread only.
#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "core/AppTypes.h"
#include "core/TaskScheduler.h"

class TrApp;

struct Prompt {
  std::u16string text;
  std::u16string button1 = {};  // It answers kYes. A prompt without buttons is a plain notice.
  std::u16string button2 = {};  // It answers kNo.
  int speed = 0;                // It sets how soon the box closes by itself, as for TrApp::AskCustom.
  std::function<void(MessageAnswer)> onAnswer = {};
};

class PromptQueue final : public Job {
public:
  static constexpr size_t kCapacity = 128;

  explicit PromptQueue(TrApp& app) : app_(app) {}

  // A full queue drops its oldest prompt.
  void Add(Prompt prompt);
  // True while a prompt, or a screen that its answer opened, is on the screen.
  bool IsShowing() const { return isShowing_; }

  // An open screen is asked to close, unless something has been entered there. The prompts follow a second later, whether it
  // did or not.
  void Start() override;

private:
  bool IsWaitingForScreen();
  MessageAnswer Ask(const Prompt& prompt);

  TrApp& app_;
  std::deque<Prompt> prompts_;
  std::optional<uint32_t> waitingSince_;
  bool isShowing_ = false;
};
