// A 3D scene without a map, for tests and benchmarks: a tilted camera in whose flat picture a metre is a pixel unless
// told otherwise, and wall textures of bare walls with one window each.
#pragma once

#include <cmath>

#include "TrUtils/files/ZipArchive.h"
#include "View/MapLayer.h"
#include "View/scene/BuildingRenderer.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/BitmapBytes.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "geo/camera/TrCamera.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

// Upright, with a rectangle to stand on.
struct House {
  PointD middle = {};
  double halfLength = 10, halfWidth = 10;
  double angle = 0;
  int32_t heightM = 15;
  uint32_t color = 0x808080;
  uint32_t wallColor = kNoColor;

  // Clockwise on the screen; the fifth corner is the first again.
  PointD Corner(int i) const {
    const PointD from = {i % 4 == 1 || i % 4 == 2 ? halfLength : -halfLength, i % 4 < 2 ? -halfWidth : halfWidth};
    const PointD turned = RotateVector(from, std::cos(angle), std::sin(angle));
    return {middle.x + turned.x, middle.y + turned.y};
  }
  std::array<ClipPoint, 5> Ring() const {
    std::array<ClipPoint, 5> ring;
    for (int i = 0; i < 5; ++i)
      ring[i] = {int32_t(std::lround(Corner(i).x * 8)), int32_t(std::lround(Corner(i).y * 8))};
    return ring;
  }
};

// A tilted camera draws the map larger. This one makes up for that, so that places stay where they are in the flat picture.
inline void Tilt(TrCamera& camera, double pitchDeg) {
  camera.SetState({.pitchDeg = 0});
  camera.SetPixelsPerMm(10);
  const double flatMetre = camera.ScaleLength(1);
  camera.SetState({.pitchDeg = pitchDeg});
  camera.SetPixelsPerMm(10 * flatMetre / camera.ScaleLength(1));
}

class SceneStage {
public:
  static constexpr uint32_t kGround = 0x00FC00;
  static constexpr int kTileSize = 32;  // texels; the window takes the middle half of both sides
  static constexpr uint16_t kBareWall = 0x8410, kDayWindow = 0x001F, kDarkWindow = 0x0008, kLitWindow = 0xFFE0;

  SceneStage(int width, int height, double pixelsPerMetre = 1) {
    WriteTestZip(folder_.Root() + "/Navi/pack.rsr", {{"Textures/WALL_01_DAY.bmp", Tile(kDayWindow)},
                                                     {"Textures/WALL_01_NIGHT.bmp", Tile(kDarkWindow)},
                                                     {"Textures/WALL_01_1_NIGHT.bmp", Tile(kLitWindow)}});
    pack_.Open(u"\\Navi\\pack.rsr");
    textures_.ChooseTextureFolder(&pack_, kDayPalette, width, height);
    workSpace_.textures = &textures_;
    device.Init(workSpace_, width, height, 4);
    camera.SetScreenAnchor({width / 2, height / 2});
    camera.SetState({.scale = static_cast<uint32_t>(10000 / pixelsPerMetre), .centre = {60, 30}});
    Tilt(camera, 60);
    params.viewRect = params.drawRect = {0, 0, width, height};
    params.tilted = true;
  }

  void Begin() {
    camera.Perspective().SetupForView(params.viewRect, params.drawRect, params.flatRect);
    device.Graphics().Clear(kGround);
    scene.BeginFrame(device, params, camera);
  }
  void Add(const House& house) { Add(house, house.Ring()); }
  void Add(const House& house, const std::array<ClipPoint, 5>& ring) {
    const uint32_t sizes[] = {5};
    scene.AddArea({ring, sizes, house.heightM, house.color, house.wallColor});
  }
  std::vector<uint16_t> Finish() {
    scene.Draw();
    return {device.Graphics().GetRow(0), device.Graphics().GetRow(device.GetHeight())};
  }
  std::vector<uint16_t> Picture(std::span<const House> houses) {
    Begin();
    for (const House& house : houses) Add(house);
    return Finish();
  }

  static uint16_t Texel(int x, int y, uint16_t window) {
    const auto isMiddle = [](int i) { return i >= kTileSize / 4 && i < kTileSize * 3 / 4; };
    return isMiddle(x) && isMiddle(y) ? window : kBareWall;
  }

  TrCamera camera;
  TrDrawParams params;
  MapOutputDevice device;
  TrScene3D scene;

private:
  static std::string Tile(uint16_t window) {
    BmpImage image{.width = kTileSize, .height = kTileSize, .bits = 16};
    image.channels = {0xF800, 0x07E0, 0x001F};
    for (int i = 0; i < kTileSize * kTileSize; ++i) {
      const uint16_t pixel = Texel(i % kTileSize, i / kTileSize, window);
      image.pixels.insert(image.pixels.end(), {static_cast<uint8_t>(pixel), static_cast<uint8_t>(pixel >> 8)});
    }
    const auto file = image.Bytes();
    return {file.begin(), file.end()};
  }

  TempDevice folder_;
  ZipArchive pack_;
  ImageSet textures_;
  WorkSpace workSpace_;
};
