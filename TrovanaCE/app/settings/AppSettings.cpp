#include "app/settings/AppSettings.h"

#include <algorithm>
#include <utility>

#include "TrFind/Search/state/LastSearches.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/logs/DebugTrace.h"
#include "TrUtils/logs/ErrorLog.h"
#include "core/CoreUtils.h"
#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "skin/TrResources.h"

namespace {

// Otherwise every start would take the settings for old ones, and reset them.
static_assert(kProgramVersion.starts_with(u"7.3."));

constexpr std::u16string_view kSettingsFile = u"settings.ini";
constexpr std::u16string_view kDefaultsFile = u"default.ini";  // the device maker's, where they differ from ours

SettingsValue GetItemValue(const SettingsNode& item) {
  if (item.kind == SettingsKind::kRadioGroup) return item.GetSelectedIndex();
  if (item.kind == SettingsKind::kCheckList) return static_cast<int32_t>(item.GetCheckedMask());
  return item.value;
}

void SetItemValue(SettingsNode& item, const SettingsValue& value) {
  if (item.kind == SettingsKind::kRadioGroup) {
    const auto last = static_cast<int32_t>(item.children.Count()) - 1;
    item.SetSelection(std::min(std::get<int32_t>(value), last));
  } else if (item.kind == SettingsKind::kCheckList) {
    item.SetCheckedMask(static_cast<uint32_t>(std::get<int32_t>(value)));
  } else {
    item.value = value;
  }
}

// What others get to know of the user, and the sound: a volume that is chosen ends "Mute", and the page must tell. Whoever
// enters a login before they go online must not go there under the old one.
constexpr std::u16string_view kAtOnce[] = {u"monitoring_active",  u"paging_active", u"subset_din_poi",
                                           u"subset_receive_upd", u"subset_login",  u"subset_password",
                                           u"subset_volume",      u"subset_mute"};

// Of a check list only the choices that the user has tapped count. Another setting may stand for one of the others, and have
// changed it since the list was made.
SettingsValue WithTappedChoices(const SettingsValue& present, const SettingsNode& list) {
  auto checked = static_cast<uint32_t>(std::get<int32_t>(present));
  const uint32_t wanted = list.GetCheckedMask();
  uint32_t bit = 1;
  for (const SettingsNode& choice : list.children) {
    if (choice.changed) checked = (checked & ~bit) | (wanted & bit);
    bit <<= 1;
  }
  return static_cast<int32_t>(checked);
}

}  // namespace

TrAppSettings::TrAppSettings() : waiting_(AllSettings().size()) {}

SettingsValue& TrAppSettings::Waiting(const Setting& setting) { return waiting_[&setting - AllSettings().data()]; }

SettingsValue TrAppSettings::ValueOf(const Setting& setting) {
  SettingsValue& waiting = Waiting(setting);
  const bool isWaiting = waiting.index() != 0;
  if (!HasKeeper(setting.keeper)) return isWaiting ? waiting : setting.Default();
  if (isWaiting) setting.access.set(*this, std::exchange(waiting, {}));
  return setting.access.get(*this);
}

void TrAppSettings::BuildSettingsTree(SettingsList& list, bool defaults) {
  for (const Setting& setting : AllSettings()) {
    if (setting.use == Setting::kApplied) continue;
    SettingsNode& item = list.Append({});
    item.kind = setting.kind;
    item.key = setting.key;
    if (setting.addChoices) setting.addChoices(*this, item.children);
    const bool isDefault = defaults && setting.byDefault != Setting::kKept;
    SetItemValue(item, isDefault ? setting.Default() : ValueOf(setting));
    // A group without choices has no value, so saving it would overwrite the one in the file.
    item.save = setting.use == Setting::kSaved && (!setting.addChoices || !item.children.IsEmpty());
  }
  AddExtraSettings(list, defaults);
}

void TrAppSettings::ApplySettingsItem(const SettingsList& list, bool all) {
  if (std::exchange(applying_, true)) return;  // A setter may call back into this function.
  BeginApplySettings();
  for (const SettingsNode& item : list) {
    if (item.changed || all) ApplySettingsItemByKey(item);
  }
  EndApplySettings();
  if (IsMapCovered()) UpdatePanelIcons();
  applying_ = false;
}

