#include "screens/drive/RouteDlg.h"

#include "TrUtils/text/Format.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "screens/drive/ScreenResult.h"
#include "skin/TrResources.h"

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
    for (size_t i = 0; i < store_.Groups().size(); ++i) {
      const std::u16string& name = store_.Groups()[i].name;
      if (name == SavedRoutes::kCurrentName) continue;
      items_.AddAction(Words(name), u"su_route", true, u"Action_QM").index = static_cast<int32_t>(i);
    }
    SetItems(items_);
  }

  // Two routes may have the same name.
  const BookmarkGroup* SelectedRoute() const {
    const SettingsNode* item = GetSelectedItem().item;
    return item ? &store_.Groups()[static_cast<size_t>(item->index)] : nullptr;
  }

  void EnableButtons() override {
    for (const std::u16string_view button : {u"edit", u"delete"}) EnableButton(button, GetSelectedItem().item);
  }

  void OnEdit() override {
    if (!SelectedRoute()) return;
    const BookmarkGroup chosen = *SelectedRoute();
    if (GetApp().GetReplayState()) GetApp().StopReplay();  // It would give the route the old one's start.
    store_.SetCurrent(chosen);
    SetChanged();
    GetApp().RebuildRoute();
    CloseWith({});
  }

  void DeleteSelectedRoute() {
    if (!SelectedRoute()) return;
    const std::u16string name = SelectedRoute()->name;
    const std::u16string question = FillName(Localize(u"@ask_delete"), name);
    if (GetApp().ShowMessage(question, MessageButtons::kYesNo) != MessageAnswer::kYes) return;
    const BookmarkGroup* group = SelectedRoute();
    if (!group || group->name != name) return;  // The list may have changed under the question.
    store_.DeleteGroup(*group);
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
  if (screen.IsEmpty()) {
    GetApp().ShowMessage(u"@say_no_objects_found");
    return true;
  }
  screen.DoModal();
  if (screen.IsChanged() && !routes.Save())
    GetApp().ShowMessage(Localize(u"@routes_not_saved", u"The routes could not be saved."));
  return ClosesMenus(screen, next);
}
