// The layout of a chart file (*.trmap), for the program that reads it and the tools that write it. Little endian.
//
//   ChartFileHeader, the eight tables that it names, and the chart's members: sheets of map objects, object sets, road
//   graphs. A member is a range of the file with a record in the sheet table, whether it is drawn or not.
//
// A chart is drawn as layers of groups of sheets. The sheets of a group, and the groups of a layer, follow one another in
// their tables. Rectangles are map units. Texts are 8-bit, in the chart's code page, each ended by a zero; a name is its
// offset in the byte pool.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/jStream.h"

struct ChartFileHeader {
  uint8_t free1[24] = {};
  ArrayRecord layers;      // ChartLayer
  ArrayRecord groups;      // ChartGroup
  ArrayRecord sheets;      // ChartSheetRecord
  ArrayRecord sheetOrder;  // u32: all sheets, sorted by name with StrCmpFold
  ArrayRecord bytePool;
  ArrayRecord widePool;  // UTF-16
  ArrayRecord values;    // u32: kChartValueCount of them
  ArrayRecord subMaps;   // u32: names of the chart files that a region's chart lists
  uint8_t free2[20] = {};
};
static_assert(sizeof(ChartFileHeader) == 108);

constexpr uint32_t kNoValue = 0xFFFFFFFF;  // an absent header value or name

struct ChartLayer {
  uint32_t name = 0;
  uint32_t wideName = 0;  // in the UTF-16 pool
  MapRect rect;
  uint16_t firstGroup = 0;
  uint16_t groupCount = 0;
  uint32_t visible = 1;
  uint32_t poi = 0;
};
static_assert(sizeof(ChartLayer) == 36);

// A group of sheets. It is drawn at scales above its first limit and up to its second.
struct ChartGroup {
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = kNoValue;
  uint32_t drawOrder = 0;
  uint32_t name = kNoValue;
  MapRect rect;
  uint16_t firstSheet = 0;
  uint16_t sheetCount = 0;
};
static_assert(sizeof(ChartGroup) == 36);

struct ChartSheetRecord {
  static constexpr uint32_t kUsualKind = 39;
  // Flags.
  static constexpr uint32_t kPacked = 1;
  static constexpr uint32_t kRoadLines = 0x10;
  static constexpr uint32_t kAddresses = 0x20;

  uint32_t name = 0;
  MapRect rect;
  int32_t free1 = -1;
  uint32_t areaHeight = 0;  // not 0: a sheet of buildings
  uint32_t kind = kUsualKind;
  uint32_t flags = 0;
  uint32_t free2 = 0;
  uint32_t drawOrder = 0;  // as the group's
  uint32_t offset = 0;     // of the member in the file
  uint32_t size = 0;
  uint32_t largestScale = 0;  // 0: no limit
  uint32_t free3 = 0;
};
static_assert(sizeof(ChartSheetRecord) == 60);

// The indexes of the header values that are numbers.
enum class ChartNumber : uint8_t {
  kSheetFormat = 1,  // kSheetFormatA; every other value means format B
  kMapId = 2,
  kScale = 5,         // of the road sheet: where charts overlap, the roads of the smallest are drawn
  kMaxScale = 6,      // the chart is drawn up to it
  kDisplayScale = 7,  // at which the chart is shown first
  kSouth = 8,         // map units, as the next five
  kWest = 9,
  kNorth = 10,
  kEast = 11,
  kCentreLat = 12,
  kCentreLon = 13,
  kCodePage = 17,
  kVersion = 18,
  kSubversion = 19,
  kAddressSystem = 20,
  kLeftTraffic = 21,
  kRoadSheetOrder = 23,  // draw order of the sheet kRoadSheet
  kRoadsClassified = 28,
  kValue30 = 30,
  kRoadElements = 31,  // how many the road graph has
  kValue32 = 32,
  kRoadSheet = 43,   // index of the road sheet
  kRegionMap = 83,   // 0: the chart belongs to no country
  kGeneralMap = 84,  // 1: a map of everything, behind all others
};

// The indexes of the header values that are texts. Most name a member of the chart: a sheet, an object set (ESrT), or a
// part of the road graph.
enum class ChartText : uint8_t {
  kTitle = 3,
  kLocalTitle = 4,  // the one that is shown
  kMainTown = 14,
  kOverviewMap = 15,
  kCopyright = 16,
  kIssueDate = 33,
  kCreatedBy = 35,
  kCountry = 36,
  kCoverage = 40,  // the sheet with the chart's outline
  kRoads = 42,     // the road sheet: its geometries are the elements of the road graph
  kOldRoadGraph = 44,
  kRoadCache = 46,
  kRoadGraph = 48,
  kCountryTowns = 52,
  kScalesTable = 54,
  kStreets = 56,  // with their crossings and house numbers
  kBuildingPictures = 58,
  kRoadPictures = 60,
  kJamStatistics = 62,
  kTowns = 64,
  kPoi = 66,
  kTrafficSigns = 70,
  kSpeedCameras = 72,
  kYards = 85,  // the road sheet of the yards
  kValue87 = 87,
  kYardGraph = 89,
  kModels3d = 92,
};

constexpr uint32_t kChartValueCount = 95;
constexpr uint32_t kSheetFormatA = 1;
constexpr uint32_t kSheetFormatB = 0;
