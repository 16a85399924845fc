#include "controls/settings/SettingsRowFactory.h"

#include "controls/lists/ScrollListElement.h"
#include "controls/settings/SettingsItemControl.h"

namespace {

// The row of any kind of item. A group's row keeps the rows of its children once it has been opened.
class SettingsRow : public GroupRowCell {
public:
  using GroupRowCell::GroupRowCell;

  bool IsOpened() const override { return opened_; }

  void OpenGroup() override {
    auto* list = dynamic_cast<ScrollListElement*>(GetParent());
    if (!list || opened_) return;
    if (childRows_.empty()) {
      for (auto& child : static_cast<SettingsItemControl&>(*GetHandler()).CreateChildren()) {
        if (CellPtr row = SettingsRowFactory().CreateCell(*list, std::move(child)))
          childRows_.push_back(std::move(row));
      }
    }
    if (childRows_.empty()) return;
    opened_ = true;
    list->Pin(*this, childRows_);
  }

  void CloseGroup() override {
    auto* list = dynamic_cast<ScrollListElement*>(GetParent());
    if (!list || !opened_) return;
    opened_ = false;
    list->Unpin();
  }

private:
  bool opened_ = false;
  std::vector<CellPtr> childRows_;
};

}  // namespace

CellPtr SettingsRowFactory::CreateCell(LayoutCell& list, std::shared_ptr<ListItemBase> item) {
  const auto* control = dynamic_cast<const SettingsItemControl*>(item.get());
  if (!control) return nullptr;
  // A row whose own layout is missing takes that of its kind, so that the rows keep the places of their items.
  const auto row = std::make_shared<SettingsRow>(list.GetHost(), &list);
  if (!LoadTemplate(*row, control->GetTemplateName())) LoadTemplate(*row, GetKindTemplateName(control->GetKind()));

  using enum SettingsKind;
  const SettingsKind kind = control->GetKind();
  const bool opensAtPart = kind == kCheckList || kind == kRadioGroup || kind == kImageList || kind == kAdvCheckList;
  const bool actsAtImage = kind == kAdvCheckList || !(opensAtPart || kind == kAdvCheckList2 || kind == kProgress);
  if (opensAtPart) MakeTapTargets(*row, u"group");
  if (actsAtImage) MakeTapTargets(*row, u"image");
  if (kind == kAction) MakeTapTargets(*row, u"action");
  Bind(*row, std::move(item));
  return row;
}
