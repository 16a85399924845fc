// The forms that collect something to send: a message, a call for help, the states that go with the own position. Each
// answers as a command of the application does (TrApp::ExecuteCommand). Core thread only.
#pragma once

#include <string>

class TrDialog;

// The recipients are logins, parted by ';'. Without any, the user picks contacts; with `typed` they may write logins too.
bool RunSendMessageDlg(TrDialog* owner, std::u16string_view recipients, bool typed, std::u16string* next);
// A text with a time to live. No service takes one, and the user is told so.
bool RunCustomPoiDlg(TrDialog* owner, std::u16string* next);
// Name and telephone are kept for the next time, however the form is left.
bool RunSosDlg(TrDialog* owner, std::u16string* next);
// True when the user confirmed.
bool RunOnlineLayersDlg(TrDialog* owner);
