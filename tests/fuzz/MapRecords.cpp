// What the services send for the map's layers, with any bytes changed and cut anywhere. What is refused changes nothing.
#include "support/MapRecords.h"
#include "Damage.h"

namespace {

constexpr GeoPoint kHere = {55, 37};

template <class Change>
void Try(const TrDynObjLayer& layer, Change change) {
  const size_t before = layer.Received().size();
  if (!change() && layer.Received().size() != before) __builtin_trap();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Damage damage(data, size);
  const auto damaged = [&](WireRecords good) { return damage.Apply({good.begin(), good.end()}); };
  MapRecords reports, texts;
  for (uint8_t i = 0; i < 24; ++i) {
    reports.Report(i % 8, {kHere.lat + i * 1e-4, kHere.lon}, i);
    texts.Text(std::u16string(i, u'Ж'), {kHere.lat + i * 1e-4, kHere.lon}, i, i % 3);
  }

  TrDinPoiLayer reportLayer(nullptr);
  reportLayer.AddLocalObject(4, kHere);
  Try(reportLayer, [&] { return reportLayer.SetSnapshot(damaged(reports.Groups()), damaged(reports.Points())); });
  Try(reportLayer, [&] { return reportLayer.SetKindRecords(4, damaged(Packed(kHere, 1.0, kHere, 2.0)), 2, size & 1); });
  std::vector<DinPoiHit> hits = reportLayer.FindNear(kHere, 30000);
  reportLayer.FindInRect({90, -180, -90, 180}, 0xFFFFFFFF, hits);

  TextDPoiLayer textLayer(nullptr);
  Try(textLayer, [&] { return textLayer.SetObjects(damaged(texts.Groups()), damaged(texts.Points())); });
  Try(textLayer, [&] { return textLayer.AddObjects(0, damaged(Packed(1, kHere, 1.0, 1, u'A')), 1, size & 1); });
  for (const DinPoiHit& hit : textLayer.FindNear(kHere, 30000)) textLayer.SelectHit(hit);
  std::vector<uint8_t> keys;
  textLayer.AppendKnownKeys(keys);

  AdvPoiDetails details, again;
  if (details.Parse(damaged(TestAd().details)) || details.Parse({data, size})) {
    if (!again.Parse(details.Serialize()) || again.GetText(102) != details.GetText(102)) __builtin_trap();
  }
  return 0;
}
