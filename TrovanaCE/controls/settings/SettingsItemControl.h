// What stands behind a row of a settings list: it writes its item's label, value and marks into the row, and answers the
// row's taps. It toggles a switch, picks a choice, opens a group, or asks the screen to edit the value.
//
// A control changes its item in place and marks it as changed. The item is borrowed. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrFind/Layout/ListItemBase.h"
#include "core/Settings.h"

class SettingsItemControl : public ListItemBase {
public:
  static constexpr int kNoIndex = -1;

  SettingsItemControl(SettingsNode& node, SettingsKind kind, int index) : node_(node), kind_(kind), index_(index) {}

  // The item; for a choice, its group.
  SettingsNode& GetNode() const { return node_; }
  // The place among the group's children, or kNoIndex for an item of the list itself.
  int GetIndex() const { return index_; }
  SettingsKind GetKind() const { return kind_; }
  // The item's own layout, or else the one of its kind.
  std::u16string GetTemplateName() const override;
  // The controls of a group's children.
  virtual std::vector<std::shared_ptr<SettingsItemControl>> CreateChildren() const { return {}; }

private:
  SettingsNode& node_;
  const SettingsKind kind_;
  const int index_;
};

// Null for the kinds that have no row of their own.
std::shared_ptr<SettingsItemControl> MakeSettingsItemControl(SettingsNode& node,
                                                             int index = SettingsItemControl::kNoIndex);
// The skin's text under this key, with or without its '@'; the key itself when there is none.
std::u16string LocalizeSettingText(std::u16string_view key);
// The layout that shows items of this kind; empty for a kind that has no row.
std::u16string_view GetKindTemplateName(SettingsKind kind);
