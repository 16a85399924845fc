#include "online/client/PromptQueue.h"

#include "controls/dialogs/TrMenuDialog.h"
#include "controls/keyboard/Keyboard.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "skin/cells/EditBoxCell.h"

namespace {

constexpr uint32_t kScreenWaitMs = 1000;

bool IsEnding() { return GetCoreContext().quit; }

// What the user has typed, or entered in a form, would be lost with its screen.
bool HasInput() {
  const std::shared_ptr<EditBoxCell> line = CurrentEditBox();
  if (line && !line->GetEditText().empty()) return true;
  const auto& screens = TrSkinDialog::GetOpenScreens();
  const auto* form = screens.empty() ? nullptr : dynamic_cast<const TrMenuDialog*>(screens.back());
  return form && form->IsChanged();
}

}  // namespace

void PromptQueue::Add(Prompt prompt) {
  if (prompts_.size() == kCapacity) prompts_.pop_front();
  prompts_.push_back(std::move(prompt));
}

void PromptQueue::Start() {
  if (!IsWaitingForScreen()) {
    isShowing_ = true;
    while (!prompts_.empty() && !IsEnding()) {
      const Prompt prompt = std::move(prompts_.front());
      prompts_.pop_front();
      const MessageAnswer answer = Ask(prompt);
      if (prompt.onAnswer && !IsEnding()) prompt.onAnswer(answer);
    }
    isShowing_ = false;
  }
  if (Owner()) Owner()->OnJobFinished(this);
}

bool PromptQueue::IsWaitingForScreen() {
  const uint32_t now = platform::TickCount();
  if (!waitingSince_ && !prompts_.empty() && app_.IsMapCovered()) {
    waitingSince_ = now;
    if (!HasInput()) AddSystemMessage(SystemMessageId::kCloseActiveDlg);
  }
  if (waitingSince_ && now - *waitingSince_ > kScreenWaitMs) waitingSince_.reset();
  return waitingSince_.has_value();
}

MessageAnswer PromptQueue::Ask(const Prompt& prompt) {
  if (prompt.button1.empty()) return app_.ShowMessage(prompt.text);
  return app_.AskCustom(nullptr, prompt.text, prompt.speed, prompt.button1, prompt.button2);
}
