#include "controls/settings/SettingsItemControl.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "controls/lists/ScrollListElement.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"

namespace {

using Controls = std::vector<std::shared_ptr<SettingsItemControl>>;

// ---- Writing into a row. A part that the row's layout lacks is skipped.

// An empty line takes no room, so that the other one stands in the middle of its row.
void SetText(LayoutCell& row, std::u16string_view part, std::u16string_view text) {
  const auto cell = row.Find<TextCell>(part);
  if (!cell) return;
  cell->SetText(text);
  cell->SetVisible(!text.empty());
}

void SetLabel(LayoutCell& row, std::u16string_view part, std::u16string_view key) {
  const std::u16string text = LocalizeSettingText(key);
  SetText(row, part, text.empty() ? text : Words(text));
}

// False when the row has no such part.
bool SetImage(LayoutCell& row, std::u16string_view part, std::u16string_view name) {
  const auto cell = row.Find<TextCell>(part);
  if (cell) cell->SetImage(name.empty() ? nullptr : GetImageContainer().GetImage(name));
  return cell != nullptr;
}

void SetColor(LayoutCell& row, uint32_t rgb) {
  const auto cell = rgb != 0 ? row.Find<TextCell>(u"color") : nullptr;
  if (cell) cell->SetAttribute(u"bgcolor", FormatWide(u"#%06x", rgb));
}

std::u16string_view CheckMark(bool checked) { return checked ? u"@selected" : u"@unselected"; }

std::u16string InPalette(const std::u16string& image) {
  return image.empty() ? image : Localize(u"@curpalette") + u':' + image;
}

std::u16string JoinLabels(const SettingsList& choices, bool onlyChecked) {
  std::u16string joined;
  for (const SettingsNode& choice : choices) {
    if (onlyChecked && !choice.IsChecked()) continue;
    if (!joined.empty()) joined += u", ";
    joined += LocalizeSettingText(choice.key);
  }
  return joined;
}

// ---- What taps do

void Send(const LayoutCell& row, std::u16string_view action) {
  if (Keyboard* keyboard = Keyboard::Of(row)) keyboard->SendAction(action);
}

// A changed choice shows in its group's row and in those of the other choices too.
void RefillList(const LayoutCell& row) {
  if (auto* list = dynamic_cast<ScrollListElement*>(row.GetParent())) list->RefillCells();
}

// The screen hears of each change that a tap makes.
void TellChanged(const LayoutCell& row, const SettingsNode& item) {
  RefillList(row);
  Send(row, u"set_changed_" + item.key);
}

bool IsOpened(const LayoutCell& row) {
  const auto* group = dynamic_cast<const GroupRowCell*>(&row);
  return group && group->IsOpened();
}

// ---- Single items

class BooleanControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", GetNode().key);
    SetImage(row, u"image", CheckMark(GetNode().IsChecked()));
  }
  void OnReturn(LayoutCell& row) override {
    GetNode().value = !GetNode().IsChecked();
    GetNode().changed = true;
    TellChanged(row, GetNode());
  }
};

class StringControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

  void Fill(LayoutCell& row) override {
    SetLabel(row, u"smallText", GetNode().key);
    SetText(row, u"largeText", ValueText());
  }
  void OnReturn(LayoutCell& row) override { Send(row, u"edit"); }

private:
  std::u16string ValueText() const {
    const SettingsNode& node = GetNode();
    if (GetKind() == SettingsKind::kInteger) return FormatWide(u"%d", node.Int());
    if (GetKind() == SettingsKind::kDouble) return FormatWide(u"%.2lf", node.Double());
    if (node.key == kPasswordKey) return std::u16string(node.Text().size(), u'*');
    return node.Text();  // The part looks it up when it begins with '@'.
  }
};

class ActionControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

  void Fill(LayoutCell& row) override {
    const SettingsNode& node = GetNode();
    SetLabel(row, u"largeText", node.key);
    SetLabel(row, u"smallText", node.info);
    const std::u16string image = node.Text().find(u':') != std::u16string::npos ? node.Text() : InPalette(node.Text());
    if (!SetImage(row, u"image", image)) SetImage(row, u"action", image);
    SetColor(row, node.color);
  }
  void OnReturn(LayoutCell& row) override { Send(row, u"edit"); }
  void OnAction(LayoutCell& row) override { Send(row, u"StdButtonAction"); }
};

class ProgressControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

  void Fill(LayoutCell& row) override {
    constexpr int32_t kNothingToShow = -2;
    constexpr int32_t kFailed = -1;
    constexpr int32_t kDone = 100;
    SetText(row, u"text", GetNode().key.empty() ? u"" : Words(GetNode().key));
    const int32_t percent = GetNode().Int();
    if (percent == kNothingToShow) return;
    if (percent == kFailed) {
      SetImage(row, u"progress", u"@progress_error");
      SetText(row, u"progress", u"@net error");
      return;
    }
    const int32_t tenths = (std::clamp(percent, 0, kDone) + 5) / 10;
    SetImage(row, u"progress", percent == kDone ? u"@progress11" : FormatWide(u"@progress%d", tenths));
    SetText(row, u"progress", FormatWide(u"%d%%", percent));
  }
};

// ---- The choices of a group. Their node is the group's.

class ChoiceControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

protected:
  SettingsNode& Choice() const { return GetNode().children.At(static_cast<size_t>(GetIndex())); }
};

class CheckBoxControl : public ChoiceControl {
public:
  CheckBoxControl(SettingsNode& group, int index) : ChoiceControl(group, SettingsKind::kCheckBox, index) {}

  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", Choice().key);
    SetLabel(row, u"smallText", Choice().info);
    SetImage(row, u"image", CheckMark(Choice().IsChecked()));
  }
  void OnReturn(LayoutCell& row) override {
    Choice().value = !Choice().IsChecked();
    Choice().changed = GetNode().changed = true;
    TellChanged(row, GetNode());
  }
};

class RadioButtonControl : public ChoiceControl {
public:
  RadioButtonControl(SettingsNode& group, int index) : ChoiceControl(group, SettingsKind::kRadioButton, index) {}

  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", Choice().key);
    SetImage(row, u"image", Choice().IsChecked() ? u"@radio_sel" : u"@radio_unsel");
  }
  void OnReturn(LayoutCell& row) override {
    if (GetNode().GetSelectedIndex() == GetIndex()) return;
    GetNode().SetSelection(GetIndex());
    GetNode().changed = true;
    TellChanged(row, GetNode());
  }
};

class ImageItemControl : public ChoiceControl {
public:
  ImageItemControl(SettingsNode& group, int index) : ChoiceControl(group, SettingsKind::kImageItem, index) {}

  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", Choice().key);
    SetImage(row, u"image", Choice().info);
  }
  void OnReturn(LayoutCell& row) override { Send(row, u"edit"); }
};

// ---- Groups

class GroupControl : public SettingsItemControl {
public:
  using SettingsItemControl::SettingsItemControl;

  void OnReturn(LayoutCell& row) override {
    if (auto* group = dynamic_cast<GroupRowCell*>(&row)) group->IsOpened() ? group->CloseGroup() : group->OpenGroup();
  }

protected:
  template <class Child>
  Controls MakeChoices() const {
    Controls choices;
    for (int i = 0; i < static_cast<int>(GetNode().children.Count()); ++i) {
      choices.push_back(std::make_shared<Child>(GetNode(), i));
    }
    return choices;
  }
};

class CheckListControl : public GroupControl {
public:
  using GroupControl::GroupControl;

  Controls CreateChildren() const override { return MakeChoices<CheckBoxControl>(); }
  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", GetNode().key);
    SetText(row, u"smallText", JoinLabels(GetNode().children, true));
    if (GetKind() == SettingsKind::kAdvCheckList && GetNode().children.IsEmpty()) return;
    SetImage(row, u"group", IsOpened(row) ? u"@opened_checklist" : u"@closed_checklist");
  }
};

// A check list with a mark of its own, which stands for all of its choices.
class AdvCheckListControl : public CheckListControl {
public:
  using CheckListControl::CheckListControl;

  void Fill(LayoutCell& row) override {
    CheckListControl::Fill(row);
    const int32_t state = UpdateState();
    SetImage(row, u"image", state == kSome ? u"@partselected" : CheckMark(state == kAll));
  }
  // The control is highlighted while the tap is one on its mark.
  void OnReturn(LayoutCell& row) override {
    if (!IsHighlighted()) return CheckListControl::OnReturn(row);
    const bool checkAll = UpdateState() != kAll;
    for (SettingsNode& choice : GetNode().children) choice.value = checkAll;
    GetNode().value = checkAll ? kAll : kNone;
    GetNode().changed = true;
    RefillList(row);
  }

private:
  static constexpr int32_t kNone = 0;
  static constexpr int32_t kAll = 1;
  static constexpr int32_t kSome = 2;

  int32_t UpdateState() const {
    SettingsNode& node = GetNode();
    if (node.children.IsEmpty()) return node.Int();
    const auto checked = static_cast<size_t>(std::ranges::count_if(node.children, &SettingsNode::IsChecked));
    node.value = checked == 0 ? kNone : checked == node.children.Count() ? kAll : kSome;
    return node.Int();
  }
};

