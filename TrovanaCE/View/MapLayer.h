// What draws into a map view: its layers, the map itself being one of them, and what they are told about the frame.
//
// The view fills the parameters anew for each frame and then lets its layers draw, one over the other, on the core
// thread. Whatever a layer draws with names or icons keeps its distance from the others through the declutter grid.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"

class MapOutputDevice;
class TrCamera;
class TrDeclutterGrid;

// How much of a frame is drawn anew.
enum UpdateLevel : int32_t {
  kRestoreFrame,  // nothing, as long as the last full picture is right
  kQuickFrame,    // the map, roughly and without names, while it moves
  kFullFrame,
  kKeptFrame,  // a full one that kRestoreFrame can take again
};

// How large the user wants things, and how much the map shows.
enum class SizeMode : int32_t { kNormal, kSmall, kLarge, kSmallest, kLargest };

struct SizeFactors {
  double texts = 1;
  double route = 1;
  double car = 1;
  double roads = 1;
  double poi = 1;
};

// How far into a tilted view each kind of thing is drawn: rows of the flat picture, from its bottom up.
struct DrawDepths {
  int32_t buildings = INT32_MAX;
  int32_t buildings3D = INT32_MAX;  // raised ones
  int32_t lines = INT32_MAX;
  int32_t route = INT32_MAX;
  int32_t texts = INT32_MAX;
  int32_t pois = INT32_MAX;
  int32_t jams = INT32_MAX;
};

// The car's state, as last reported to the view.
struct NaviState {
  enum Position : int32_t { kNone, kFix, kOtherFix, kSearching };

  bool HasFix() const { return position == kFix || position == kOtherFix; }

  int32_t gpsIndicator = 0;
  Position position = kNone;
  GeoPoint fix;
  GeoPoint shown;  // on the route, while the car follows it
  double routeHeight = 0;
  double courseDeg = 0;
  double speedKmh = 0;
  double toManeuverM = DBL_MAX;  // both DBL_MAX when not known
  double toNextManeuverM = DBL_MAX;
};

struct TrDrawParams {
  // ---- Set by the application and its settings
  bool night = false;
  bool sightsSprite = true;
  bool objects3D = true;
  bool junctions3D = true;  // roads that pass over others lie higher
  bool overview = true;     // The map stays tilted when it is panned or stops following the car.
  bool showTexts = false;   // a setting that is kept, but that nothing draws by
  bool followCar = false;
  SizeMode sizeMode = SizeMode::kNormal;
  SizeMode textSizeMode = SizeMode::kNormal;  // larger ones also show what otherwise appears only closer
  // Following the car, buildings are raised below the first scale and stay so up to the second.
  uint32_t minScaleDraw3dBuildings = 10000;
  uint32_t maxScaleDraw3dBuildings = 30000;
  uint32_t scaleDrawRouteManeuver = 100000;
  NaviState navi;

  // ---- The frame
  UpdateLevel level = kKeptFrame;
  bool IsFull() const { return level >= kFullFrame; }
  bool dynamicLayers = true;  // off during a long zoom
  uint32_t scale = 0;         // the camera's
  uint32_t styleScale = 0;    // which objects and styles are shown

  // Rectangles of pixels. The last one lies in the flat picture, which is the same as the screen's without tilt.
  MapRect viewRect;
  MapRect drawRect;    // a little larger, so that lines don't end in sight
  MapRect flatRect;    // what the drawing rectangle shows of the ground
  MapRect visibleMap;  // the same in map units, cut off at the date line

  bool tilted = false;
  DrawDepths depths;
  double minDepthScale = 0;         // what lies further back is left out, on slow devices
  double minJamDepthScale = 0;      // the same for jams, on every device
  int32_t textHorizon = INT32_MIN;  // no names above this row of the screen

  // ---- Sizes
  double resolutionFactor = 6;
  SizeFactors sizes;
  double unitMm = 0.9;        // of letters and symbols
  double symbolFactor = 0.5;  // of the symbols in charts
  double roadUnit = 0.07;     // pixels in a unit of a line's width
  double roadFactor = 1;      // roads are wider close by
  int32_t labelMargin = 8;    // pixels between names

  // ---- Colours
  uint32_t background = 0xE0E0E0;
  uint32_t textBackground = 0xE0E0E0;  // around letters
  uint32_t skyColor = 0xFFFFFF;
  double nightLum = 0.5;
  double nightSat = 0.7;

  int32_t currentChart = -1;  // the first of the charts that the map showed, for those who draw after it
};

class TrMapLayer {
public:
  virtual ~TrMapLayer() = default;
  virtual void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                    TrDeclutterGrid& grid) = 0;
};
