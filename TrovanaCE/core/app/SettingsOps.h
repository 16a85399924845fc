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

  virtual void BuildSettingsTree(SettingsList&, bool /*defaults*/) {}         // appends every setting
  virtual void ApplySettingsItem(const SettingsList&, bool /*all*/) {}        // the changed items, or all
  virtual bool ApplySettingsItemByKey(const SettingsNode&) { return false; }  // false: unknown
  virtual void SetSettingsChanged() {}
  virtual void LoadSettingsAtStart() {}
  // Unless forced, only what has changed. False when something couldn't be written; it counts as changed still.
  virtual bool SaveSettings(bool /*force*/) { return true; }
  virtual bool RestoreDefaults(bool /*ask*/) { return false; }  // false: the user declined
  virtual void InitProgramVersion() {}
};
