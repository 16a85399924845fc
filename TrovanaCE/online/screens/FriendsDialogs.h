// The screens on which the user looks after their contacts: two lists, the switches of one contact, and the choice of a
// picture. Changes are queued for the service, and no answer is awaited. Core thread only.
#pragma once

#include <cstdint>
#include <string>

class TrDialog;
class TrOnlineClient;

// Commands of the application. In the first list a contact leads to the messages, and in the second to the switches.
bool RunFriendsDlg(TrDialog* owner, std::u16string* next);
bool RunUsersListDlg(TrDialog* owner, std::u16string* next);

// Answers the action that ended it; "menu_back" also when the contact is gone.
std::u16string RunFriendInfoDlg(TrDialog* owner, TrOnlineClient& client, int32_t id);
