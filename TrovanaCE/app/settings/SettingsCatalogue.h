// Everything that the user can set, one row a setting.
//
// A row is all that the program knows of a setting: the settings list, its defaults, settings.ini and what happens when
// the user changes it follow from the row. The order is that of the settings list. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "core/Settings.h"

class TrAppSettings;

// The keeper is the object that holds a setting's value and acts on it. Until it exists, the application remembers the
// value from settings.ini and hands it over later.
enum class Keeper : uint8_t {
  kNobody,  // The value is only stored, for devices and skins that read it.
  kApplication,
  kMapView,
  kDictionaries,  // These are the dictionaries of map objects.
  kCarFollower,   // This one moves and scales the map with the car.
  kScene3D,
  kRouteManager,
  kWarner,
  kTraffic,
  kReceiver,
  kTripComputer,
  kVoice,
  kSkin,
  kConnection,
  kOnlineClient,
};

// Reads and writes a setting in the form that settings.ini has: a boolean, a number or a text. For a group that is the
// index or the bits of the checked choices.
struct SettingAccess {
  SettingsValue (*get)(TrAppSettings&) = nullptr;
  void (*set)(TrAppSettings&, const SettingsValue&) = nullptr;  // A setting without a setter is read-only.
  SettingsValue (*declared)() = nullptr;                        // the default of a plain setting
};

struct Setting {
  // This default means that a reset leaves the setting unchanged.
  static constexpr int32_t kKept = INT32_MIN;
  // The default is the one that core/app/PlainSettings.h declares.
  static constexpr int32_t kDeclared = INT32_MIN + 1;
  enum Use : uint8_t {
    kSaved,
    kShown,    // The setting is in the list but is never saved.
    kApplied,  // The setting isn't in the list; only a skin's own items apply it.
  };

  std::u16string_view key;
  SettingsKind kind;
  int32_t byDefault;  // texts are empty by default, unless they are kept
  Keeper keeper;
  SettingAccess access = {};
  void (*addChoices)(TrAppSettings&, SettingsList& choices) = nullptr;  // of a group
  Use use = kSaved;

  SettingsValue Default() const;
};

std::span<const Setting> AllSettings();
// Null when there is none of this key, in any case.
const Setting* FindSetting(std::u16string_view key);