std::u16string_view RadioGroupMark(const LayoutCell& row) {
  return IsOpened(row) ? u"@opened_radiogroup" : u"@closed_radiogroup";
}

class RadioGroupControl : public GroupControl {
public:
  using GroupControl::GroupControl;

  Controls CreateChildren() const override { return MakeChoices<RadioButtonControl>(); }
  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", GetNode().key);
    if (const std::u16string* choice = GetNode().GetSelectedText()) SetLabel(row, u"smallText", *choice);
    SetImage(row, u"group", RadioGroupMark(row));
  }
};

class ImageListControl : public GroupControl {
public:
  using GroupControl::GroupControl;

  Controls CreateChildren() const override { return MakeChoices<ImageItemControl>(); }
  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", GetNode().key);
    SetText(row, u"smallText", JoinLabels(GetNode().children, false));
    SetImage(row, u"group", RadioGroupMark(row));
    SetImage(row, u"image", GetNode().Text());
  }
};

// A group whose children are items of any kind.
class ColorGroupControl : public GroupControl {
public:
  using GroupControl::GroupControl;

  Controls CreateChildren() const override {
    Controls children;
    int index = 0;
    for (SettingsNode& child : GetNode().children) {
      if (auto control = MakeSettingsItemControl(child, index++)) children.push_back(std::move(control));
    }
    return children;
  }
  void Fill(LayoutCell& row) override {
    SetLabel(row, u"largeText", GetNode().key);
    SetLabel(row, u"smallText", GetNode().info);
    SetImage(row, u"image", InPalette(GetNode().Text()));
    SetColor(row, GetNode().color);
  }
};

// ---- The kinds

template <class Control>
std::shared_ptr<SettingsItemControl> Make(SettingsNode& node, int index) {
  return std::make_shared<Control>(node, node.kind, index);
}

struct KindRow {
  SettingsKind kind;
  std::u16string_view templateName;
  std::shared_ptr<SettingsItemControl> (*make)(SettingsNode&, int);  // It is null for choices, which their group makes.
};

constexpr KindRow kKinds[] = {
    {SettingsKind::kBoolean, u"Boolean", Make<BooleanControl>},
    {SettingsKind::kString, u"String", Make<StringControl>},
    {SettingsKind::kInteger, u"String", Make<StringControl>},
    {SettingsKind::kDouble, u"String", Make<StringControl>},
    {SettingsKind::kAction, u"Action", Make<ActionControl>},
    {SettingsKind::kProgress, u"Progress", Make<ProgressControl>},
    {SettingsKind::kCheckList, u"CheckList", Make<CheckListControl>},
    {SettingsKind::kRadioGroup, u"RadioGroup", Make<RadioGroupControl>},
    {SettingsKind::kImageList, u"ImageList", Make<ImageListControl>},
    {SettingsKind::kAdvCheckList, u"AdvCheckList", Make<AdvCheckListControl>},
    {SettingsKind::kAdvCheckList2, u"AdvCheckList", Make<ColorGroupControl>},
    {SettingsKind::kCheckBox, u"CheckBox", nullptr},
    {SettingsKind::kRadioButton, u"RadioButton", nullptr},
    {SettingsKind::kImageItem, u"ImageItem", nullptr},
};

const KindRow* FindKind(SettingsKind kind) {
  const auto found = std::ranges::find(kKinds, kind, &KindRow::kind);
  return found == std::end(kKinds) ? nullptr : found;
}

}  // namespace

std::u16string SettingsItemControl::GetTemplateName() const {
  // The layout of a group is not that of its choices.
  const SettingsNode& shown = node_.kind == kind_ ? node_ : node_.children.At(static_cast<size_t>(GetIndex()));
  return shown.layout.empty() ? std::u16string(GetKindTemplateName(kind_)) : shown.layout;
}

std::u16string_view GetKindTemplateName(SettingsKind kind) {
  const KindRow* row = FindKind(kind);
  return row ? row->templateName : std::u16string_view();
}

std::shared_ptr<SettingsItemControl> MakeSettingsItemControl(SettingsNode& node, int index) {
  const KindRow* row = FindKind(node.kind);
  return row && row->make ? row->make(node, index) : nullptr;
}

std::u16string LocalizeSettingText(std::u16string_view key) {
  if (key.empty()) return {};
  return key[0] == u'@' || key[0] == kWordsMark ? Localize(key) : Localize(u'@' + std::u16string(key));
}
