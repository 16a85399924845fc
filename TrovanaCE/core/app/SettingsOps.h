// All settings as one list, and their way to and from settings.ini.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SettingsList;
struct SettingsNode;

class SettingsOps {
public:
  virtual ~SettingsOps() = default;

  virtual void BuildSettingsTree(SettingsList&, bool defaults) = 0;   // appends every setting
  virtual void ApplySettingsItem(const SettingsList&, bool all) = 0;  // the changed items, or all
  // Applies only the changed settings that can't wait for the end of a page, and brings the rest of it up to date with them.
  // False when there was none.
  virtual bool ApplyAtOnce(SettingsList& page) = 0;
  virtual bool ApplySettingsItemByKey(const SettingsNode&) = 0;  // false: unknown
  virtual void SetSettingsChanged() = 0;
  virtual void LoadSettingsAtStart() = 0;
  // Saves only what has changed, unless forced. Returns false when something couldn't be written; that still counts as
  // changed.
  virtual bool SaveSettings(bool force) = 0;
  virtual bool RestoreDefaults(bool ask) = 0;  // false: the user declined
  virtual void InitProgramVersion() = 0;
};