// The user may leave the page open, and must not be seen meanwhile. Nor after a power cut.
bool TrAppSettings::ApplyAtOnce(SettingsList& page) {
  SettingsList switched;
  for (SettingsNode& item : page) {
    if (!item.changed || std::ranges::count(kAtOnce, item.key) == 0) continue;
    switched.Append(item);
    item.changed = false;
    for (SettingsNode& choice : item.children) choice.changed = false;
  }
  if (switched.IsEmpty()) return false;
  ApplySettingsItem(switched, false);
  (void)SaveSettings(false);
  for (SettingsNode& item : page) {
    const Setting* setting = item.changed ? nullptr : FindSetting(item.key);
    if (setting) SetItemValue(item, ValueOf(*setting));
  }
  return true;
}

bool TrAppSettings::ApplySettingsItemByKey(const SettingsNode& item) {
  SetSettingsChanged();
  const Setting* setting = FindSetting(item.key);
  if (!setting) return ApplyExtraSetting(item);
  const SettingsValue value = GetItemValue(item);
  if (value.index() != setting->Default().index()) return false;
  // A radio group in which nothing is chosen leaves the setting as it is.
  if (setting->kind == SettingsKind::kRadioGroup && std::get<int32_t>(value) < 0) return true;
  if (!HasKeeper(setting->keeper)) {
    // A setting without a default gets its value from its keeper. Only a value that the user chose may replace that.
    if (item.changed || setting->byDefault != Setting::kKept) Waiting(*setting) = value;
  } else if (setting->access.set) {
    const bool isTapped = std::ranges::any_of(item.children, &SettingsNode::changed);
    setting->access.set(*this, isTapped ? WithTappedChoices(setting->access.get(*this), item) : value);
  }
  return true;
}

void TrAppSettings::InitProgramVersion() { settingsVersion_ = kProgramVersion; }

void TrAppSettings::LoadSettingsAtStart() {
  SettingsList list;
  BuildSettingsTree(list, false);
  AddStartViewItems(list);
  if (list.ReadIni(kSettingsFile)) LoadLastSearches(*this);
  ApplySettingsItem(list, true);
  ApplyStartView(list);
  loaded_ = true;
  if (IsSettingsVersionOld()) RestoreDefaults(false);
}

bool TrAppSettings::SaveSettings(bool force) {
  // A start that failed before it knew the settings leaves them alone.
  if (!loaded_ || (!changed_ && !force)) return true;
  SettingsList list;
  BuildSettingsTree(list, false);
  for (const Setting& setting : AllSettings()) {
    if (SettingsNode* item = list.FindByKey(setting.key); item && !IsWorthSaving(setting)) item->save = false;
  }
  AddStartViewItems(list);
  list.AddInt(u"language_id", GetLanguageId(), true);
  IniOpen(kSettingsFile);
  SaveLastSearches(*this);

  const bool written = list.WriteIni();
  if (!written) {
    LogPrintf("The settings could not be saved");
    DebugTrace("The settings could not be saved");  // The error log is of no use here, since the disk is probably full.
  }
  SaveTripData();
  const bool saved = SaveUserData(force) && written;
  changed_ = !saved;
  if (!saved && !isFailureTold_ && GetOnlineClient()) {
    GetOnlineClient()->GetPrompts().Add(
        {Localize(u"@say_not_saved", u"Your changes can't be saved. Is the disk full?")});
  }
  isFailureTold_ = !saved;
  return saved;
}

bool TrAppSettings::IsWorthSaving(const Setting& setting) {
  // A measured screen size isn't saved, because the next start may have a window of another size.
  if (setting.key == u"subset_screensize" && !IsScreenSizeChosen()) return false;
  return HasKeeper(setting.keeper) || Waiting(setting).index() != 0;
}

bool TrAppSettings::RestoreDefaults(bool ask) {
  if (ask && ShowMessage(u"@ask_restore_defaults", MessageButtons::kYesNo) != MessageAnswer::kYes) return false;
  SettingsList list;
  BuildSettingsTree(list, true);
  list.ReadIni(kDefaultsFile);
  list.FindByKey(u"gps")->value = HasKeeper(Keeper::kReceiver) && IsGpsOn();  // A reset must not end the guidance.
  ApplySettingsItem(list, true);
  // The palette and the switch for its automatic choice are one setting under two keys, and the file's palette holds.
  if (const SettingsNode* palette = list.FindByKey(u"palette"); palette->changed) ApplySettingsItemByKey(*palette);
  InitProgramVersion();  // otherwise the next start would take them for old ones, and reset them again
  return true;
}
