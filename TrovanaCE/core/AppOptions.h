// The types of what the user can set.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Where the on-screen keyboard of the search lists was left.
struct KeyboardState {
  bool fastFind = true;
  bool flag = false;
  std::u16string wildCard;  // what was typed
  std::u16string text;
  int32_t currentPage = 0;
  int32_t selectedIndex = -1;
  int32_t selectedIndexIndex = -1;  // within the selection

  bool operator==(const KeyboardState&) const = default;
};

enum class ScaleView { kNone, kBar, kNumber };
enum class JamsView { kNone, kColors, kSpeeds, kSpeedLines };
enum class AutoScale { kNone, kFixed, k2DTo3D, k3DTo2D };
// How the menu of a map point opens.
enum class PointMenuMode { kTap, kLongTap, kButton };
// Text size and drawing quality.
enum class DetailLevel { kVeryLow, kLow, kNormal, kHigh, kVeryHigh };
enum class WarnBy { kVoice, kPanel };

enum PerspMode : uint32_t {
  kPersp3DObjects = 1,
  kPersp3DJunctions = 2,
  kPerspSights = 4,
  kPerspOverview = 8,
};

// The items that the navigation screen offers, as bits.
enum StatusBarItem : uint32_t {
  kBarQuickMenu = 0x01,
  kBarZoom = 0x04,
  kBarIncline = 0x10,
  kBarInvisible = 0x20,  // buttons without their images
  kBarStatus = 0x40,     // shown for six seconds at a time
  kBarRoadEvents = 0x80,
};

// What the online client is to fetch and to send. The lowest seven bits are the kinds of road events.
enum OnlineChannel : uint32_t {
  kChannelRoadEvents = 0x7F,
  kChannelOwnPosition = 0x80,
  kChannelContacts = 0x100,
  kChannelMonitoring = 0x200,
  kChannelNews = 0x400,
};

// How long the map waits after the user has moved it, before it follows the car again.
// The numbers are those of the route modes; modes 3 and 4 wait as long as 1 and 2.
enum class FollowPause { kNormal, kShort, kLong, kShortToo, kLongToo };

// A language that the skin has texts in.
struct SkinLanguage {
  int id = 0;
  std::u16string code;  // "en"
  std::u16string name;
  bool input = false;  // its letters are on the keyboard
};
