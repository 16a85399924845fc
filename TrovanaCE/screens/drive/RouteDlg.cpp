#include "screens/drive/RouteDlg.h"

#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "screens/drive/ScreenResult.h"

namespace {

class RouteDlg : public TrMenuDialog {
public:
  RouteDlg(TrDialog* owner, SavedRoutes& store) : TrMenuDialog(owner, u"RoutesDlg"), store_(store) {
    SetActionHandler(u"delete", [this] { DeleteSelectedRoute(); });
    BuildItems();
  }
  bool IsEmpty() const { return items_.IsEmpty(); }

private:
  void BuildItems() {
    items_.Clear();
    for (const BookmarkGroup& group : store_.Groups()) {
      if (group.name != SavedRoutes::kCurrentName) items_.AddAction(group.name, u"su_route", true, u"Action_QM");
    }
    SetItems(items_);
  }

  void OnEdit() override {
    const SettingsNode* item = GetSelectedItem().item;
    const BookmarkGroup* group = item ? store_.FindGroup(item->key) : nullptr;
    if (!group) return;
    store_.SetCurrent(*group);
    SetChanged();
    GetApp().RebuildRoute();
    CloseWith({});
  }

  void DeleteSelectedRoute() {
    const SettingsNode* item = GetSelectedItem().item;
    if (!item || !store_.DeleteGroup(item->key)) return;
    SetChanged();
    BuildItems();
    if (IsEmpty()) CloseWith({});
  }

  SavedRoutes& store_;
  SettingsList items_;
};

}  // namespace

bool ShowSavedRoutes(TrDialog* owner, SavedRoutes& routes, std::u16string* next) {
  RouteDlg screen(owner, routes);
  if (screen.IsEmpty()) return true;
  screen.DoModal();
  if (screen.IsChanged() && !routes.Save()) GetApp().ShowMessage(u"@routes_not_saved");
  return ClosesMenus(screen, next);
}
