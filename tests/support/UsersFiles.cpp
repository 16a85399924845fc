#include "support/UsersFiles.h"

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "app/drive/AppDriving.h"
#include "controls/dialogs/QuickMenu.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "mapdata/packages/PackageManager.h"
#include "online/OnlineClient.h"
#include "overlays/MarkersLayer.h"
#include "screens/HotKeys.h"
#include "screens/drive/TripComputer.h"

namespace {

using Mark = UsersFile::Mark;

constexpr GeoPoint kTown = {46.5, -14};
constexpr uint32_t kOtherPackage = 7;

UserLayer& OwnPlaces() { return GetCoreContext().ownObjects->Of(ObjectLayer::kOwnPlaces); }
PackageManager& Packages() { return *GetCoreContext().workSpace->GetPackages(); }

// The trip computer keeps numbers only.
double& FuelOf(Mark mark) {
  TripComputer::Fuel& fuel = dynamic_cast<AppDriving&>(GetApp()).tripComputer->fuel;
  return mark == kOldMark ? fuel.price : fuel.highway;
}
double ValueOf(Mark mark) { return 1 + std::atoi(WcsToMb(mark).c_str() + sizeof "mark"); }

void Replace(std::string& bytes, std::string_view from, std::string_view to) {
  const size_t at = bytes.find(from);
  if (at != bytes.npos) bytes.replace(at, from.size(), to);
}

constexpr UsersFile kFiles[] = {
    {"settings.ini",
     [](Mark mark) {
       GetApp().SetMonitoringNickname(kOldMark + mark);
       GetApp().SaveSettings(true);
     },
     [](Mark mark) { return GetApp().GetMonitoringNickname().find(mark) != mark.npos; },
     [](std::string& bytes) {
       Replace(bytes, {"=\0o\0l\0d\0", 8}, {" \0o\0l\0d\0", 8});
     },
     false},
    {"TrMaps/Poi.bkm",
     [](Mark mark) {
       constexpr uint16_t kOwnClass = 18888, kName = 200;
       LayerObject place = {GeoToMap(kTown), {kOwnClass, {}}};
       place.text.attributes.emplace_back(kName).value = mark;
       OwnPlaces().Add(place);
     },
     [](Mark mark) { return OwnPlaces().GetText().find(WcsToMb(mark)) != std::string::npos; },
     [](std::string& bytes) { Replace(bytes, "|old_mark|4", "|old_mark|4x"); }},
    {"routes.dat",
     [](Mark mark) {
       GetApp().GetRoutePoints()->SetFinish(kTown);
       GetApp().GetRoutePoints()->SaveRouteAs(mark);
       (void)GetApp().GetRoutePoints()->Save();
     },
     [](Mark mark) { return GetApp().GetRoutePoints()->FindGroup(mark) != nullptr; },
     [](std::string& bytes) { Replace(bytes, "#old_mark|", "#old_mark~"); }},
    {"history.dat",
     [](Mark mark) {
       GetApp().AddHistoryPoint(kTown, kOldMark, u"");  // The list forgets what hasn't been chosen for long.
       GetApp().AddHistoryPoint(kTown, mark, u"");
     },
     [](Mark mark) { return std::ranges::count(GetApp().GetHistoryLayer()->Items(), mark, &MarkerItem::title) != 0; },
     [](std::string& bytes) { Replace(bytes, "old_mark||4", "old_mark||4x"); }},
    {"QM.dat",
     [](Mark mark) {
       const int slot = mark == kOldMark ? 1 : 2;
       GetQuickMenuActions()[QuickMenuKey(slot)] = mark;
       (void)SaveQuickMenu();
     },
     [](Mark mark) { return FindQuickMenuSlotOfAction(mark) != 0; },
     [](std::string& bytes) { Replace(bytes, "\" \"old_mark\"", "~ ~old_mark\""); }},
    {"HotKeys.dat",
     [](Mark mark) {
       HotKeys keys;
       keys.Load();
       keys.Keys()[mark == kOldMark ? 'A' : 'B'] = {u"text", u"icon", mark};
       (void)keys.Save();
     },
     [](Mark mark) {
       HotKeys keys;
       return keys.Load() && std::ranges::any_of(keys.Keys(), [&](auto& key) { return key.second.command == mark; });
     },
     [](std::string& bytes) { Replace(bytes, "\" \"old_mark\"", "~ ~old_mark\""); }},
    {"roadcomp.dat",
     [](Mark mark) {
       FuelOf(mark) = ValueOf(mark);
       GetApp().SaveSettings(true);
     },
     [](Mark mark) { return FuelOf(mark) == ValueOf(mark); }, [](std::string& bytes) { Replace(bytes, ".", "x"); }},
    {"packages.dat",
     [](Mark mark) {
       PackageInfo package;
       package.id = mark;
       package.packageType = kOtherPackage;
       Packages().AddPackage(package, PackageManager::kKeepSource);
     },
     [](Mark mark) {
       return std::ranges::count(Packages().GetPackagesOfType(kOtherPackage), mark, &PackageInfo::id) != 0;
     },
     [](std::string& bytes) { bytes.pop_back(); }, false},
    {"messhistory.txt",
     [](Mark mark) {
       MessageHistory& history = GetOnlineClient()->texts.history;
       history.Add({.user = mark, .text = u"Hello"});
       (void)history.SaveNew();
     },
     [](Mark mark) { return !GetOnlineClient()->texts.history.Select(mark).empty(); },
     [](std::string& bytes) { bytes.pop_back(); }, false},
};

}  // namespace

std::span<const UsersFile> UsersFiles() { return kFiles; }

void PutEverywhere(Mark mark) {
  for (const UsersFile& file : kFiles) file.put(mark);
}
