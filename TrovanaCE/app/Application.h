// The program's application object: what stands behind core/TrApp.h.
//
// Each group of operations has a class of its own, with its state; here are the program's own operations and what ties
// the groups together. They own little. Most operations look for the object that does the work, the map view or a service
// of the work space, and do nothing while that is missing. The start-up makes one application and keeps it until the core
// ends. Core thread only.
#pragma once

#include <optional>

#include "app/AppDevice.h"
#include "app/AppMap.h"
#include "app/AppPlaces.h"
#include "app/AppScreens.h"
#include "app/AppSound.h"
#include "app/drive/AppDriving.h"
#include "app/drive/AppReceiver.h"
#include "app/drive/AppRoute.h"
#include "app/drive/AppWarnings.h"
#include "app/online/AppCommunity.h"
#include "app/online/AppFriends.h"
#include "app/online/AppOnlineLayers.h"
#include "app/online/AppTraffic.h"
#include "app/settings/AppSettings.h"
#include "screens/HotKeys.h"

class TrApplication : public TrAppSettings,
                      public AppCommunity,
                      public AppDevice,
                      public AppDriving,
                      public AppFriends,
                      public AppMap,
                      public AppOnlineLayers,
                      public AppPlaces,
                      public AppReceiver,
                      public AppRoute,
                      public AppScreens,
                      public AppSound,
                      public AppTraffic,
                      public AppWarnings {
public:
  MapsDocument* GetMapsDocument() override;
  TrResCatalog* GetResCatalog() override;
  HistoryLogger* GetHistoryLogger() override;
  TaskScheduler* GetTaskScheduler() override;
  void SetReceiveUpdates(bool on) override;

  bool ExecuteCommand(TrDialog* owner, std::u16string_view command, std::u16string* next) override;
  bool LoadHotKeys() override { return hotKeys_.Load(); }
  bool SaveHotKeys() override { return hotKeys_.Save(); }
  bool OnHotKey(int key) override;
  bool ShowHotKeys(TrDialog* owner) override;
  // Handles the keys that always work on the map, and returns false for any other key.
  bool OnNavKey(int key);

  int GetWaitProgress() const override { return waitProgress_; }
  void SetWaitProgress(int percent) override { waitProgress_ = percent; }

  void OnTimer() override;
  void OnModalTimer() override;
  bool AskExitProgram(bool ask) override;
  void OnExitPressed() override;
  bool IsExitRequested() const override { return exitRequested_; }
  void SetExitRequested() override { exitRequested_ = true; }
  std::u16string GetExitMessage() const override { return exitMessage_; }
  void SetExitMessage(std::u16string_view key) override { exitMessage_ = key; }

private:
  bool HasKeeper(Keeper keeper) const override;
  bool SaveUserData(bool force) override;
  void AddExtraSettings(SettingsList& list, bool defaults) override { taxi_.FillItems(list, defaults); }
  bool ApplyExtraSetting(const SettingsNode& item) override { return taxi_.OnItemChanged(item); }

  HotKeys hotKeys_;
  int waitProgress_ = 0;
  bool exitRequested_ = false;
  std::optional<uint32_t> exitSince_;  // The exit button has been held down since this tick.
  std::u16string exitMessage_;
};
