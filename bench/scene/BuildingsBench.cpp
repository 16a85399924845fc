// A town of textured buildings, against Mesa's software renderer on one thread.
//
// Mesa gets the same faces ready-made, nearest first and with a depth buffer, and needs no sorting. Our time includes
// raising the footprints and putting them in order.
#include <GL/osmesa.h>

#include <cstdio>
#include <cstdlib>
#include <random>

#include "Bench.h"
#include "View/scene/SceneStage.h"

namespace {

constexpr int kWidth = 800, kHeight = 480;
constexpr size_t kHouses = 2000;
constexpr double kMetre = 2.2;  // pixels, as at 1:10,000
constexpr double kTile = 3.2 * kMetre;

// Rows of houses that fill the ground in view, from the nearest on.
std::vector<House> MakeTown(SceneStage& stage) {
  stage.Begin();
  std::minstd_rand random(1);
  std::vector<House> houses;
  for (double y = stage.params.flatRect.bottom; houses.size() < kHouses; y -= 22 * kMetre) {
    for (double x = -3000; x < 4000 && houses.size() < kHouses; x += 18 * kMetre) {
      if (stage.camera.Perspective().HorizonTest({static_cast<int>(x), static_cast<int>(y)}) != kInView) continue;
      houses.push_back({.middle = {x, y},
                        .halfLength = 6 * kMetre,
                        .halfWidth = 5 * kMetre,
                        .angle = 0.35,
                        .heightM = 3 * (2 + static_cast<int32_t>(random() % 5))});
    }
  }
  return houses;
}

class MesaTown {
public:
  MesaTown(const TrCamera& camera, const std::vector<House>& houses) : camera_(camera), pixels_(kWidth * kHeight) {
    setenv("LP_NUM_THREADS", "0", 1);
    context_ = OSMesaCreateContextExt(OSMESA_RGB_565, 16, 0, 0, nullptr);
    if (!context_ || !OSMesaMakeCurrent(context_, pixels_.data(), GL_UNSIGNED_SHORT_5_6_5, kWidth, kHeight))
      std::abort();
    std::fprintf(stderr, "against %s\n", reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
    std::vector<uint16_t> tile;
    constexpr int kSize = SceneStage::kTileSize;
    for (int i = 0; i < kSize * kSize; ++i)
      tile.push_back(SceneStage::Texel(i % kSize, i / kSize, SceneStage::kDayWindow));
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, kSize, kSize, 0, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, tile.data());
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    glDisable(GL_DITHER);
    glEnable(GL_DEPTH_TEST);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    for (const House& house : houses) AddFaces(house);
  }
  ~MesaTown() { OSMesaDestroyContext(context_); }

  uint64_t Draw() {
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glDisable(GL_TEXTURE_2D);
    DrawQuads(plain_);
    glEnable(GL_TEXTURE_2D);
    DrawQuads(textured_);
    glFinish();
    return kWidth * kHeight - std::ranges::count(pixels_, 0);
  }

private:
  struct Vertex {
    float x, y, z, w, u, v;
  };

  Vertex VertexOf(PointD flat, double height, double u = 0, double v = 0) const {
    constexpr double kNearest = 100;
    PointD screen;
    double depth;
    camera_.Perspective().ProjectPointHeight(flat, height, screen, &depth);
    return {float((screen.x * 2 / kWidth - 1) * depth),
            float((1 - screen.y * 2 / kHeight) * depth),
            float(depth - 2 * kNearest),
            float(depth),
            float(u),
            float(v)};
  }

  // The roof, and of each wall that faces the eye its foot, its front and its top.
  void AddFaces(const House& house) {
    const double height = house.heightM * kMetre, top = height - kMetre;
    for (int i = 0; i < 4; ++i) plain_.push_back(VertexOf(house.Corner(i), height));
    for (int i = 0; i < 4; ++i) {
      const PointD a = house.Corner(i), b = house.Corner(i + 1);
      const Vertex from = VertexOf(a, 0), to = VertexOf(b, 0);
      if (to.x / to.w >= from.x / from.w) continue;
      const auto add = [&](std::vector<Vertex>& faces, double low, double high) {
        const double u = std::sqrt(DistanceSquared(a, b)) / kTile, v = (high - low) / kTile;
        faces.insert(faces.end(),
                     {VertexOf(a, low, 0, v), VertexOf(b, low, u, v), VertexOf(b, high, u), VertexOf(a, high)});
      };
      add(plain_, 0, kMetre);
      add(textured_, kMetre, top);
      add(plain_, top, height);
    }
  }

  static void DrawQuads(const std::vector<Vertex>& faces) {
    glVertexPointer(4, GL_FLOAT, sizeof(Vertex), &faces[0].x);
    glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), &faces[0].u);
    glDrawArrays(GL_QUADS, 0, static_cast<GLsizei>(faces.size()));
  }

  const TrCamera& camera_;
  std::vector<uint16_t> pixels_;
  OSMesaContext context_;
  std::vector<Vertex> plain_, textured_;
};

const Bench buildings([] {
  SceneStage stage(kWidth, kHeight, kMetre);
  stage.scene.SetMode(SceneMode::kTextured);
  const std::vector<House> houses = MakeTown(stage);
  std::vector<std::array<ClipPoint, 5>> rings;
  for (const House& house : houses) rings.push_back(house.Ring());
  MesaTown mesa(stage.camera, houses);
  const auto ours = [&]() -> uint64_t {
    stage.Begin();
    for (size_t i = 0; i < houses.size(); ++i) stage.Add(houses[i], rings[i]);
    stage.scene.Draw();
    const uint16_t* const pixels = stage.device.Graphics().GetRow(0);
    return kWidth * kHeight - std::count(pixels, pixels + kWidth * kHeight, ColorToPixel(SceneStage::kGround));
  };
  constexpr double kEdgeTolerance = 0.02;  // Both answer the pixels that they cover, which differ along the edges.
  Compare(
      "buildings", ours, [&] { return mesa.Draw(); }, kBenchRounds, kEdgeTolerance);
});

}  // namespace
