#include "TrFind/Search/pages/SearchPage.h"

#include <algorithm>
#include <utility>

#include "TrFind/Search/pages/SearchMapCell.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrView.h"
#include "navi/TrUserMove.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "style/ParamXml.h"

namespace {

constexpr uint32_t kMoveMs = 2000;
constexpr std::u16string_view kFinish = u"search_action_finish";
constexpr std::u16string_view kMore = u"search_action_more";
constexpr std::u16string_view kZoomIn = u"zoomin_simple_action";
constexpr std::u16string_view kZoomOut = u"zoomout_simple_action";

bool IsBack(std::u16string_view action) { return action == u"menu_back" || action == u"StdButtonBack"; }

}  // namespace

SearchPage::SearchPage(TrDialog* owner, std::u16string_view pageName)
    : TrSkinDialog(owner, pageName), pageName_(pageName) {
  AddAction(kFinish, [this] { Finish(); });
  AddAction(kMore, [this] { ShowMoreActions(); });
  AddAction(u"closedlg", [this] { AskAndClose(); });
  AddAction(u"search_region_back", [this] { LeaveRegionPage(true); });
  AddAction(u"search_region_next", [this] { LeaveRegionPage(false); });
  AddAction(kZoomIn, [this] {
    if (view_) view_->ZoomIn();
  });
  AddAction(kZoomOut, [this] {
    if (view_) view_->ZoomOut();
  });
}

SearchPage::~SearchPage() = default;

// Running

DialogResult SearchPage::DoModal() {
  poiSearchAsked_ = closed_ = false;
  undoRegionPage_ = {};
  SetAction({});
  SetScreenName(pageName_);
  TakeMap();
  const DialogResult result = Start() && !closed_ ? TrSkinDialog::DoModal() : kDialogCancel;
  GiveMapBack();
  mapCell_.reset();
  SaveSearch();
  GetApp().SetSettingsChanged();
  return result;
}

bool SearchPage::OnInit() {
  if (!TrSkinDialog::OnInit()) return false;
  UpdateItems();
  return true;
}

bool SearchPage::WasBackedOut() const { return IsBack(GetAction()); }

void SearchPage::AddAction(std::u16string_view name, std::function<void()> handler) {
  actions_.emplace_back(name, std::move(handler));
}

bool SearchPage::OnAction(std::u16string_view action) {
  const std::u16string word = ResolveAction(action);
  const auto own = std::ranges::find_if(actions_, [&](const auto& entry) { return SameWord(entry.first, word); });
  const std::optional<SearchAction> pointAction = FindSearchAction(word);
  if (own == actions_.end() && !pointAction && !(undoRegionPage_ && IsBack(word)))
    return TrSkinDialog::OnAction(action);
  SetAction({});
  if (own != actions_.end()) {
    own->second();
  } else if (pointAction) {
    RunAndClose(*pointAction);
  } else {
    LeaveRegionPage(true);
  }
  return true;
}

// Display

void SearchPage::UpdateItems() {
  if (!IsVisible()) return;
  const Display display = GetDisplay();
  SetScreen(undoRegionPage_ ? u"SearchRegionPage" : pageName_ + std::u16string(display.variant));
  ApplyItems();
  PublishTexts();
  Paint();
  ShowPoint(display.point, display.scale, display.animated);
  Paint();
}

void SearchPage::SetScreen(const std::u16string& name) {
  const std::u16string& menu = GetSkinResources().FindNode(u"menu", name) ? name : pageName_;
  if (menu == GetScreenName()) return;
  SetScreenName(menu);
  LoadKeyboardLayout(menu);
}

void SearchPage::OnLayoutBound() {
  if (mapCell_) mapCell_->SetMapView(nullptr);
  mapCell_ = GetKeyboard()->Find<SearchMapCell>(u"chart");
  if (mapCell_ && mainCamera_) mapCell_->SetMapView(view_, [this] { ApplyItems(); });
  if (const auto buttons = GetKeyboard()->Find<LayoutCell>(u"finish_buttons")) buttons->SetVisible(finishAllowed_);
  if (const auto button = GetKeyboard()->Find<LayoutCell>(u"pick_button")) button->SetVisible(!finishAllowed_);
  ApplyItems();
}

bool SearchPage::CanFinish() const { return finishAllowed_ && GetRecord(); }

void SearchPage::ApplyItems() {
  const bool isStill = !mapCell_ || !mapCell_->IsMoving();
  for (const std::u16string_view action : {kFinish, kMore}) EnableItem(action, isStill && CanFinish());
  for (const std::u16string_view action : {kZoomIn, kZoomOut}) EnableItem(action, isStill);
  if (const auto button = GetKeyboard() ? GetKeyboard()->Find<LayoutCell>(u"pick_button") : nullptr) {
    button->SetEnabled(GetRecord().has_value());
  }
  const Display display = GetDisplay();
  if (mapCell_) mapCell_->SetPoint(display.point, display.centred);
  EnableItems();
}

void SearchPage::PublishTexts() {
  const bool canFinish = CanFinish();
  SetText(u"search_action_finish_txt", canFinish ? u"@search_finish_txt" : u"");
  SetText(u"search_action_more_txt", canFinish ? u"@search_more_txt" : u"");
  SetText(u"SearchRegionPage_title", regionPageTitle_);
}

