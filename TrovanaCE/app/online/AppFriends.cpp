#include "app/online/AppFriends.h"

#include "navi/screen/TrMapScreen.h"
#include "online/OnlineClient.h"
#include "online/TrBackupManager.h"
#include "online/screens/FriendsDialogs.h"
#include "online/screens/MessageDialogs.h"
#include "online/screens/NewsDlg.h"
#include "online/screens/SendDialogs.h"

// Screens

bool AppFriends::SendMessage(TrDialog* owner, std::u16string_view recipients, bool typed, std::u16string* next) {
  return RunSendMessageDlg(owner, recipients, typed, next);
}

bool AppFriends::SendToGroup(TrDialog* owner, std::u16string_view recipients, std::u16string* next) {
  return SendMessage(owner, recipients, false, next);
}

bool AppFriends::SendToOperator(TrDialog* owner, std::u16string* next) { return SendMessage(owner, {}, false, next); }

bool AppFriends::ShowMessageHistory(TrDialog* owner, bool sent, std::u16string* next) {
  return RunMessageHistoryDlg(owner, std::nullopt, sent, next);
}

bool AppFriends::ShowCustomPoi(TrDialog* owner, std::u16string* next) { return RunCustomPoiDlg(owner, next); }
bool AppFriends::ShowOnlineLayers(TrDialog* owner) { return RunOnlineLayersDlg(owner); }
bool AppFriends::EditUsers(TrDialog* owner, std::u16string* next) { return RunUsersListDlg(owner, next); }

void AppFriends::ShowReadyNews() {
  TrMapScreen* map = GetMapScreen();
  if (map && IsMapActive() && !map->IsPointMenuOpen() && !map->JunctionPanel().IsOpen()) NewsDlg::InfoShow();
}

// The backup

void AppFriends::UploadBackup(std::u16string_view kind) {
  if (TrOnlineClient* client = GetOnlineClient()) TrBackupManager(*this, *client).Upload(kind);
}

void AppFriends::DownloadBackup(std::u16string_view kind) {
  if (TrOnlineClient* client = GetOnlineClient()) TrBackupManager(*this, *client).StartDownload(kind);
}

void AppFriends::SaveBackupItem(std::u16string_view kind, WireRecords data) {
  if (TrOnlineClient* client = GetOnlineClient()) TrBackupManager(*this, *client).OnItemReceived(kind, data);
}

// The taxi

bool AppFriends::RunTaxiCommand(TrDialog* owner, std::u16string_view command) { return taxi_.OnAction(owner, command); }
