// The two screens on which a contact begins: asking somebody to become one, and answering such a request. Core thread only.
#pragma once

#include <optional>
#include <string>

class TrDialog;
struct ContactGrant;

// A command of the application. The contact appears later, with the service's next list.
bool RunAddUserDlg(TrDialog* owner, std::u16string_view presetLogin, std::u16string* next);
// Empty unless the user confirmed: going back grants nothing.
std::optional<ContactGrant> RunUserEditDlg(TrDialog* owner, std::u16string_view requester);
