#include "core/Settings.h"

#include <algorithm>
#include <utility>

#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/Strings.h"

size_t SettingsList::Count() const { return items_.size(); }
SettingsNode* SettingsList::begin() { return items_.data(); }
SettingsNode* SettingsList::end() { return items_.data() + items_.size(); }
const SettingsNode* SettingsList::begin() const { return items_.data(); }
const SettingsNode* SettingsList::end() const { return items_.data() + items_.size(); }
void SettingsList::Clear() { items_.clear(); }

SettingsNode& SettingsList::At(size_t index) {
  static SettingsNode none;
  if (items_.empty()) return none = SettingsNode();  // whatever was written to it is gone
  if (index < items_.size()) return items_[index];
  LogPrintf("VIn");
  return items_.back();
}

const SettingsNode& SettingsList::At(size_t index) const { return const_cast<SettingsList*>(this)->At(index); }

const SettingsNode* SettingsList::FindByKey(std::u16string_view key) const {
  const auto found = std::ranges::find_if(items_, [key](const auto& item) { return WcsICmp(item.key, key) == 0; });
  return found == items_.end() ? nullptr : &*found;
}

SettingsNode* SettingsList::FindByKey(std::u16string_view key) {
  return const_cast<SettingsNode*>(std::as_const(*this).FindByKey(key));
}

SettingsNode& SettingsList::Append(SettingsNode item) { return items_.emplace_back(std::move(item)); }

SettingsNode& SettingsList::Insert(size_t index, SettingsNode item) {
  if (index > items_.size()) LogPrintf("VIn");
  return *items_.insert(items_.begin() + std::min(index, items_.size()), std::move(item));
}

SettingsNode& SettingsList::Add(SettingsKind kind, std::u16string_view key, SettingsValue value, bool save) {
  SettingsNode& item = items_.emplace_back();
  item.kind = kind;
  item.key = key;
  item.value = std::move(value);
  item.save = save;
  return item;
}

SettingsNode& SettingsList::AddBool(std::u16string_view key, bool value, bool save) {
  return Add(SettingsKind::kBoolean, key, value, save);
}

SettingsNode& SettingsList::AddString(std::u16string_view key, std::u16string_view value, bool save) {
  return Add(SettingsKind::kString, key, std::u16string(value), save);
}

SettingsNode& SettingsList::AddText(std::u16string_view key, std::u16string_view value, bool save) {
  return Add(SettingsKind::kText, key, std::u16string(value), save);
}

SettingsNode& SettingsList::AddInt(std::u16string_view key, int32_t value, bool save) {
  return Add(SettingsKind::kInteger, key, value, save);
}

SettingsNode& SettingsList::AddDouble(std::u16string_view key, double value, bool save) {
  return Add(SettingsKind::kDouble, key, value, save);
}

SettingsNode& SettingsList::AddProgress(std::u16string_view key, int32_t percent, bool save) {
  return Add(SettingsKind::kProgress, key, percent, save);
}

SettingsNode& SettingsList::AddAction(std::u16string_view key, std::u16string_view value, bool save,
                                      std::u16string_view layout, std::u16string_view info) {
  SettingsNode& item = Add(SettingsKind::kAction, key, std::u16string(value), save);
  item.layout = layout;
  item.info = info;
  return item;
}

SettingsList& SettingsList::AddGroup(std::u16string_view key, bool save) {
  return Add(SettingsKind::kCheckList, key, {}, save).children;
}

SettingsList& SettingsList::AddList(std::u16string_view key, bool save) {
  return Add(SettingsKind::kRadioGroup, key, {}, save).children;
}

SettingsList& SettingsList::AddImageList(std::u16string_view key, std::u16string_view image, bool save,
                                         std::u16string_view layout) {
  SettingsNode& item = Add(SettingsKind::kImageList, key, std::u16string(image), save);
  item.layout = layout;
  return item.children;
}

SettingsList& SettingsList::AddAdvCheckList(std::u16string_view key, int32_t value, bool save) {
  return Add(SettingsKind::kAdvCheckList, key, value, save).children;
}

SettingsNode& SettingsList::AddOption(std::u16string_view key, bool checked, std::u16string_view info) {
  SettingsNode& item = Add(SettingsKind::kOption, key, checked, true);
  item.info = info;
  return item;
}

const std::u16string& SettingsNode::Text() const {
  static const std::u16string none;
  const std::u16string* text = std::get_if<std::u16string>(&value);
  return text ? *text : none;
}

uint32_t SettingsNode::GetCheckedMask() const {
  uint32_t mask = 0;
  for (size_t i = 0; i < std::min<size_t>(children.Count(), 32); ++i) {
    if (children.begin()[i].IsChecked()) mask |= 1u << i;
  }
  return mask;
}

void SettingsNode::SetCheckedMask(uint32_t mask) {
  for (SettingsNode& choice : children) {
    choice.value = (mask & 1) != 0;
    mask >>= 1;
  }
}

int32_t SettingsNode::GetSelectedIndex() const {
  const auto* found = std::ranges::find_if(children, &SettingsNode::IsChecked);
  return found == children.end() ? -1 : static_cast<int32_t>(found - children.begin());
}

void SettingsNode::SetSelection(int32_t index) {
  int32_t i = 0;
  for (SettingsNode& choice : children) choice.value = i++ == index;
}

const std::u16string* SettingsNode::GetSelectedText() const {
  const int32_t index = GetSelectedIndex();
  return index < 0 ? nullptr : &children.begin()[index].key;
}
