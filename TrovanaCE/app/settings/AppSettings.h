// Loads all settings from settings.ini into the program and saves them again, by way of a settings list.
//
// SettingsCatalogue has a row for every setting; the values are with their keepers. A group of the application object
// (app/Application.h). Core thread only.
#pragma once

#include <string>
#include <vector>

#include "app/settings/SettingsCatalogue.h"
#include "core/TrApp.h"

class TrAppSettings : public virtual TrApp {
public:
  TrAppSettings();

  // ---- All settings as a list
  void BuildSettingsTree(SettingsList& list, bool defaults) override;
  void ApplySettingsItem(const SettingsList& list, bool all) override;
  bool ApplyAtOnce(SettingsList& page) override;
  bool ApplySettingsItemByKey(const SettingsNode& item) override;
  void SetSettingsChanged() override { changed_ = true; }

  // ---- From one start to the next
  void LoadSettingsAtStart() override;
  bool SaveSettings(bool force) override;
  bool RestoreDefaults(bool ask) override;
  // Settings of a version before 7.3 mean other things. Texts are compared, so 7.10 counts as older.
  bool IsSettingsVersionOld() const { return settingsVersion_ < u"7.3."; }
  void InitProgramVersion() override;
  const std::u16string& GetSettingsVersion() const { return settingsVersion_; }
  void SetSettingsVersion(const std::u16string& version) { settingsVersion_ = version; }

protected:
  // True when the object that keeps such settings exists.
  virtual bool HasKeeper(Keeper keeper) const = 0;
  // Writes the other files that go with the settings; a forced save writes more of them. False when one of them failed.
  [[nodiscard]] virtual bool SaveUserData(bool force) = 0;
  // These handle extra items behind the catalogue's, whose values another object keeps. Applying returns false for any
  // other item.
  virtual void AddExtraSettings(SettingsList& /*list*/, bool /*defaults*/) {}
  virtual bool ApplyExtraSetting(const SettingsNode&) { return false; }

private:
  SettingsValue& Waiting(const Setting& setting);
  SettingsValue ValueOf(const Setting& setting);
  bool IsWorthSaving(const Setting& setting);

  std::vector<SettingsValue> waiting_;  // Values wait here, one for each catalogue row, until their keeper exists.
  bool loaded_ = false;
  bool changed_ = false;
  bool isFailureTold_ = false;
  bool applying_ = false;
  std::u16string settingsVersion_ = u"1";  // This version of the program wrote the settings.
};
