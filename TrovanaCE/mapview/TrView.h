// The plain map view: a camera, the picture of the map that follows from it, and every way to move it. The navigation view
// builds on it.
//
// Update draws a picture into the view's device and has the window show it. A second device keeps a copy of the last full
// picture, without what lies over the map, so that a dialog that closes costs no drawing.
//
// Animations run inside the call that begins them: picture after picture, as quickly as they come, until the camera is
// exactly where it was to go. Whoever touches the screen meanwhile cuts them short, by EventQueue::BeginAnimation.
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
#include "geo/DeclutterGrid.h"
#include "geo/TrCamera.h"
#include "mapview/FrameTimes.h"
#include "mapview/TrGestureParams.h"
#include "mapview/TrScaleTable.h"
#include "mapview/ViewParams.h"

class MapsDocument;
class TrMapRenderer;
class TrOnlinePoiLayer;
class TrScene3D;

// How an animated move goes.
struct CameraMove {
  uint32_t durationMs = 0;
  UpdateLevel steps = kQuickFrame;  // the pictures on the way
  UpdateLevel end = kKeptFrame;
  uint32_t styleScale = 0;  // what the map shows on the way, as TrView::Update has it
  uint32_t stepCount = 0;   // 0: as many as the device draws in that time, 30 at most
};

// What keys do to a view, by the numbers that the key table has.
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
  // Registers with the work space, which must outlive it. Everything else may come later.
  explicit TrView(WorkSpace& workSpace);
  ~TrView() override;
  TrView(const TrView&) = delete;
  TrView& operator=(const TrView&) = delete;

  // ---- What it draws, and where
  virtual void SetMapContext(MapsDocument* maps);  // null: no charts
  // The device to draw into, new or with a new size; the map then covers it.
  virtual void OnResize(MapOutputDevice& device);
  // The device for copies. False, and none is kept, when it has another size than the first.
  bool SetDevice(MapOutputDevice& copies);
  // The map may cover a part of the device. `mapScreen` is false when it belongs to a dialog.
  void SetViewRect(const MapRect& rect, bool mapScreen);
  MapOutputDevice* GetDevice() const { return device_; }
  const MapRect& GetViewRect() const { return viewRect_; }
  bool IsMapScreen() const { return mapScreen_; }
  // A size in inches that counts instead of the measured density; see MapOutputDevice.
  bool SetScreenDiagonal(double inches);

  // ---- Pictures
  // The style scale tells which objects and styles the map shows; 0 is the camera's own scale.
  void Update(UpdateLevel level, bool repaint = true, uint32_t styleScale = 0);
  uint32_t LastUpdateTick() const { return lastUpdateTick_; }
  // Settings of the picture: they show in the next one.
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
  // False, and nothing changes, for a centre without charts around or a pitch that the table doesn't reach; with `check`
  // also for a centre outside of all charts or a scale outside the table. Without a centre everything is accepted.
  bool SetCamera(const CameraChange& change, bool check = true);
  // The pitch that the user likes where the map isn't flat anyway; none until he has tilted it.
  std::optional<double> GetUserPitch() const { return userPitch_; }
  void SetUserPitch(double pitchDeg) { userPitch_ = pitchDeg; }

  bool IsInAtlas(GeoPoint centre) const;

  // ---- Animated moves
  // False when it was cut short, and then the camera is at its target as well, or for a centre outside of all charts, and
  // then it hasn't moved. Without any charts every centre is accepted.
  bool MoveCamera(const CameraChange& target, const CameraMove& move);
  // To another centre, in a high arc when it is far away.
  void FlyTo(const CameraChange& target, uint32_t durationMs);
  // Zooms on until somebody touches the screen or lets go of it.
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
  // Two fingers. The caller draws.
  void OnZoomGestureBegin() { gestures_.BeginPinch(); }
  void OnZoomGesture(int x, int y, double scaleFactor, double turnDeg) {
    gestures_.Pinch({x, y}, scaleFactor, turnDeg);
  }
  void OnZoomGestureEnd() { gestures_.EndPinch(); }
  TrGestureParams& Gestures() { return gestures_; }

  // A full picture follows once the map has been still for a while.
  void OnTick(uint32_t tick) override;

  // ---- For a view that builds on this one
  enum UserMove : unsigned { kScaleMoved = 1, kCentreMoved = 2, kRotationMoved = 4, kPitchMoved = 8 };
  // The user changed the camera.
  virtual void OnUserMoved(unsigned /*what*/) {}
  // A tap on the middle of the lower edge.
  virtual void OnBottomTap() {}
  // While a screen has the map for showing something else, what moves by itself isn't drawn.
  void SetUserMove(bool on) { userMove_ = on; }

protected:
  // Before and after each picture. False: there is none.
  virtual bool BeginUpdate(UpdateLevel) { return true; }
  virtual void EndUpdate() {}
  // Parts of the picture, from the ground up.
  virtual void DrawRoute() {}
  void DrawRouteManager() override {}
  virtual void DrawOverlays() {}
  // Where on the screen the camera's centre belongs.
  virtual ScreenPoint FindScreenAnchor() const;
  void UpdateScreenAnchor();

  bool IsUserMove() const { return userMove_; }

  // The next frame is drawn anew, even if it only was to be restored.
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
  void SetUpBands();
  void ChooseImages();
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
