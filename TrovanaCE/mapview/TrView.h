// The plain map view: a camera, the picture of the map that follows from it, and every way to move it. The navigation view
// builds on it.
//
// Update draws a picture into the view's device and has the window show it. A second device keeps a copy of the last full
// picture, without what lies over the map, so that a dialog that closes costs no drawing.
//
// Animations run inside the call that starts them, frame after frame, until the camera is exactly at its target. A
// touch on the screen cuts them short; see EventQueue::BeginAnimation.
//
// A view without a device draws nothing, and one without charts can't be dragged. Nothing here throws. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "View/MapLayer.h"
#include "View/SceneHost.h"
#include "View/SkyHorizon.h"
#include "core/CoreContext.h"
#include "geo/camera/DeclutterGrid.h"
#include "geo/camera/TrCamera.h"
#include "mapview/FrameTimes.h"
#include "mapview/TrGestureParams.h"
#include "mapview/TrScaleTable.h"
#include "mapview/ViewParams.h"

class MapsDocument;
class TrMapRenderer;
class TrOnlinePoiLayer;
class TrScene3D;

// The options of an animated camera move.
struct CameraMove {
  uint32_t durationMs = 0;
  UpdateLevel steps = kQuickFrame;  // the pictures on the way
  UpdateLevel end = kKeptFrame;
  uint32_t styleScale = 0;  // what the map shows on the way, as TrView::Update has it
  uint32_t stepCount = 0;   // 0: as many as the device draws in that time, 30 at most
};

// The commands that keys give a view. The values are those of the key table.
enum class ViewCommand : int32_t {
  kRight = 1,
  kLeft,
  kUp,
  kDown,
  kZoomIn,
  kZoomOut,
  kTurnRight,
  kTurnLeft,
  kTiltDown,
  kTiltUp,
};

class TrView : public TickListener, public SceneHost {
public:
  // The view registers with the work space, which must outlive it. Maps and devices may be set later.
  explicit TrView(WorkSpace& workSpace);
  ~TrView() override;
  TrView(const TrView&) = delete;
  TrView& operator=(const TrView&) = delete;

  // ---- What it draws, and where
  virtual void SetMapContext(MapsDocument* maps);  // null: no charts
  // Sets the device to draw into, or reports its new size. The map then covers the whole device.
  virtual void OnResize(MapOutputDevice& device);
  // Sets the device that keeps a copy of the last full frame. Returns false, and keeps no copy, when its size differs
  // from the drawing device's.
  bool SetDevice(MapOutputDevice& copies);
  // The map may cover a part of the device. `mapScreen` is false when it belongs to a dialog.
  void SetViewRect(const MapRect& rect, bool mapScreen);
  MapOutputDevice* GetDevice() const { return device_; }
  const MapRect& GetViewRect() const { return viewRect_; }
  bool IsMapScreen() const { return mapScreen_; }
  // Sets a screen size in inches that overrides the measured density; see MapOutputDevice.
  bool SetScreenDiagonal(double inches);

  // ---- Pictures
  // The style scale tells which objects and styles the map shows; 0 is the camera's own scale.
  void Update(UpdateLevel level, bool repaint = true, uint32_t styleScale = 0);
  uint32_t LastUpdateTick() const { return lastUpdateTick_; }
  // Changes to the drawing parameters show in the next frame.
  TrDrawParams& Params() { return params_; }
  const TrDrawParams& Params() const { return params_; }
  TrMapRenderer& Renderer() { return *renderer_; }
  TrScene3D& Scene() const { return *scene_; }
  TrOnlinePoiLayer& Places() const { return *places_; }

  // ---- The camera. Changes show in the next picture.
  TrCamera& GetCamera() { return camera_; }
  CameraState GetCameraState() const { return camera_.GetState(); }
  const TrScaleTable& Scales() const { return scales_; }
  uint32_t LargestChartScale() const;  // for the table; 0 without charts
  // Returns false, and changes nothing, for a centre with no chart nearby or a pitch beyond the table. With `check` it
  // also refuses a centre outside all charts and a scale outside the table. A change without a centre is always
  // accepted.
  bool SetCamera(const CameraChange& change, bool check = true);
  // Returns the pitch that the user chose for scales where the map isn't flat, or nothing before the first tilt.
  std::optional<double> GetUserPitch() const { return userPitch_; }
  void SetUserPitch(double pitchDeg) { userPitch_ = pitchDeg; }

  bool IsInAtlas(GeoPoint centre) const;

