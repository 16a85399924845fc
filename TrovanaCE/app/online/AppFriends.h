// The screens of the online community, the backup and the taxi order.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"
#include "online/taxi/TaxiService.h"

class AppFriends : public virtual TrApp {
public:
  bool SendMessage(TrDialog* owner, std::u16string_view recipients, bool typed, std::u16string* next) override;
  bool SendToGroup(TrDialog* owner, std::u16string_view recipients, std::u16string* next) override;
  bool SendToOperator(TrDialog* owner, std::u16string* next) override;
  bool ShowMessageHistory(TrDialog* owner, bool sent, std::u16string* next) override;
  bool ShowCustomPoi(TrDialog* owner, std::u16string* next) override;
  bool ShowOnlineLayers(TrDialog* owner) override;
  bool EditUsers(TrDialog* owner, std::u16string* next) override;

  void UploadBackup(std::u16string_view kind) override;
  void DownloadBackup(std::u16string_view kind) override;
  void SaveBackupItem(std::u16string_view kind, WireRecords data) override;

protected:
  // A timer step: the news pop up when they are ready and the map shows nothing more urgent.
  void ShowReadyNews();
  // False when the command isn't one of the taxi order's.
  bool RunTaxiCommand(TrDialog* owner, std::u16string_view command);

  TaxiService taxi_{*this};
};
