// The files of the advertising cache and the list of places, with any bytes changed and cut anywhere. A record that is
// loaded is valid and has all its pictures.
#include "Damage.h"
#include "TrUtils/files/UtilFile.h"
#include "support/MapRecords.h"
#include "support/TempDevice.h"

namespace {

const std::u16string kFolder = u"\\Navi\\AdvPoiCache\\";
constexpr int32_t kId = 7;

// The files that get damaged, as the layer writes them.
std::map<std::u16string, Damage::Bytes> SoundFiles(const MapRecords& list) {
  const TestAd ad;
  AdvDinPoiLayer layer(nullptr, kFolder);
  layer.SetPois(list.Groups(), list.Points());
  ad.SendWhole(layer, kId, 42);
  AdvPoiUpdate details;
  details.id = kId;
  details.details = ad.details;
  layer.Update(details);
  std::map<std::u16string, Damage::Bytes> files;
  for (const char16_t* name : {u"7.inf", u"7_1.bmp", u"7_mask_1.bmp", u"lastcodes.inf"}) {
    if (!ReadWholeFile(kFolder + name, files[kFolder + name])) __builtin_trap();
  }
  return files;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  MapRecords list;
  list.Place(kId, {55, 37}).Place(8, {55, 38});
  static const auto files = SoundFiles(list);
  Damage damage(data, size);
  for (const auto& [path, sound] : files) {
    const Damage::Bytes bytes = damage.Apply(sound);
    if (!WriteWholeFile(path, bytes.data(), bytes.size())) std::abort();
  }

  AdvDinPoiLayer layer(nullptr, kFolder);
  layer.SetPois(damage.Apply(list.groupStream.Bytes()), damage.Apply(list.pointStream.Bytes()));
  layer.GetRequestList();
  const AdvPoiRecord* record = layer.FindInfo(kId);
  if (record ? !record->IsValid() || !record->GetPicture(0) : size == 0) __builtin_trap();
  if (record) record->details.GetText(102);
  return 0;
}
