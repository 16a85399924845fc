#include "app/AppMap.h"

#include <algorithm>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "app/Shared.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/CoreUtils.h"
#include "core/HostCommandQueue.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "platform/Clock.h"
#include "platform/Memory.h"
#include "platform/Window.h"
#include "screens/SkinStartup.h"
#include "style/TrResCatalog.h"

namespace {

constexpr uint32_t kScaleWithoutView = 10000;
constexpr double kInchesWithoutView = 3.5;

// Maps the size levels of the detail setting to the view's size modes.
constexpr SizeMode kSizeModes[] = {SizeMode::kSmallest, SizeMode::kSmall, SizeMode::kNormal, SizeMode::kLarge,
                                   SizeMode::kLargest};

// The modes are in the order of the setting's choices, after the first, which means no scene.
constexpr SceneMode kSceneModes[] = {SceneMode::kSolid, SceneMode::kTextured, SceneMode::kTransparent,
                                     SceneMode::kTexturedTransparent};

DetailLevel ToLevel(SizeMode mode) {
  return static_cast<DetailLevel>(std::ranges::find(kSizeModes, mode) - std::begin(kSizeModes));
}

TrDrawParams* DrawParams() { return View() ? &View()->Params() : nullptr; }

// Tells the host the screen's size, which devices that can turn their screen need.
struct ScreenNews : ViewListener {
  void OnViewResize(int width, int height) override {
    PushHostCommand("ScreenHasChanged " + std::to_string(width) + " " + std::to_string(height));
  }
};

}  // namespace

bool AppMap::IsMapCovered() const { return mapCovered_ || !TrSkinDialog::GetOpenScreens().empty(); }

void AppMap::SetMapActive(bool active) {
  mapActive_ = active;
  if (View()) View()->SetIdleValue(!active);
}

void AppMap::RedrawMap(bool showAtOnce) {
  if (View() && !IsMapCovered()) View()->Update(kKeptFrame, showAtOnce);
}

void AppMap::InitChartListeners() {
  static ScreenNews news;
  if (View()) screenNews_ = View()->AddViewListener(news);
}

// The camera

TrCamera* AppMap::GetCamera() { return View() ? &View()->GetCamera() : nullptr; }

GeoPoint AppMap::GetCameraState() const { return View() ? View()->GetCameraState().centre : GeoPoint{}; }

uint32_t AppMap::GetScaleDenominator() const { return View() ? View()->GetCameraState().scale : kScaleWithoutView; }

void AppMap::SetScale(double denominator) {
  if (View()) View()->SetCamera({.scale = SaturateCast<uint32_t>(denominator)});
}

double AppMap::GetRotation() const { return View() ? View()->GetCameraState().rotationDeg : 0; }

double AppMap::GetScreenDistance(ScreenPoint a, ScreenPoint b) const {
  if (!View()) return 0;
  const TrCamera& camera = View()->GetCamera();
  const GeoPoint from = camera.ScreenToGeoPoint(a), to = camera.ScreenToGeoPoint(b);
  return from.IsSet() && to.IsSet() ? GeoDistanceM(from, to) : 0;
}

bool AppMap::ShowPointAt(GeoPoint point) {
  SetFollowCar(false);
  return View() && point.IsSet() && View()->SetCamera({.centre = point});
}

bool AppMap::ShowRect(GeoPoint a, GeoPoint b) {
  constexpr uint32_t kClosest = 10000;
  if (!View() || !a.IsSet() || !b.IsSet()) return false;
  const GeoPoint northWest = {std::max(a.lat, b.lat), std::min(a.lon, b.lon)};
  const GeoPoint southEast = {std::min(a.lat, b.lat), std::max(a.lon, b.lon)};
  const uint32_t scale = View()->GetCamera().ScaleToFit(northWest, southEast, View()->GetViewRect());
  return View()->SetCamera({.scale = std::max(scale, kClosest), .centre = {(a.lat + b.lat) / 2, (a.lon + b.lon) / 2}});
}

void AppMap::ResetRotation() {
  constexpr uint32_t kTurnMs = 1500;
  if (View() && IsRotated()) View()->MoveCamera({.rotationDeg = 0}, {.durationMs = kTurnMs});
}

