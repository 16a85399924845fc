// What rises from the ground of a tilted map: buildings, bridges, and the route over them.
//
// The map renderer and the route line don't draw these themselves. They hand them in while the frame is made, and the
// view has them drawn after the flat map: the shadows of raised roads, then the buildings, then ribbons and arrows, the
// lower storeys first. So no building ever hides a ribbon.
//
// Places are pixels of the camera's flat picture, and heights are tenths of a metre. What lies behind the eye is left out.
// Each view owns one scene. Core thread only; once warmed up, a frame allocates nothing.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "View/lines/ClipPolyline.h"
#include "geo/lines/Polylines.h"

class MapOutputDevice;
class TrBuildingRenderer;
class TrCamera;
class TrShadowMask;
struct Footprint;
struct TrDrawParams;

// How buildings look.
enum class SceneMode : int32_t { kSolid, kTransparent, kTextured, kTexturedTransparent };

struct FaceLook {
  uint32_t color = 0;  // 0x00BBGGRR
  // The face is ordered as if it lay so many pixels higher; it is drawn where it is.
  double raise = 0;
  int32_t priority = 0;  // within one storey, greater ones are drawn later
  // Set for a ribbon that lies on a wider one. Its faces overlap a little, or the other would show between two storeys.
  bool hasCasing = false;
};

class TrScene3D {
public:
  TrScene3D();
  ~TrScene3D();

  void SetMode(SceneMode mode) { mode_ = mode; }
  SceneMode GetMode() const { return mode_; }
  // The next frame loads the wall textures anew.
  void InvalidateTextures();

  // ---- For the view
  // Empties the scene. It takes things only if the frame is tilted and full. The arguments must outlive the frame.
  void BeginFrame(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);
  // Draws what was handed in, and ends the frame.
  void Draw();
  // Ends the frame without drawing.
  void Clear();

  // ---- For those who draw into a frame
  // While this is false the scene takes nothing, and callers draw flat.
  bool IsOpen() const { return camera_ != nullptr; }
  // True when buildings will cover the flat map, so that what must stay visible has to be handed in.
  bool HasBuildings() const;
  // The greatest priority of the roads in this frame.
  int32_t HighestRoadPriority() const { return highestRoadPriority_; }

  void AddArea(const Footprint& building);
  // A raised road, which casts a shadow. Its points are eighths of a pixel and carry their heights.
  void AddWideLine(std::span<const ClipPoint> line, double halfWidth, const FaceLook& look);
  // Both take a height for each point, or none for what lies on the ground.
  void AddRouteRibbon(std::span<const PointD> line, std::span<const int32_t> heights, double halfWidth,
                      const FaceLook& look);
  // A polygon of three points or more. It is ordered by the given height, or else by the mean of its own.
  void AddRouteArrow(std::span<const ScreenPoint> points, std::span<const int32_t> heights, const FaceLook& look,
                     bool isOutline = false, std::optional<double> orderHeight = {});

private:
  struct RaisedPoint {
    PointD flat;
    double height = 0;  // pixels
  };
  struct Face {
    int32_t level;  // in storeys
    int32_t priority;
    uint32_t first;  // in points_
    uint32_t count;
    uint32_t color;
    bool isOutline;
  };

  double HeightInPixels(double tenths) const;
  PointD SideOffset(PointD direction, PointD at, double halfWidth) const;
  void AddRibbon(double halfWidth, const FaceLook& look, bool hasShadow);
  void AddFace(std::span<const RaisedPoint> corners, double height, const FaceLook& look, bool isOutline = false);
  void AddShadow(const std::array<RaisedPoint, 4>& corners);
  void DrawFaces();

  SceneMode mode_ = SceneMode::kTexturedTransparent;
  const std::unique_ptr<TrShadowMask> shadows_;
  const std::unique_ptr<TrBuildingRenderer> buildings_;

  // Of the frame.
  MapOutputDevice* device_ = nullptr;
  const TrDrawParams* params_ = nullptr;
  const TrCamera* camera_ = nullptr;
  int32_t highestRoadPriority_ = 0;
  std::vector<Face> faces_;
  std::vector<ScreenPoint> points_;
  std::vector<RaisedPoint> line_;  // that is being added
};
