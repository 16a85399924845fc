// The conversation that carries the user's backups to their account and back. Core thread only.
#pragma once

#include <set>

#include "online/client/MsgClient.h"

class PromptQueue;
class TrApp;

class Backup {
public:
  // All must outlive it. The identity is the user's, and may change.
  Backup(TrApp& app, MsgClient& messages, PromptQueue& prompts, const std::u16string& identity)
      : app_(app), messages_(messages), prompts_(prompts), identity_(identity) {}

  // Each answers true when the message has been queued. When the service has taken an item, the user is told.
  bool Upload(std::u16string_view name, ByteSpan data);
  // The answer goes to TrApp::SaveBackupItem, once. Items that weren't asked for, or are somebody else's, never do.
  bool Request(std::u16string_view name);
  bool IsUnderWay() const { return !asked_.empty() || messages_.IsWaiting(MessageCode::kBackupUpload); }
  // What was queued of the old user's backups isn't sent as the new one's.
  void Forget();

  void OnItem(const OnlineMessage& message);
  void OnAnswered(std::span<const MessageCode> sent, bool isAccepted);

private:
  TrApp& app_;
  MsgClient& messages_;
  PromptQueue& prompts_;
  const std::u16string& identity_;
  std::multiset<std::u16string> asked_;
};
