#include "LibMain/CoreStartup.h"

#include <optional>

#include "LibMain/FramePresenter.h"
#include "LibMain/Handlers.h"
#include "LibMain/ScreenSize.h"
#include "LibMain/Services.h"
#include "LibMain/StartupError.h"
#include "TrFind/Dlg/SplashScreen.h"
#include "TrUtils/CoreThread.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "View/places/OnlinePoiLayer.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "app/Application.h"
#include "app/DayNightTask.h"
#include "core/CoreScope.h"
#include "core/HostCommandQueue.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/objects/UserLayer.h"
#include "mapdata/packages/PackageManager.h"
#include "navi/NaviRoute.h"
#include "navi/NaviWarnings.h"
#include "navi/TrAppExchange.h"
#include "navi/TrNaviView.h"
#include "online/OnlineServices.h"
#include "screens/SkinStartup.h"
#include "screens/drive/TripComputer.h"
#include "skin/TrResources.h"

namespace {

constexpr int kFirstLanguage = 'r' << 8 | 'u';

// Builds the core's parts in the order of their dependencies, and destroys them in reverse order.
class Core {
public:
  explicit Core(PresentPixels present);
  ~Core();
  Core(const Core&) = delete;
  Core& operator=(const Core&) = delete;

  bool Start();

private:
  void OpenSettings();
  bool LoadContext();
  void LoadMaps();
  bool MakeView();
  bool LoadSettings();
  void ShowProgress(std::u16string_view text) { splash_->ShowProgress(text); }
  void ShowFirstScreen();

