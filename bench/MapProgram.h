// A map view of 800 x 480 on the demo device, for the benchmarks that need real maps.
//
// The demo country, and one with 500,000 pieces of road, lie in a folder beside the program; the great one takes half a
// minute to make, so it is kept until the demo changes.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/ZipArchive.h"
#include "VmJCore/Graphics/ImageSet.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/text/jFontSet.h"
#include "charts/Charts.h"
#include "core/CoreContext.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrView.h"
#include "platform/Files.h"
#include "style/TrResCatalog.h"

constexpr int kScreenWidth = 800, kScreenHeight = 480;
constexpr uint32_t kGreatCountry = 500000;  // pieces of road

// A device folder with the great country, or the usual one, in it.
inline std::string MakeDevice(bool isGreat) {
  namespace fs = std::filesystem;
  const std::string folder = std::string(FRAME_DEVICE) + (isGreat ? "-great" : "");
  const fs::path made = folder + "/made";
  if (fs::exists(made) && fs::last_write_time(made) > fs::last_write_time(DEMO_PROGRAM)) return folder;
  if (std::system(("'" DEMO_PROGRAM "' '" + folder + "'").c_str()) != 0) throw std::runtime_error("no demo device");
  if (isGreat) {
    std::fprintf(stderr, "making a country of %u pieces of road\n", kGreatCountry);
    platform::SetDeviceRoot(folder);
    std::filesystem::remove(folder + "/Navi/TrMaps/South.trmap");  // the great region takes its land, too
    const demo::Country country = demo::MakeCountry({.roads = kGreatCountry});
    if (!demo::WriteRegionChart(country, country.regions[0], 1, MapsPath(u"West.trmap"))) std::abort();
  }
  std::fclose(std::fopen(made.c_str(), "w"));
  return folder;
}

// Everything that a map view needs, on such a device.
class MapProgram {
public:
  explicit MapProgram(bool isGreat) {
    platform::SetDeviceRoot(MakeDevice(isGreat));
    fonts_ = jFontSet::Load(u"system.trf");
    if (!catalog.Load(ProgramPath(u"Resources.rsr"), GetProgramDir(), GetProgramDir()) || !fonts_ ||
        !pack_.Open(ProgramPath(u"LangPack.rsr"))) {
      throw std::runtime_error("damaged demo device");
    }
    workSpace_.resCatalog = &catalog;
    workSpace_.fonts = fonts_.get();
    workSpace_.langPack = &pack_;
    workSpace_.icons = &icons_;
    workSpace_.textures = &textures_;
    maps.emplace(workSpace_, MapsPath(), MapsPath());
    maps->Load();
    device.Init(workSpace_, kScreenWidth, kScreenHeight, 96 / 25.4);
    RenewView();
  }

  // One that has drawn full pictures quickly draws no quick ones any more.
  void RenewView() {
    view.emplace(workSpace_);
    view->SetMapContext(&*maps);
    view->OnResize(device);
  }

  void Look(uint32_t scale, double pitchDeg, GeoPoint at = kCapital) {
    view->SetCamera({.scale = scale, .centre = at, .rotationDeg = 20, .pitchDeg = pitchDeg}, false);
  }

  const WorkSpace& GetWorkSpace() const { return workSpace_; }

  static constexpr GeoPoint kCapital = {46.5, -14};

  TrResCatalog catalog;

private:
  std::unique_ptr<jFontSet> fonts_;
  ZipArchive pack_;
  ImageSet icons_, textures_;
  WorkSpace workSpace_;

public:
  std::optional<MapsDocument> maps;
  MapOutputDevice device;
  std::optional<TrView> view;
};