  // ---- Animated moves
  // Returns false when the move was cut short, which still leaves the camera at its target. It also returns false,
  // without moving, for a centre outside all charts. Without any charts every centre is accepted.
  bool MoveCamera(const CameraChange& target, const CameraMove& move);
  // Flies to another centre, zooming out on the way when it is far.
  void FlyTo(const CameraChange& target, uint32_t durationMs);
  // Keeps zooming until the user touches the screen or lets go of it.
  void LongZoom(bool in);
  void ZoomIn();
  void ZoomOut();
  void PitchUp();
  void PitchDown();
  bool CanZoomIn() const;
  bool CanZoomOut() const;
  bool CanPitchUp() const { return scales_.NextPitchUp(GetCameraState().pitchDeg).has_value(); }
  bool CanPitchDown() const { return scales_.NextPitchDown(GetCameraState().pitchDeg).has_value(); }
  // False for a command that it doesn't know.
  bool HandleKey(ViewCommand command);

  // ---- Fingers, in pixels
  virtual void OnMouseDown(int x, int y) { gestures_.OnMouseDown({x, y}); }
  virtual void OnMouseMove(int x, int y) { gestures_.OnMouseMove({x, y}); }
  virtual void OnMouseUp(int x, int y) { gestures_.OnMouseUp({x, y}); }
  // These handle a pinch of two fingers. The caller draws the frames.
  void OnZoomGestureBegin() { gestures_.BeginPinch(); }
  void OnZoomGesture(int x, int y, double scaleFactor, double turnDeg) {
    gestures_.Pinch({x, y}, scaleFactor, turnDeg);
  }
  void OnZoomGestureEnd() { gestures_.EndPinch(); }
  TrGestureParams& Gestures() { return gestures_; }

  // Draws a full frame once the map has been still for a while.
  void OnTick(uint32_t tick) override;

  // ---- For a view that builds on this one
  enum UserMove : unsigned { kScaleMoved = 1, kCentreMoved = 2, kRotationMoved = 4, kPitchMoved = 8 };
  // Called when the user has changed the camera. `what` holds UserMove bits.
  virtual void OnUserMoved(unsigned /*what*/) {}
  // Called for a tap on the middle of the lower edge.
  virtual void OnBottomTap() {}
  // This is set while a screen borrows the map to show something else. Things that move by themselves aren't drawn
  // then.
  void SetUserMove(bool on) { userMove_ = on; }

protected:
  // These are called before and after each frame. BeginUpdate returns false to skip the frame.
  virtual bool BeginUpdate(UpdateLevel) { return true; }
  virtual void EndUpdate() {}
  // These draw the layers of a frame, from the ground up.
  virtual void DrawRoute() {}
  void DrawRouteManager() override {}
  virtual void DrawOverlays() {}
  // The room that names along lines keep off; null in a frame without places.
  TrDeclutterGrid* FindPlaceRoom() override;
  // Where on the screen the camera's centre belongs.
  virtual ScreenPoint FindScreenAnchor() const;
  void UpdateScreenAnchor();

  bool IsUserMove() const { return userMove_; }

  // Invalidates the saved copy, so that the next frame is drawn anew even if it was only to be restored.
  void ForgetCopy() { copyValid_ = false; }

  WorkSpace& GetWorkSpace() { return workSpace_; }
  MapsDocument* GetMaps() { return maps_; }
  TrDeclutterGrid& GetGrid() { return grid_; }

private:
  // The picture
  void DrawLevel(UpdateLevel level, uint32_t styleScale);
  void Draw(uint32_t styleScale);
  bool SetUpFrame(uint32_t styleScale);
  void SetUpSizes();
  void SetUpReach(double textFactor);
  void ChooseImages();
  bool ShowsPlaces() const { return !userMove_ && params_.IsFull() && params_.dynamicLayers; }
  void DrawScene() override;

  // The camera
  bool CanMoveTo(GeoPoint centre) const;
  void ZoomTo(std::optional<uint32_t> scale);
  void ZoomFlat(std::optional<uint32_t> scale);
  void PitchTo(uint32_t pitchDeg, std::optional<uint32_t> scale);
  void Shift(int right, int down);
  void Change(const CameraChange& change);
  double LongZoomFactor() const;

  WorkSpace& workSpace_;
  Subscription ticks_;
  const ViewParams tuning_;
  const TrScaleTable scales_;
  TrGestureParams gestures_;

  TrCamera camera_;
  std::optional<double> userPitch_;

  MapsDocument* maps_ = nullptr;
  MapOutputDevice* device_ = nullptr;
  MapOutputDevice* copies_ = nullptr;
  MapRect viewRect_;
  bool mapScreen_ = true;
  bool userMove_ = false;

  TrDrawParams params_;
  TrDeclutterGrid grid_;
  std::unique_ptr<TrScene3D> scene_;
  std::unique_ptr<TrMapRenderer> renderer_;
  std::unique_ptr<TrOnlinePoiLayer> places_;
  TrSkyLayer sky_;
  TrHorizonLayer horizon_;

  FrameTimes times_;
  bool copyValid_ = false;  // the last picture is a full one, and there is a copy
  bool isRough_ = false;    // the last picture is a quick one
  uint32_t lastUpdateTick_ = 0;
};