  CoreContext& core_ = GetCoreContext();
  TrApplication app_;  // The members below use it until they are destroyed.
  FramePresenter presenter_;
  CoreHandlers handlers_;
  std::optional<Services> services_;
  std::optional<OnlineServices> online_;
  MapOutputDevice backDevice_;
  MapOutputDevice bufferDevice_;
  Subscription repaints_;
  Published<cSplashScreen> splash_{core_.splash};
  Published<MapsDocument> maps_{core_.maps};
  Published<ObjectLayers> objects_{core_.objects};
  Published<UserLayers> ownObjects_{core_.ownObjects};
  Published<TrNaviView> view_{core_.view};
  Published<TripComputer> tripComputer_{app_.tripComputer};
  std::optional<DayNightTask> dayNight_;
};

Core::Core(PresentPixels present) : presenter_(std::move(present)) {
  core_.handlers = &handlers_;
  core_.backDevice = &backDevice_;
  core_.bufferDevice = &bufferDevice_;
  core_.frameSink = &presenter_;
}

// Saves the user's data before the members are destroyed. After a failed start there is nothing to save.
Core::~Core() {
  if (app_.GetReplayState()) app_.StopReplay();  // It gives back the stops that it has passed.
  app_.SaveSettings(true);
  app_.CloseHwKeys();
  ReleaseSkin();
}

bool Core::Start() {
  OpenSettings();
  if (!LoadContext()) {
    app_.SetExitMessage(u"@mess_exit");
    return false;
  }
  LoadMaps();
  if (!MakeView()) return false;
  if (!LoadSettings()) return false;
  ShowProgress(u"Initialising processes...");
  app_.SetMapActive(false);
  online_->Start();
  ShowProgress(u"Initialising protocols...");
  tripComputer_.Make(app_, *app_.GetTaskScheduler());
  ShowProgress(u"Loading atlas...");
  ShowProgress(u"Loading menu...");
  app_.InitProgramVersion();
  splash_.Reset();
  ShowFirstScreen();
  return true;
}

// Reads the few settings that the parts need before the settings are loaded as a whole.
void Core::OpenSettings() {
  if (!IniOpen(u"settings.ini")) IniOpen(u"default.ini");
  app_.SetLogin(IniGetString(u"subset_login", {}));
  app_.SetPassword(IniGetString(u"subset_password", {}));
  core_.memoryIndicatorMb = static_cast<uint32_t>(IniGetInt(u"MemoryIndicatorInMB", 0));
  // Writing the value back shows the user that settings.ini has this key.
  IniSetInt(u"MemoryIndicatorInMB", core_.memoryIndicatorMb);
}

bool Core::LoadContext() {
  services_.emplace();
  core_.workSpace = &services_->GetWorkSpace();
  if (!services_->Load(core_.screenWidth, core_.screenHeight)) {
    ReportStartupError("Cannot initialize work space");
    return false;
  }
  repaints_ = core_.workSpace->AddRepaintListener(presenter_);
  if (!ApplyScreenSize()) return false;
  app_.SetLanguage(static_cast<int>(IniGetInt(u"language_id", kFirstLanguage)));
  splash_.Make();
  ShowProgress(u"Loading context...");
  app_.Set2D3D(true);
  online_.emplace(app_, *core_.workSpace);
  // The settings follow. A file that has lost the line about friends must not show them the car.
  app_.SetOnlineChannels(0xFFFF & ~kChannelContacts);
  app_.SetPagingActive(true);
  return true;
}

void Core::LoadMaps() {
  maps_.Make(*core_.workSpace, IniGetString(u"subset_mapsdir", MapsDirNoCreate()), MapsPath());
  app_.SetAtlasRebuilt(maps_->Load());
  objects_.Make(*maps_, *core_.workSpace);
  ownObjects_.Make(*objects_, *core_.workSpace, maps_->GetMapsFolder());
}

bool Core::MakeView() {
  view_.Make(*core_.workSpace);
  view_->SetMapContext(&*maps_);
  view_->Places().SetObjects(&*objects_);
  AppPlaces::Connect(*view_);
  if (!ApplyScreenSize()) return false;
  view_->Route().Points().SetFolder(WithSeparator(GetProgramDir()));
  view_->Route().Points().Load();
  view_->Warnings().SetObjects(*objects_);
  view_->InitRouting();
  view_->SetStartState({});
  app_.InitChartListeners();
  return true;
}

bool Core::LoadSettings() {
  ShowProgress(u"Loading settings...");
  app_.OpenHwKeys();
  app_.LoadHotKeys();
  ShowProgress(u"Loading graphics...");
  if (!InitMenusAtStart()) return false;
  ShowProgress(u"Initialising dialogs...");
  app_.SetDefaultVoice();
  app_.LoadRoutePresentations();
  app_.LoadSettingsAtStart();
  dayNight_.emplace(app_, *app_.GetTaskScheduler());  // The menus are loaded in its colours.
  ReloadMenus();
  app_.InitPanels();
  return true;
}

void Core::ShowFirstScreen() {
  if (app_.IsAutoStartGps()) {
    app_.SetGpsOn(true);
    app_.SetFollowCar(true);
  }
  app_.SetMenusLoaded(true);
  app_.SetMapActive(true);
  const bool handedOver = view_->Exchange().CheckActivateApp();
  if (app_.IsStartMenu() && !handedOver) app_.ShowScreen(nullptr, u"mainscreens");
  if (!core_.quit) {
    view_->GetRouteManager()->MakeRoute();
    view_->Update(kKeptFrame);
    for (const std::u16string& package : core_.workSpace->GetPackages()->Refused()) {
      app_.ShowMessage(FillName(
          Localize(u"@say_package_refused",
                   u"The voice \"%s\" could not be installed. It may be damaged, or there is too little room."),
          package));
    }
    app_.AskUploadMaps();
    app_.RequestRouteMapUpdates();
  }
  PushHostCommand("InitFinished");
  app_.SetMapActive(!handedOver);
}

}  // namespace

bool CoreRun(PresentPixels present) {
  const CoreThreadClaim claim;
  Core core(std::move(present));
  if (!core.Start()) return false;
  CoreMainLoop();
  return true;
}
