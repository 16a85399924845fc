// How settings are kept: in settings.ini, and as texts in the online backup.
#include <type_traits>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/Strings.h"
#include "core/Settings.h"

namespace {

// What an item stores; of a group, the bits or the position of what is checked. Empty for a kind that stores nothing.
SettingsValue StoredValue(const SettingsNode& item) {
  switch (item.kind) {
    case SettingsKind::kBoolean:
    case SettingsKind::kString:
    case SettingsKind::kText:
    case SettingsKind::kInteger:
    case SettingsKind::kDouble:
      return item.value;
    case SettingsKind::kCheckList:
      return static_cast<int32_t>(item.GetCheckedMask());
    case SettingsKind::kRadioGroup:
      return item.GetSelectedIndex();
    default:
      return {};
  }
}

// Answers whether the value is a new one.
bool TakeValue(SettingsNode& item, SettingsValue value) {
  if (value == StoredValue(item)) return false;
  if (item.kind == SettingsKind::kCheckList) {
    item.SetCheckedMask(static_cast<uint32_t>(std::get<int32_t>(value)));
  } else if (item.kind == SettingsKind::kRadioGroup) {
    item.SetSelection(std::get<int32_t>(value));
  } else {
    item.value = std::move(value);
  }
  return true;
}

void ToStore(std::u16string_view, std::monostate) {}
void ToStore(std::u16string_view key, bool value) { IniSetBool(key, value); }
void ToStore(std::u16string_view key, int32_t value) { IniSetInt(key, value); }
void ToStore(std::u16string_view key, double value) { IniSetMicroDeg(key, value); }
void ToStore(std::u16string_view key, const std::u16string& value) { IniSetString(key, value); }

SettingsValue FromStore(std::u16string_view, std::monostate) { return {}; }
SettingsValue FromStore(std::u16string_view key, bool now) { return IniGetBool(key, now); }
SettingsValue FromStore(std::u16string_view key, int32_t now) { return static_cast<int32_t>(IniGetInt(key, now)); }
SettingsValue FromStore(std::u16string_view key, double now) { return IniGetMicroDeg(key, now); }
SettingsValue FromStore(std::u16string_view key, const std::u16string& now) { return IniGetString(key, now); }

std::u16string ToText(std::monostate) { return {}; }
std::u16string ToText(bool value) { return value ? u"1" : u"0"; }
std::u16string ToText(int32_t value) { return FormatWide(u"%d", value); }
std::u16string ToText(double value) { return FormatWide(u"%lf", value); }
std::u16string ToText(const std::u16string& value) { return value; }

SettingsValue FromText(std::u16string_view, std::monostate) { return {}; }
SettingsValue FromText(std::u16string_view text, bool) { return WcsParseInt(text) == 1; }
SettingsValue FromText(std::u16string_view text, int32_t) { return WcsParseInt(text); }
SettingsValue FromText(std::u16string_view text, double) {
  double value = 0;
  ScanEngineW(text, u"%lf", &value);
  return value;
}
SettingsValue FromText(std::u16string_view text, const std::u16string&) { return std::u16string(text); }

bool IsPassword(std::u16string_view key) { return WcsICmp(key, kPasswordKey) == 0; }

}  // namespace

bool SettingsList::WriteIni() const {
  // Whether or not it could be read: the first save makes it.
  IniOpen(u"settings.ini");
  for (const SettingsNode& item : items_) {
    if (item.save) std::visit([&](const auto& value) { ToStore(item.key, value); }, StoredValue(item));
  }
  return IniSave();
}

bool SettingsList::ReadIni(std::u16string_view fileName) {
  IniOpen(fileName);
  IniStore& store = IniStore::Instance();
  if (!store.HoldsFile() && !store.Load()) return false;  // it may be there by now
  for (SettingsNode& item : items_) {
    const SettingsValue now = StoredValue(item);
    if (!item.save || now.index() == 0) continue;
    item.changed = TakeValue(item, std::visit([&](const auto& value) { return FromStore(item.key, value); }, now));
  }
  return true;
}

void SettingsList::SetValueByKey(std::u16string_view key, std::u16string_view text) {
  for (SettingsNode& item : items_) {
    if (!item.save || WcsICmp(item.key, key) != 0) continue;
    const SettingsValue now = StoredValue(item);
    const bool isText = std::holds_alternative<std::u16string>(now);
    // A text that was sent is applied again even when it is the same.
    if (TakeValue(item, std::visit([&](const auto& value) { return FromText(text, value); }, now)) || isText) {
      item.changed = true;
    }
    if (!isText) return;
  }
}

bool SettingsList::WriteToStream(ByteStream& stream) const {
  // Backups have always ended before the last item.
  for (size_t i = 0; i + 1 < items_.size(); ++i) {
    const SettingsNode& item = items_[i];
    const SettingsValue value = StoredValue(item);
    if (!item.save || value.index() == 0 || IsPassword(item.key)) continue;
    stream.WriteText(item.key);
    stream.WriteText(item.kind == SettingsKind::kCheckList
                         ? FormatWide(u"%u", item.GetCheckedMask())
                         : std::visit([](const auto& held) { return ToText(held); }, value));
  }
  return stream.Good();
}

bool SettingsList::ReadFromStream(ByteStream& stream) {
  std::u16string key;
  std::u16string text;
  while (stream.Left() > 0 && stream.ReadText(key) && stream.ReadText(text)) {
    if (!IsPassword(key)) SetValueByKey(key, text);
  }
  return stream.Good();
}