void SearchPage::EnableItem(std::u16string_view action, bool enabled) {
  if (GetKeyboard()) GetKeyboard()->SetItemEnabled(action, enabled);
}

void SearchPage::SetText(std::u16string_view key, std::u16string_view text) { GetSkinResources().SetString(key, text); }

void SearchPage::EnterRegionPage(std::u16string_view title, std::function<void()> undo) {
  regionPageTitle_ = title;
  undoRegionPage_ = std::move(undo);
  UpdateItems();
}

void SearchPage::LeaveRegionPage(bool undo) {
  const std::function<void()> undoChoice = std::exchange(undoRegionPage_, {});
  if (undo && undoChoice) undoChoice();
  UpdateItems();
}

// Finishing

void SearchPage::RunAndClose(SearchAction action) {
  const std::optional<SearchActionRecord> record = GetRecord();
  bool isDone = false;
  if (record) WithMainMap([&] { isDone = RunSearchAction(this, action, *record); });
  if (isDone) Conclude(action);
}

void SearchPage::ShowMoreActions() {
  const std::optional<SearchActionRecord> record = GetRecord();
  std::optional<SearchAction> done;
  if (record) WithMainMap([&] { done = SearchActionsDlg(this, GetActionsScreen(), *record).Run(); });
  if (done) Conclude(*done);
}

void SearchPage::Conclude(SearchAction action) {
  poiSearchAsked_ = action == SearchAction::kSearchPoiAtPoint;
  if (AfterAction(action)) return UpdateItems();
  closed_ = true;
  if (IsVisible()) EndCancel();
}

void SearchPage::AskAndClose() {
  const bool asks = askFinish_ && GetRecord();
  if (asks && GetApp().ShowMessage(u"@ask_set_finish_program", MessageButtons::kYesNo) == MessageAnswer::kYes) Finish();
  if (IsVisible()) EndCancel();
}

// The map

void SearchPage::TakeMap() {
  if (!view_) return;
  mainCamera_ = view_->GetCameraState();
  if (mapCell_) mapCell_->SetMapView(view_, [this] { ApplyItems(); });
}

void SearchPage::GiveMapBack() {
  if (mapCell_) mapCell_->SetMapView(nullptr);
  const std::optional<CameraState> camera = std::exchange(mainCamera_, std::nullopt);
  if (!camera) return;
  PlaceMapView(*view_, GetScreenRect(), true);
  view_->GetCamera().SetState({camera->scale, camera->centre, camera->rotationDeg, camera->pitchDeg});
}

void SearchPage::WithMainMap(const std::function<void()>& work) {
  if (!view_) return work();
  const CameraState own = view_->GetCameraState();
  GiveMapBack();
  const CameraState before = view_->GetCameraState();
  work();
  const CameraState after = view_->GetCameraState();
  const bool hasMoved = after.centre != before.centre || after.scale != before.scale;
  if (hasMoved && GetSearchMapMove()) GetSearchMapMove()->SetMoved();
  TakeMap();
  view_->GetCamera().SetState({.scale = own.scale, .centre = own.centre});
}

const TrScaleTable& SearchPage::Scales() const {
  static const TrScaleTable kBuiltIn{ParamXml()};
  return view_ ? view_->Scales() : kBuiltIn;
}

GeoPoint SearchPage::GetViewPoint() const {
  const GeoPoint car = GetApp().GetCarPosition().point;
  const MapsDocument* maps = GetApp().GetMapsDocument();
  if (car.IsSet() && maps && maps->IsMapped(car)) return car;
  return mainCamera_ ? mainCamera_->centre : GetApp().GetCameraState();
}

GeoPoint SearchPage::GetMapCentre() const { return mapCell_ ? mapCell_->GetCentre() : GeoPoint{}; }

int32_t SearchPage::GetSearchRadiusM() const {
  const double diagonalM = mapCell_ ? mapCell_->GetDiagonalM() : -1;
  return diagonalM < 0 ? -1 : SaturateCast<int32_t>(diagonalM / 2);
}

void SearchPage::ShowPoint(GeoPoint point, int32_t scale, bool animated) {
  if (!point.IsSet() || !GetMapCentre().IsSet()) return;
  const CameraState now = view_->GetCameraState();
  const uint32_t largest = std::max(Scales().MaxZoomOut(view_->LargestChartScale()), Scales().MinScale());
  const uint32_t wanted =
      scale > 0 ? std::clamp(static_cast<uint32_t>(scale), Scales().MinScale(), largest) : now.scale;
  const ScreenPoint to = view_->GetCamera().GeoToScreenPoint(point), from = view_->GetCamera().GetScreenAnchor();
  const bool isThere = wanted == now.scale && std::hypot(1.0 * to.x - from.x, 1.0 * to.y - from.y) < 2;
  if (animated && !isThere) {
    view_->MoveCamera({.scale = wanted, .centre = point}, {.durationMs = kMoveMs});
  } else {
    view_->SetCamera({.scale = wanted, .centre = point});
  }
}
