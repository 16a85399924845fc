// How a map view is tuned, from the catalogue: read once, when the view is made.
#pragma once

#include <cstdint>

class TrResCatalog;

struct ViewParams {
  explicit ViewParams(const TrResCatalog& catalog);

  // How far a tilted view shows one kind of thing: this share of the screen below the horizon, or at least so far ahead.
  struct Reach {
    double screenPart = 1;
    double metres = 0;
  };

  // ---- Animated moves
  uint32_t zoomMs;
  uint32_t leanMs;
  uint32_t shiftMs;
  uint32_t northUpMs;  // before a long zoom
  // A long zoom takes larger steps on devices where frames take longer.
  uint32_t longZoomMinMs;
  uint32_t longZoomMaxMs;
  double longZoomMinStep;
  double longZoomMaxStep;

  // ---- Sizes
  double resolutionFactor;
  double roadWidthGain;  // of roads that run into a tilted view's distance
  double textSize;
  double poiSize;
  int32_t labelMargin;  // pixels
  // Screens that are both smaller and coarser than this, in inches and pixels per millimetre, get smaller icons.
  double smallScreen;
  double coarseScreen;

  // A device counts as slow when the trial run of a new view takes longer than this. A slow device leaves out what lies
  // beyond the depth that follows.
  uint32_t slowDeviceMs;
  double slowDeviceDepthScale;

  // ---- Tilted views
  double horizonScreenHeights;  // the horizon lies no nearer than this
  double horizonMetres;
  double buildingMetres;
  double raisedBuildingMetres;
  Reach lines;
  Reach route;
  Reach texts;
  Reach pois;
  Reach jams;
  double minJamDepthScale;  // Beyond their reach, jams are drawn only while they keep this share of their size.

  // ---- Colours, 0x00BBGGRR
  uint32_t dayBackground = 0xE0E0E0;
  uint32_t nightBackground = 0x606060;
  uint32_t dayTextBackground;
  uint32_t nightTextBackground;
  double nightLum;
  double nightSat;
};