bool AppMap::IsViewAtScreenResolution() const {
  const platform::Size screen = platform::ScreenSize();
  const MapOutputDevice* device = View() ? View()->GetDevice() : nullptr;
  return device && device->GetWidth() == screen.width && device->GetHeight() == screen.height;
}

bool AppMap::IsNightPalette() const { return View() && View()->Params().night; }

void AppMap::SetNightPalette(bool night) {
  if (!View()) return;
  View()->Params().night = night;
  if (IsMenusLoaded()) ReapplySkin();
}

// Zoom and tilt

bool AppMap::CanZoomIn() const { return View() && View()->CanZoomIn(); }
bool AppMap::CanZoomOut() const { return View() && View()->CanZoomOut(); }
bool AppMap::CanInclineIn() const { return View() && View()->CanPitchUp(); }
bool AppMap::CanInclineOut() const { return View() && View()->CanPitchDown(); }

void AppMap::InclineIn() {
  if (View()) View()->PitchUp();
}

void AppMap::InclineOut() {
  if (View()) View()->PitchDown();
}

void AppMap::ZoomInPressed() {
  if (!zoomInSince_) zoomInSince_ = platform::TickCount();
}

void AppMap::ZoomOutPressed() {
  if (!zoomOutSince_) zoomOutSince_ = platform::TickCount();
}

void AppMap::ZoomIn() {
  zoomInSince_.reset();
  if (!std::exchange(zoomRepeated_, false) && View()) View()->ZoomIn();
}

void AppMap::ZoomOut() {
  zoomOutSince_.reset();
  if (!std::exchange(zoomRepeated_, false) && View()) View()->ZoomOut();
}

void AppMap::StopZoomRepeat() {
  zoomInSince_.reset();
  zoomOutSince_.reset();
}

void AppMap::CancelZoomKeys() {
  if (!zoomInSince_ && !zoomOutSince_) return;
  StopZoomRepeat();
  zoomRepeated_ = false;
}

// A button that is held zooms on until it is let go.
void AppMap::RepeatZoom() {
  constexpr uint32_t kHeldMs = 500;
  for (std::optional<uint32_t>* since : {&zoomInSince_, &zoomOutSince_}) {
    if (!*since || platform::TickCount() - **since <= kHeldMs) continue;
    since->reset();
    if (!View()) return;
    zoomRepeated_ = true;
    return View()->LongZoom(since == &zoomInSince_);
  }
}

// From one start to the next

void AppMap::AddStartViewItems(SettingsList& list) const {
  const TrNaviView::StartState state = View() ? View()->GetStartState() : TrNaviView::StartState{};
  list.AddDouble(u"StartLat", state.centre.lat, true);
  list.AddDouble(u"StartLon", state.centre.lon, true);
  list.AddDouble(u"StartAngle", state.rotationDeg, true);
  list.AddDouble(u"StartPitch", state.userPitchDeg, true);
  list.AddDouble(u"AutoscalePitch", state.autoscalePitchDeg, true);
  list.AddInt(u"StartScale", static_cast<int32_t>(state.scale), true);
}

void AppMap::ApplyStartView(const SettingsList& list) {
  if (!View()) return;
  const auto number = [&list](std::u16string_view key, double absent) {
    const SettingsNode* item = list.FindByKey(key);
    return item ? item->Double() : absent;
  };
  const SettingsNode* scale = list.FindByKey(u"StartScale");
  View()->SetStartState({.centre = {number(u"StartLat", DBL_MAX), number(u"StartLon", DBL_MAX)},
                         .scale = static_cast<uint32_t>(scale ? scale->Int() : -1),
                         .rotationDeg = number(u"StartAngle", 0),
                         .userPitchDeg = number(u"StartPitch", 0),
                         .autoscalePitchDeg = number(u"AutoscalePitch", 0)});
}

// Saves a picture of the map without its panels, under a name made of the date and time.
void AppMap::SaveScreenshot() {
  if (!View() || !View()->GetDevice()) return;
  SetMapActive(true);
  View()->MapScreen().HideMenuPanel();
  View()->Update(kKeptFrame);
  const MapOutputDevice& device = *View()->GetDevice();
  const TimeParts now = NowLocal();
  const std::u16string path = ScreenshotsPath(FormatWide(u"%04d-%02d-%02d_(%02d-%02d-%02d).bmp", now.year, now.month,
                                                         now.day, now.hour, now.minute, now.second));
  jBitmap picture;
  const bool isSaved =
      picture.GrabFromContext(View()->GetDevice()->Graphics(), 0, 0, device.GetWidth(), device.GetHeight()) &&
      picture.SaveToFile(path);
  if (isSaved) platform::SyncFolder(PathFolder(path));
  if (!isSaved) GetApp().ShowMessage(Localize(u"@say_screenshot_not_saved", u"The picture could not be saved."));
}

