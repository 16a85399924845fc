// The screens on which messages are read: the conversation with one contact, and the whole history. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class TrDialog;
class TrOnlineClient;

// The conversation, newest first, below a row that writes to the contact. The id -1 stands for the service. Answers the
// action that ended it, which is empty when a message has been sent.
std::u16string RunFriendMsgDlg(TrDialog* owner, TrOnlineClient& client, int32_t id);

// A command of the application: what was received or what was sent, oldest first, of one peer or of all.
bool RunMessageHistoryDlg(TrDialog* owner, std::optional<std::u16string_view> peer, bool sent, std::u16string* next);
