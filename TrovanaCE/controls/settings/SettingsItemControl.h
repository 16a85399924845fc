// The controller of a row of a settings list. It writes its item's label, value and marks into the row, and handles the
// row's taps: it toggles a switch, picks a choice, opens a group, or asks the screen to edit the value.
//
// A control changes its item in place and marks it as changed. The item is borrowed. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/Settings.h"
#include "skin/cells/ListItemBase.h"

class SettingsItemControl : public ListItemBase {
public:
  static constexpr int kNoIndex = -1;

  SettingsItemControl(SettingsNode& node, SettingsKind kind, int index) : node_(node), kind_(kind), index_(index) {}

  // Returns the item, or the group when the row is a choice.
  SettingsNode& GetNode() const { return node_; }
  // Returns the position among the group's children, or kNoIndex for a top-level item.
  int GetIndex() const { return index_; }
  SettingsKind GetKind() const { return kind_; }
  // Returns the item's own layout, or else the one of its kind.
  std::u16string GetTemplateName() const override;
  // Creates the controls of a group's children.
  virtual std::vector<std::shared_ptr<SettingsItemControl>> CreateChildren() const { return {}; }

private:
  SettingsNode& node_;
  const SettingsKind kind_;
  const int index_;
};

// Returns null for the kinds that have no row of their own.
std::shared_ptr<SettingsItemControl> MakeSettingsItemControl(SettingsNode& node,
                                                             int index = SettingsItemControl::kNoIndex);
// Returns the skin's text under this key, given with or without its '@'. Returns the key itself when there is no text.
std::u16string LocalizeSettingText(std::u16string_view key);
// Returns the layout that shows items of this kind, or an empty name for a kind that has no row.
std::u16string_view GetKindTemplateName(SettingsKind kind);
