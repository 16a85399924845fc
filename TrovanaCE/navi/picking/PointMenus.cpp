// The menus of PointActions.h.
#include <span>

#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "navi/picking/PointActions.h"
#include "skin/TrResources.h"

namespace PointActions {

namespace {

struct MenuItem {
  std::u16string_view text;
  std::u16string_view action;  // It names the picture, too.
};

constexpr MenuItem kChartInfo = {u"@cm_chart_info", u"cm_info"};
constexpr MenuItem kStart = {u"@cm_start", u"cm_start"};
constexpr MenuItem kContextItems[] = {kChartInfo, kStart, {u"@cm_cursor", u"cm_cursor"}};
constexpr MenuItem kCursorItems[] = {{u"@cm_finish", u"cm_finish"},
                                     {u"@cm_point", u"cm_point"},
                                     {u"@cm_addbookmark", u"cm_addbookmark"},
                                     {u"@cm_show", u"cm_show"},
                                     kStart};

// Maps the action words of the menu items and buttons to the actions of Execute.
constexpr std::pair<std::u16string_view, std::u16string_view> kActions[] = {
    {u"cm_finish", u"SetFinish"}, {u"cm_point", u"SetPoint"}, {u"cm_start", u"SetStart"}, {u"cm_show", u"Show"},
    {u"act_show", u"Show"},       {u"cm_hide", u"Hide"},      {u"act_hide", u"Hide"},     {u"cm_info", u"cm_info"}};

class ActionMenu final : public TrMenuDialog {
public:
  ActionMenu(TrDialog* owner, std::u16string_view screenName, std::u16string_view title,
             std::span<const MenuItem> items)
      : TrMenuDialog(owner, screenName), title_(title) {
    for (const MenuItem& item : items) rows_.AddAction(item.text, item.action, true, u"PointActionRow");
    SetItems(rows_);
  }

  // Returns the action that ended the menu, or an empty one when it was cancelled.
  std::u16string Run() { return DoModal() == kDialogOk ? GetResultText() : std::u16string(); }

private:
  void PublishTexts() override { GetSkinResources().SetString(u"PointActionsDlg_title", title_); }

  const std::u16string_view title_;
  SettingsList rows_;
};

// Returns the tapped point itself as a plain place, even when the tap hit an object.
PlaceRef AtFinger(PlaceRef place) {
  place.point = place.tapped;
  place.object = -1;
  return place;
}

bool RunMenu(ActionMenu& menu, const PlaceRef& place, const MapObjectSet* set) {
  for (;;) {
    const std::u16string action = menu.Run();
    if (action == u"menu_back") return true;
    if (action == u"cm_addbookmark" && !AskAddBookmark(place, set)) continue;
    if (action == u"cm_cursor" && CursorMenu(AtFinger(place), set, menu.GetScreenName())) continue;
    for (const auto& [word, meaning] : kActions) {
      if (word == action) Execute(meaning, place, set);
    }
    return false;
  }
}

}  // namespace

bool ContextMenu(const PlaceRef& place, const MapObjectSet* set, std::u16string_view screenName) {
  ActionMenu menu(nullptr, screenName, u"@contextmenu_title", kContextItems);
  return RunMenu(menu, place, set);
}

bool CursorMenu(const PlaceRef& place, const MapObjectSet* set, std::u16string_view screenName) {
  ActionMenu menu(nullptr, screenName, u"@cursor_title", kCursorItems);
  return RunMenu(menu, place, set);
}

bool ClickActionsMenu(TrDialog* owner, const PlaceRef& place) {
  ActionMenu menu(owner, u"ClickActionsDlg", u"@contextmenu_title", {&kChartInfo, 1});
  return Execute(menu.Run(), place, nullptr);
}

}  // namespace PointActions
