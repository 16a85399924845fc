// Shows a list of settings in a scrolling list: give the list this source and a SettingsRowFactory.
//
// The settings are borrowed. They must stay where they are while the list has rows: after adding or removing items, set
// the source on the list again. Core thread only.
#pragma once

#include "skin/ListDataSource.h"

class SettingsList;

class SettingsListSource : public ListDataSource {
public:
  explicit SettingsListSource(SettingsList& settings) : settings_(settings) {}

  int GetCount() const override;
  // Returns a SettingsItemControl, or null for a kind that has no row.
  std::shared_ptr<ListItemBase> CreateItem(int row) override;
  bool SetCheck(int index, bool value, bool toggle) override;

private:
  SettingsList& settings_;
};
