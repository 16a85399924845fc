// A device with map folders, and charts to put there: boxes of so many degrees, with a sheet or more.
#pragma once

#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "core/CoreContext.h"
#include "geo/camera/TrCamera.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/MapsDocument.h"
#include "support/TempDevice.h"

struct Box {
  double west = 0, south = 0, east = 0, north = 0;

  MapRect Rect() const {
    const MapPoint a = GeoToMap({south, west}), b = GeoToMap({north, east});
    return {a.x, a.y, b.x, b.y};
  }
  GeoPoint Centre() const { return {(south + north) / 2, (west + east) / 2}; }
};

// Of a view that may reach past 180 degrees.
inline MapRegion ViewOf(const Box& box) {
  const auto units = [](double degrees) { return static_cast<int64_t>(degrees * 4294967296.0 / 360); };
  return {units(box.west), units(box.south), units(box.east), units(box.north)};
}

struct SheetSketch {
  std::string name;
  uint32_t drawOrder = 0;
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = kNoValue;
  std::optional<Box> box = {};  // the chart's unless given
  size_t size = 0;              // at least
  uint32_t areaHeight = 0;
  uint32_t largestScale = 0;
  Bytes content = {};  // one point unless given
};

struct ChartSketch {
  Box box;
  uint32_t mapId = 1;
  uint32_t maxScale = 50000;
  uint32_t version = 1;
  uint32_t subversion = 0;
  std::string title = {};
  std::string country = {};
  bool generalMap = false;
  std::optional<uint32_t> regionMap = {};  // header value 83
  std::vector<std::string> subMaps = {};
  bool withCoverage = true;
  std::vector<SheetSketch> sheets = {{.name = "roads"}};
  std::optional<uint32_t> roadSheet = {};  // of the sheets
  bool roadsClassified = false;
};

inline Bytes CoverageSheet(const Box& box) {
  constexpr int32_t kOrigin = -8'000'000;
  SheetWriter writer({.originX = kOrigin, .originY = kOrigin});
  writer.info.lon = box.Centre().lon;
  writer.info.lat = writer.info.refLat = box.Centre().lat;
  writer.info.scale = static_cast<uint32_t>(10000 * std::max({1.0, box.east - box.west, 3 * (box.north - box.south)}));
  TrCamera camera;
  camera.Setup({writer.info.lon, writer.info.lat, writer.info.refLat, double(writer.info.scale),
                double(writer.info.unitsPerMetre)});
  const auto corner = [&camera](double lat, double lon) { return camera.GeoToPlane({lat, lon}); };
  const PlanePoint first = corner(box.south, box.west);
  const uint32_t ring = writer.AddGeometry(
      {first, corner(box.south, box.east), corner(box.north, box.east), corner(box.north, box.west), first});
  writer.AddLineOrArea(SheetObjectRecord::kArea, 1, {{ring, SheetPart::kBeginsRing}});
  return writer.Build();
}

inline Bytes BuildChart(const ChartSketch& sketch) {
  ChartWriter writer;
  const MapRect rect = sketch.box.Rect();
  const MapPoint centre = GeoToMap(sketch.box.Centre());
  writer.Set(ChartNumber::kMapId, sketch.mapId);
  writer.Set(ChartNumber::kVersion, sketch.version);
  writer.Set(ChartNumber::kSubversion, sketch.subversion);
  writer.Set(ChartNumber::kScale, sketch.maxScale);
  writer.Set(ChartNumber::kMaxScale, sketch.maxScale);
  writer.Set(ChartNumber::kDisplayScale, sketch.maxScale / 2);
  writer.Set(ChartNumber::kWest, static_cast<uint32_t>(rect.left));
  writer.Set(ChartNumber::kSouth, static_cast<uint32_t>(rect.top));
  writer.Set(ChartNumber::kEast, static_cast<uint32_t>(rect.right));
  writer.Set(ChartNumber::kNorth, static_cast<uint32_t>(rect.bottom));
  writer.Set(ChartNumber::kCentreLat, static_cast<uint32_t>(centre.y));
  writer.Set(ChartNumber::kCentreLon, static_cast<uint32_t>(centre.x));
  if (sketch.generalMap) writer.Set(ChartNumber::kGeneralMap, 1);
  if (sketch.regionMap) writer.Set(ChartNumber::kRegionMap, *sketch.regionMap);
  if (sketch.roadsClassified) writer.Set(ChartNumber::kRoadsClassified, 1);
  if (sketch.roadSheet) writer.Set(ChartNumber::kRoadSheet, *sketch.roadSheet);
  if (!sketch.title.empty()) writer.Set(ChartText::kLocalTitle, sketch.title);
  if (!sketch.country.empty()) writer.Set(ChartText::kCountry, sketch.country);
  for (const std::string& name : sketch.subMaps) writer.AddSubMap(name);
  if (sketch.withCoverage) writer.Set(ChartText::kCoverage, "coverage");

  for (const SheetSketch& sheet : sketch.sheets) {
    SheetWriter content;
    content.AddPointObject(1654, {0, 0});
    Bytes bytes = sheet.content.empty() ? content.Build() : sheet.content;
    bytes.resize(std::max(bytes.size(), sheet.size));
    const ChartGroup group = {.scaleAbove = sheet.scaleAbove,
                              .scaleUpTo = sheet.scaleUpTo,
                              .drawOrder = sheet.drawOrder,
                              .rect = sheet.box.value_or(sketch.box).Rect()};
    writer.AddSheet(sheet.name, std::move(bytes), group, sheet.areaHeight, sheet.largestScale);
  }
  writer.AddMember("coverage", CoverageSheet(sketch.box));
  return writer.Build();
}

class MapFolder {
public:
  MapFolder() { std::filesystem::create_directory(Path("")); }

  std::filesystem::path Path(const std::string& name) const { return device_.Root() + "/Maps/" + name; }
  void Write(const std::string& name, const Bytes& bytes) {
    std::ofstream(Path(name), std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Its own time, however quickly files are written.
    std::filesystem::last_write_time(Path(name), std::filesystem::file_time_type(std::chrono::seconds(++seconds_)));
  }
  void Write(const std::string& name, const ChartSketch& sketch) { Write(name, BuildChart(sketch)); }
  // Writes a file that has the time of the old one.
  void Exchange(const std::string& name, const Bytes& bytes) {
    const auto time = std::filesystem::last_write_time(Path(name));
    Write(name, bytes);
    std::filesystem::last_write_time(Path(name), time);
  }

  std::string Log() const {
    std::ifstream file(device_.Root() + "/Navi/Log/errors.txt");
    return {std::istreambuf_iterator<char>(file), {}};
  }

private:
  TempDevice device_;
  int seconds_ = 0;
};

// The maps document of a program that starts.
struct Start {
  explicit Start(std::u16string_view chartFolder = u"\\Maps")
      : maps(workSpace, chartFolder, u"\\Maps"), rescanned(maps.Load()) {}

  WorkSpace workSpace;
  MapsDocument maps;
  bool rescanned;
};

inline std::vector<std::u16string> TitlesOf(const ChartTable& maps) {
  std::vector<std::u16string> titles;
  for (const ChartRecord& chart : maps.Charts()) titles.push_back(chart.title);
  return titles;
}