// The map's look

DetailLevel AppMap::GetTextSize() const {
  return DrawParams() ? ToLevel(DrawParams()->sizeMode) : DetailLevel::kNormal;
}

void AppMap::SetTextSize(DetailLevel size) {
  if (!DrawParams()) return;
  DrawParams()->sizeMode = kSizeModes[static_cast<int>(size)];
  SetMapActive(true);
}

DetailLevel AppMap::GetQuality() const {
  return DrawParams() ? ToLevel(DrawParams()->textSizeMode) : DetailLevel::kNormal;
}

void AppMap::SetQuality(DetailLevel quality) {
  if (!DrawParams()) return;
  DrawParams()->textSizeMode = kSizeModes[static_cast<int>(quality)];
  SetMapActive(true);
}

uint32_t AppMap::GetPerspMode() const {
  const TrDrawParams* params = DrawParams();
  if (!params) return 0;
  return params->objects3D * kPersp3DObjects | params->junctions3D * kPersp3DJunctions |
         params->sightsSprite * kPerspSights | params->overview * kPerspOverview;
}

void AppMap::SetPerspMode(uint32_t mode) {
  TrDrawParams* params = DrawParams();
  if (!params) return;
  params->objects3D = mode & kPersp3DObjects;
  params->junctions3D = mode & kPersp3DJunctions;
  params->sightsSprite = mode & kPerspSights;
  params->overview = mode & kPerspOverview;
}

bool AppMap::IsShowTexts() const { return DrawParams() && DrawParams()->showTexts; }

void AppMap::SetShowTexts(bool on) {
  if (DrawParams()) DrawParams()->showTexts = on;
}

int AppMap::Get3DObjectsMode() const {
  if (!(GetPerspMode() & kPersp3DObjects)) return 0;
  return 1 + static_cast<int>(std::ranges::find(kSceneModes, View()->Scene().GetMode()) - kSceneModes);
}

void AppMap::Set3DObjectsMode(int mode) {
  if (!View()) return;
  const bool isOn = mode >= 1 && mode <= std::ssize(kSceneModes);
  View()->Params().objects3D = isOn;
  if (isOn) View()->Scene().SetMode(kSceneModes[mode - 1]);
}

double AppMap::GetScreenSize() const {
  const TrNaviView* view = GetCoreContext().view;
  return view && view->GetDevice() ? view->GetDevice()->GetScreenDiagonal() : kInchesWithoutView;
}

void AppMap::SetScreenSize(double inches) {
  TrNaviView* view = GetCoreContext().view;
  if (view && view->SetScreenDiagonal(inches)) screenChosen_ = true;
}

// The charts on the device

std::u16string AppMap::GetMapsFolder() const { return mapsFolder_.empty() ? MapsDirNoCreate() : mapsFolder_; }

int AppMap::FindChartByTitle(std::u16string_view title) const {
  const MapsDocument* maps = GetCoreContext().maps;
  if (!maps) return -1;
  const auto found = std::ranges::find(maps->Charts(), title, &ChartRecord::title);
  return found == maps->Charts().end() ? -1 : static_cast<int>(found - maps->Charts().begin());
}

int AppMap::FindChartByName(std::u16string_view name) const {
  const MapsDocument* maps = GetCoreContext().maps;
  return maps ? maps->FindChartByName(name) : -1;
}

void AppMap::CheckMapMemory() {
  constexpr uint32_t kLittle = 6 << 20;
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  if (std::min(memory.availablePhysical, memory.availableVirtual) > kLittle || !GetMapsDocument()) return;
  GetMapsDocument()->FlushCaches();
  GetMapsDocument()->CloseAllCharts();
}

bool AppMap::SaveMapData() {
  const bool dictionaries = !GetResCatalog() || GetResCatalog()->SaveDictionaries();
  const bool atlas = !GetMapsDocument() || GetMapsDocument()->WriteAtlas();
  return dictionaries && atlas;
}
