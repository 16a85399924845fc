// The settings that are only values: the application keeps them, and whoever needs one asks for it.
//
// One line declares a setting's getter, its setter and its default. The settings catalogue takes the default from here.
// A group of the application overrides a setter where something must follow the change. Core thread only.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "core/AppOptions.h"
#include "core/PlaceRecords.h"

// clang-format off
// TR_VALUE(bool, Is, PlayTick, true) declares IsPlayTick() and SetPlayTick(bool).
#define TR_VALUE(Type, Verb, Name, byDefault)                       \
private:                                                            \
  Type value##Name##_ = byDefault;                                  \
public:                                                             \
  virtual Type Verb##Name() const { return value##Name##_; }        \
  virtual void Set##Name(Argument<Type> value) { value##Name##_ = value; }

class PlainSettings {
  // Texts are passed as views, records by reference, and numbers as they are.
  template <class T>
  using Argument = std::conditional_t<std::is_same_v<T, std::u16string>, std::u16string_view,
                                      std::conditional_t<std::is_trivially_copyable_v<T>, T, const T&>>;

public:
  virtual ~PlainSettings() = default;

  // The map's look.
  TR_VALUE(bool, Is, AutoDayNight, true)  // the palette follows the sun
  TR_VALUE(ScaleView, Get, ScaleView, ScaleView::kBar)
  TR_VALUE(int, Get, RouteColor, 5)  // the position of its colours in the catalogue
  TR_VALUE(int, Get, SmoothDrag, 0)  // It is only stored; nothing reads it.
  TR_VALUE(bool, Is, DrawUiPanning, false)  // It is only stored; nothing reads it.

  // Maps.
  TR_VALUE(double, Get, MapUpdateTime, 0)  // when to ask for new ones: days since 1899-12-30
  TR_VALUE(bool, Is, SelectChart2Find, true)  // It is only stored; nothing reads it.

  // The route and its warnings.
  TR_VALUE(bool, Is, ConfirmRoute, true)  // asks before a jam is reported
  TR_VALUE(int, Get, TrLane, 1)  // lanes ahead: 0 off, 1 from signs, else from every source
  TR_VALUE(int, Get, WarnSpeed, 5)  // km/h above the limit; 0 none

  // The receiver.
  TR_VALUE(bool, Is, AutoStartGps, true)
  TR_VALUE(bool, Is, PauseGps, false)  // while minimized
  TR_VALUE(bool, Is, BluetoothGps, false)
  TR_VALUE(bool, Is, GpsAutoFix, true)  // the map returns to the car by itself
  TR_VALUE(int, Get, ComPort, 0)  // 0: whichever has a receiver
  TR_VALUE(int, Get, ComSpeed, 1)  // as gpsrx/BaudRate.h numbers them
  TR_VALUE(bool, Is, SyncGps, true)  // sets the clock
  TR_VALUE(int, Get, SyncGpsGmt, 1000)  // local time minus GMT, in minutes; 1000: the system's

  // The device.
  TR_VALUE(bool, Is, PlayTick, true)
  TR_VALUE(bool, Is, VibroTick, true)
  TR_VALUE(bool, Get, RestartFlag, true)

  // Screens and panels.
  TR_VALUE(KeyboardState, Get, KeyboardState, {})
  TR_VALUE(int, Get, InterfaceMode, 0)  // standard, simple: one layout for every screen size
  TR_VALUE(PointMenuMode, Get, CmMode, PointMenuMode::kTap)
  TR_VALUE(std::u16string, Get, PanelType, {})
  TR_VALUE(uint32_t, Get, StatusBarItems, kBarQuickMenu | kBarRoadEvents | kBarZoom | kBarIncline)
  TR_VALUE(bool, Is, ShowDateTime, false)
  TR_VALUE(bool, Is, StartMenu, true)  // the program starts with the menu, not the map

  // The online services.
  TR_VALUE(bool, Is, ReceiveUpdates, true)  // off: the program is offline
  TR_VALUE(bool, Is, JamsShown, true)
  TR_VALUE(bool, Is, PagingActive, true)
  TR_VALUE(std::u16string, Get, Login, {})
  TR_VALUE(std::u16string, Get, Password, {})  // for requests only: never into a log or a message
  TR_VALUE(std::u16string, Get, MonitoringNickname, {})
  TR_VALUE(std::u16string, Get, PersonalName, {})
  TR_VALUE(std::u16string, Get, PersonalTel, {})

  // The last searches.
  TR_VALUE(AddressSearchState, Get, AddressSearchState, {})
  TR_VALUE(PlaceInfo, Get, PoiSearchState, {})
  TR_VALUE(PlaceInfo, Get, BookmarkSearchState, {})
  TR_VALUE(GeoPoint, Get, CoordSearchState, {})
};
// clang-format on

#undef TR_VALUE
