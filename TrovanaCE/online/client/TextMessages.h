// The conversation in words: text messages and route offers between users, with their history.
//
// What arrives becomes a prompt, and the user's answer to it is carried out here. A message that was queued or received
// enters the history. Points are in degrees and may be unset. Core thread only.
#pragma once

#include "core/AppTypes.h"
#include "online/client/MessageHistory.h"
#include "online/client/MsgClient.h"
#include "poidata/users/UsersList.h"

class PromptQueue;
class TrApp;

class TextMessages {
public:
  static constexpr int32_t kPlainText = 20;  // This is the kind of an ordinary text message.

  TextMessages(TrApp& app, MsgClient& messages, PromptQueue& prompts, UsersList& users)
      : app_(app), messages_(messages), prompts_(prompts), users_(users) {}

  // Each answers true when the message has been queued. Several recipients are joined by ';'. When they are too many for one
  // message, it becomes several.
  bool Send(std::u16string_view recipient, std::u16string_view text, GeoPoint position = {}, int32_t kind = kPlainText);
  bool SendToUsers(std::span<const int32_t> ids, std::u16string_view text, GeoPoint position = {},
                   int32_t kind = kPlainText);

  // True while this text still has to leave, maybe when its writer logs in again.
  bool IsWaiting(const HistoryRecord& record) const;

  void OnText(const OnlineMessage& message);
  void OnRouteOffer(const OnlineMessage& message);

  MessageHistory history;

private:
  void ShowRouteOffer(const std::u16string& sender, std::span<const EventRecord> points, std::u16string_view text);
  void OnRouteOfferAnswered(MessageAnswer answer, const std::u16string& sender, std::span<const GeoPoint> points);

  TrApp& app_;
  MsgClient& messages_;
  PromptQueue& prompts_;
  UsersList& users_;
};
