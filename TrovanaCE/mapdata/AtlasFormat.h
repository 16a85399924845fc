// The layout of the atlas, the file TrMaps.atlas that holds what is known of the charts. Little endian.
//
//   AtlasHeader, the charts, their coverage, their names, their texts
//
// Names and texts are UTF-16, each ended by a zero, and known by their first character's place in their table. A chart's
// name is its full path.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/jStream.h"

struct AtlasHeader {
  static constexpr char kMagic[4] = {'C', 'M', 'r', 'T'};
  static constexpr uint16_t kVersion = 3;
  // Flags.
  static constexpr uint32_t kHasGeneralMap = 1;
  static constexpr uint32_t kHasTopChart = 2;

  char magic[4] = {'C', 'M', 'r', 'T'};
  uint16_t version = kVersion;
  uint16_t free1 = 0;
  uint32_t free2 = 0;
  uint32_t one = 1;
  uint32_t free3 = 0;
  uint32_t size = 88;
  MapRect bounds;  // of all charts
  uint32_t flags = 0;
  uint32_t free4[3] = {};
  ArrayRecord charts;    // AtlasChart
  ArrayRecord coverage;  // bytes
  ArrayRecord names;     // char16_t
  ArrayRecord texts;     // char16_t
};
static_assert(sizeof(AtlasHeader) == 88);

struct AtlasChart {
  static constexpr uint32_t kNoText = 0xFFFFFFFF;
  static constexpr uint32_t kFreePlace = 0x4000;  // a flag: there is no chart any more

  int16_t version = 0;
  int16_t subversion = 0;
  MapRect rect;
  uint32_t maxScale = 0;
  uint32_t scale = 0;  // as the next
  uint32_t displayScale = 0;
  MapPoint centre;
  uint32_t flags = 0;  // ChartRecord's
  uint32_t name = 0;
  uint32_t title = kNoText;
  uint32_t issueDate = kNoText;
  uint32_t coverage = 0;  // offset, size and number of points
  uint32_t coverageSize = 0;
  uint32_t coveragePoints = 0;
  uint32_t free1 = 0;
  uint32_t fileStamp[2] = {};  // the low half first
  uint32_t useCounter = 0;
  uint32_t mapId = 0;
  uint32_t copyright = kNoText;
  int32_t parent = 0;
  uint32_t roadElements = 0;
  uint32_t value30 = 0;
  uint32_t value32 = 0;
  uint32_t free2[8] = {};
  uint32_t country = 0;  // 0: none
  uint32_t free3 = 0;
  uint32_t codePage = 0;
  uint32_t free4[2] = {};
};
static_assert(sizeof(AtlasChart) == 160);
