#include "controls/lists/CheckListSource.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "skin/ImageContainer.h"
#include "skin/cells/ListItemBase.h"
#include "skin/cells/RowCells.h"

namespace {

// The colour runs from pale orange for the lowest weight to strong orange for the highest that any list has shown.
std::u16string WeightColor(uint32_t weight) {
  static uint64_t heaviest = 0;
  heaviest = std::max<uint64_t>(heaviest, weight);
  return FormatWide(u"#ff%02x%02x", 0xEE - uint64_t{weight} * 0x44 / heaviest,
                    0xCC - uint64_t{weight} * 0xCC / heaviest);
}

class ListItemBinder : public ListItemBase {
public:
  ListItemBinder(std::shared_ptr<CheckListSource> source, int row) : source_(std::move(source)), row_(row) {}

  void OnReturn(LayoutCell& row) override { Send(row, u"StdButtonReturn"); }
  void OnAction(LayoutCell& row) override { Send(row, u"StdButtonAction"); }

  void Fill(LayoutCell& cell) override {
    auto* row = dynamic_cast<ListRowCell*>(&cell);
    if (!row || row_ >= source_->GetCount()) return;
    const SEngineItem& item = source_->GetRow(row_);
    // The row's number shows only with a caption. Alone below a house number, it would look like another house number.
    const std::u16string caption = item.caption.empty() ? u"" : FormatWide(u"%d. %s", row_ + 1, item.caption);
    if (row->smallTextCell) {
      row->smallTextCell->SetText(caption);
      row->smallTextCell->SetVisible(!caption.empty());
    }
    if (row->largeTextCell) row->largeTextCell->SetLiteralText(source_->GetDisplayText(item.name));
    if (row->actionCell) {
      const std::u16string_view mark = MarkImage(row->IsSelected());
      row->actionCell->SetImage(mark.empty() ? nullptr : GetImageContainer().GetImage(mark));
    }
    // A recycled row must lose the colour of its previous record.
    if (row->colorCell) row->colorCell->SetAttribute(u"bgcolor", item.weight ? WeightColor(item.weight) : u"");
  }

private:
  static void Send(const LayoutCell& row, std::u16string_view action) {
    if (Keyboard* keyboard = Keyboard::Of(row)) keyboard->SendAction(action);
  }

  std::u16string_view MarkImage(bool selected) const {
    const uint32_t index = source_->GetIndex(row_);
    if (index < source_->checks.size() && !source_->checks[index].disabled) {
      const CheckListSource::Check& check = source_->checks[index];
      return check.partly ? u"@partselected" : check.checked ? u"@selected" : u"@unselected";
    }
    if (source_->radioMode) return selected ? u"@radio_sel" : u"@radio_unsel";
    return index < source_->images.size() ? std::u16string_view(source_->images[index]) : std::u16string_view();
  }

  const std::shared_ptr<CheckListSource> source_;
  const int row_;
};

}  // namespace

std::shared_ptr<ListItemBase> CheckListSource::CreateItem(int row) {
  return std::make_shared<ListItemBinder>(std::static_pointer_cast<CheckListSource>(shared_from_this()), row);
}

void CheckListSource::Clear() {
  checks.clear();
  images.clear();
  SEngineListSource::Clear();
}

bool CheckListSource::SetCheck(int index, bool value, bool toggle) {
  if (index < 0 || static_cast<size_t>(index) >= std::min(checks.size(), GetItemCount())) return false;
  Check& check = checks[static_cast<size_t>(index)];
  if (check.disabled) return false;
  check.checked = toggle ? !check.checked : value;
  check.partly = false;
  return true;
}
