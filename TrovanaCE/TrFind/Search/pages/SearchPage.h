// The base of the screens from which a search starts: address, places, coordinates, bookmarks and recent places.
//
// A page shows what has been found so far, in words and on a small map, and has two ways to finish: "search_action_finish"
// makes the result the route's finish, and "search_action_more" offers everything else that can be done with it. A page
// that derives from this one says what its result is, and handles the actions that narrow it down.
//
// The small map is the navigation view, borrowed under a TrUserMove of the caller's. The page gives it back as it was,
// unless an action has moved it to the result. Without a view the page works as a plain screen. Core thread only.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "TrFind/Search/menus/SearchActionsDlg.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "geo/camera/TrCamera.h"

class SearchMapCell;
class TrScaleTable;
class TrView;

class SearchPage : public TrSkinDialog {
public:
  SearchPage(TrDialog* owner, std::u16string_view pageName);
  ~SearchPage() override;

  // ---- Before it runs
  void SetMapView(TrView* view) { view_ = view; }
  // For callers that only want a place picked: without the first the page has no way to finish, and without the second it
  // doesn't ask whether to drive there when it is closed.
  void SetFinishAllowed(bool allowed) { finishAllowed_ = allowed; }
  void SetAskFinish(bool ask) { askFinish_ = ask; }

  // A page may run again; it starts from the application's last search each time, and leaves its own there.
  DialogResult DoModal() override;
  bool OnAction(std::u16string_view action) override;

  // ---- Afterwards
  bool WasBackedOut() const;
  bool IsPoiSearchAsked() const { return poiSearchAsked_; }  // The user wants places around the result.
  // Returns nothing while the search has found no place to drive to.
  virtual std::optional<SearchActionRecord> GetRecord() const = 0;

protected:
  // What the page shows of its search.
  struct Display {
    std::u16string_view variant =
        {};  // The suffix of the skin's menu; a variant that the skin lacks is the page's own.
    GeoPoint point = {};
    int32_t scale = -1;  // With -1 the map keeps its scale.
    bool centred = false;
    bool animated = true;
  };

  // Takes over the last search. When it returns false, the user has backed out and the page doesn't open.
  virtual bool Start() = 0;
  virtual void SaveSearch() {}
  virtual Display GetDisplay() const = 0;
  virtual void EnableItems() {}
  virtual std::u16string_view GetActionsScreen() const { return u"ActionsDlg"; }
  // Is called after an action on the result had an effect. Returning true keeps the page open.
  virtual bool AfterAction(SearchAction) { return false; }

  // The name is compared without regard to case.
  void AddAction(std::u16string_view name, std::function<void()> handler);
  // Shows the search anew after it has changed, and moves the map to it.
  void UpdateItems();
  void EnableItem(std::u16string_view action, bool enabled);
  static void SetText(std::u16string_view key, std::u16string_view text);
  // A page that may not finish closes with its result, and makes no route.
  void Finish() { finishAllowed_ ? RunAndClose(SearchAction::kSetFinish) : Conclude(SearchAction::kSetFinish); }
  // Runs something that may move the main map, which then stays there.
  void WithMainMap(const std::function<void()>& work);
  // Opens the menu on which the user picks a country and a region. The function undoes their choice.
  void EnterRegionPage(std::u16string_view title, std::function<void()> undo);

  const TrScaleTable& Scales() const;
  // Returns the car's position, or else the centre of the main map.
  GeoPoint GetViewPoint() const;
  // These describe the small map. Without one they return an unset point and -1.
  GeoPoint GetMapCentre() const;
  int32_t GetSearchRadiusM() const;
  void ShowPoint(GeoPoint point, int32_t scale, bool animated);

  bool OnInit() override;
  void OnLayoutBound() override;
  void PublishTexts() override;

private:
  void SetScreen(const std::u16string& name);
  void ApplyItems();
  bool CanFinish() const;
  void LeaveRegionPage(bool undo);
  void RunAndClose(SearchAction action);
  void ShowMoreActions();
  void Conclude(SearchAction action);
  void AskAndClose();
  void TakeMap();
  void GiveMapBack();

  const std::u16string pageName_;
  std::vector<std::pair<std::u16string, std::function<void()>>> actions_;
  TrView* view_ = nullptr;
  std::optional<CameraState> mainCamera_;  // It is set while the page has the view.
  std::shared_ptr<SearchMapCell> mapCell_;
  std::function<void()> undoRegionPage_;  // It is set while the region page shows.
  std::u16string regionPageTitle_;
  bool finishAllowed_ = true;
  bool askFinish_ = true;
  bool poiSearchAsked_ = false;
  bool closed_ = false;
};
