#include "controls/lists/ButtonBarControl.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "core/CoreUtils.h"
#include "skin/TrResources.h"

int32_t ButtonBarControl::BarHeight() {
  constexpr int32_t kWithoutScreen = 35;
  const GraphicsDevice screen = GetGraphicsDevice();
  const int32_t shorterSide = std::min(screen.width, screen.height);
  return shorterSide <= 0 ? kWithoutScreen : SaturateCast<int32_t>(std::round((shorterSide - 5) * 2.0 / 15));
}

int32_t ButtonBarControl::ButtonsHeight() const {
  const auto line = FindImage(u"@menu_line_down");
  return BarHeight() - (line ? line->GetHeight() : 0);
}

bool ButtonBarControl::IsBarButton(const ListItem& item) const {
  return std::ranges::any_of(buttonNames_, [&item](const auto& name) { return SameWord(name, item.name); });
}

GridResult ButtonBarControl::Load(const MapRect& rect, uint32_t flags) {
  loadRect_ = rect;
  loadFlags_ = flags;
  buttonNames_.clear();
  const auto menu = OpenMenu();
  if (!menu || !menu->Find(u"controlbuttons")) return MenuGridControl::Load(rect, flags);
  const int32_t ownBar = menu->Current();
  const bool forced = menu->GetAttrInt(u"forced") != 0;
  const std::u16string sharedName(barName_.empty() ? menu->GetAttr(u"ref") : barName_);

  const GridResult result = MenuGridControl::Load({rect.left, rect.top, rect.right, rect.bottom - BarHeight()}, flags);
  if (const auto shared = forced ? nullptr : GetSkinResources().OpenNode(u"controlbuttons", sharedName)) {
    AddButtons(*shared);
  } else {
    menu->SetPos(ownBar);
    AddButtons(*menu);
  }
  return result;
}

void ButtonBarControl::AddButtons(XmlDoc& doc) {
  int32_t shown = 0;
  for (int32_t i = 0; doc.Find(u"item", i); ++i, doc.Leave()) shown += doc.GetAttrInt(u"hidden") == 0;
  if (shown == 0) return;

  const MapRect clientArea = GetDialogClientArea();
  const int32_t width = std::max(loadRect_.right - loadRect_.left, clientArea.right - clientArea.left) / shown;
  const int32_t top = loadRect_.bottom - ButtonsHeight();
  int32_t left = 0;
  for (int32_t i = 0; doc.Find(u"item", i); ++i, doc.Leave()) {
    const int32_t right = doc.GetAttrInt(u"hidden") == 0 ? left + width : left;
    buttonNames_.push_back(AddControlItem(doc, MapRect{left, top, right, loadRect_.bottom})->name);
    left = right;
  }
}
