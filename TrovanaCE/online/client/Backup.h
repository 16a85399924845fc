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

  // Each answers true when the message has been queued. It is sent once, and the user is told what has come of it.
  bool Upload(std::u16string_view name, ByteSpan data);
  // The answer goes to TrApp::SaveBackupItem, once. Items that weren't asked for, or are somebody else's, never do.
  bool Request(std::u16string_view name);
  // These tell whether the service still has to answer. It may never send an item that it was asked for.
  bool IsSending() const { return messages_.IsWaiting(MessageCode::kBackupUpload); }
  bool IsAwaited(std::u16string_view name) const { return asked_.contains(name); }
  void Forget();

  void OnItem(const OnlineMessage& message);
  void OnExchanged(std::span<const MessageCode> sent, ExchangeResult result);

private:
  TrApp& app_;
  MsgClient& messages_;
  PromptQueue& prompts_;
  const std::u16string& identity_;
  std::set<std::u16string, std::less<>> asked_;
};
