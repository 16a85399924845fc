// Drawing 20,000 road reports, 200 of them in view, and the warnings' search among them, in full map frames of the capital.
#include <random>

#include "Bench.h"
#include "MapProgram.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "overlays/online/DinPoiLayer.h"

namespace {

constexpr int kReports = 20'000, kInView = 200, kKinds = 7;

const Bench reports([] {
  MapProgram program(false);
  program.Look(10000, 0);
  const auto frame = [&] { return program.view->Update(kFullFrame, false), uint64_t{1}; };
  frame();

  std::minstd_rand random(5);
  const auto within = [&](int size) { return static_cast<int>(random() % size); };
  TrDinPoiLayer layer(&program.catalog);
  MemoryByteStream lists[kKinds];
  const TrCamera& camera = program.view->GetCamera();
  for (int i = 0; i < kReports; ++i) {
    // The others lie all around the view, up to a hundred screens away.
    ScreenPoint at = {within(kScreenWidth), within(kScreenHeight)};
    if (i % (kReports / kInView) != 0) {
      at.x += (random() % 2 ? 1 : -1) * (2 + within(100)) * kScreenWidth;
      at.y += (within(200) - 100) * kScreenHeight;
    }
    lists[i % kKinds].WriteValue(camera.ScreenToGeoPoint(at));
    lists[i % kKinds].WriteValue(OleNow() - within(180) / 1440.0);
  }
  for (int kind = 1; kind <= kKinds; ++kind) {
    const std::vector<uint8_t>& list = lists[kind - 1].Bytes();
    layer.SetKindRecords(kind, list, list.size() / sizeof(TrDinPoiLayer::KindRecord), true);
  }

  TrDeclutterGrid grid(3);
  CompareWithYardstick(
      "reports_layer", [&] { return layer.Draw(program.device, program.view->Params(), camera, grid), uint64_t{1}; },
      frame);
  const GeoPoint car = MapProgram::kCapital;
  const GeoRect ahead = {car.lat + 0.01, car.lon - 0.015, car.lat - 0.01, car.lon + 0.015};
  std::vector<DinPoiHit> hits;
  CompareWithYardstick(
      "reports_ahead", [&] { return layer.FindInRect(ahead, 0xFFFFFF, hits), uint64_t{hits.size()}; }, frame);
});

}  // namespace
