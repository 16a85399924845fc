#include "controls/settings/SettingsListSource.h"

#include "controls/settings/SettingsItemControl.h"

int SettingsListSource::GetCount() const { return static_cast<int>(settings_.Count()); }

std::shared_ptr<ListItemBase> SettingsListSource::CreateItem(int row) {
  return MakeSettingsItemControl(settings_.At(static_cast<size_t>(row)));
}

bool SettingsListSource::SetCheck(int index, bool value, bool toggle) {
  if (index < 0 || index >= GetCount()) return false;
  SettingsNode& node = settings_.At(static_cast<size_t>(index));
  const bool checked = toggle ? !node.IsChecked() : value;
  if (checked == node.IsChecked()) return true;
  node.value = checked;
  node.changed = true;
  return true;
}
