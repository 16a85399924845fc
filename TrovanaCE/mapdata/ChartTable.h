// The table of known charts, and the lookup of the chart that covers a place.
//
// A chart is known by its index in the table, -1 for none. Indexes and pointers to records are valid until the table is
// rebuilt, which MapsDocument tells its listeners. The table is sorted by the largest scale that a chart is shown at,
// so small, detailed charts come first. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "TrUtils/MapTypes.h"

class ChartDescriptor;

// What is known of a chart without opening it.
struct ChartRecord {
  // Flags, as the atlas has them.
  enum : uint32_t {
    kEnabled = 0x2,          // or else the user doesn't want it
    kRoadsClassified = 0x4,  // its roads look as their class says
    kBinary = 0x8,
    kGeneralMap = 0x20,  // a map of everything, behind all others
    kFromHeader = 0x200,
    kHasYards = 0x800,  // it has a road graph of yards
    kEmptyRegion = 0x1000,
    kLongStreetNames = 0x2000,  // its country wants the kind of a street beside the name
    kDamaged = 0x8000,          // until the next rescan
    kAllFlags = 0xBA2E,
  };
  // These values of `parent` stand for no chart.
  static constexpr int kTopLevel = -1;
  static constexpr int kDetached = -2;  // belongs to no country

  // The fields that every frame reads are kept together, for the processor's cache.
  MapRect rect;
  uint32_t flags = 0;
  uint32_t maxScale = 0xFFFFFFFF;               // shown up to it
  int parent = kDetached;                       // the chart of its country, or one of the above
  int viewsLeft = 0;                            // so many more that don't show the chart, and it is closed
  bool waitsToClose = false;                    // the last view didn't show the chart
  std::shared_ptr<ChartDescriptor> descriptor;  // null while the chart is closed
  std::vector<uint8_t> coverage;                // PackedPoints; no place is found in a chart without one

  std::u16string path;
  std::u16string title;  // these four are empty when the chart has none
  std::u16string copyright;
  std::u16string issueDate;
  std::u16string country;
  uint32_t mapId = 0;
  int16_t version = 0;
  int16_t subversion = 0;
  uint32_t codePage = 0;
  MapPoint centre;
  uint32_t displayScale = 0xFFFFFFFF;  // shown first at it
  uint32_t roadElements = 0;           // with id and version it tells which road updates fit the chart
  uint32_t value30 = 0;
  uint32_t value32 = 0;
  uint64_t fileStamp = 0;  // when the file was written

  bool Has(uint32_t flag) const { return (flags & flag) != 0; }
  void Set(uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }
  bool IsUsable() const { return Has(kEnabled) && !Has(kDamaged); }
  bool IsTopChart() const { return parent == kTopLevel && !Has(kGeneralMap); }
  bool HasInRect(MapPoint point) const;  // edges don't count
  bool IsCovered(MapPoint point) const;  // edges do
  bool Contains(MapPoint point) const { return HasInRect(point) && IsCovered(point); }
};

class ChartTable {
public:
  int GetChartCount() const { return static_cast<int>(charts_.size()); }
  // Null when there is no such chart.
  const ChartRecord* GetChart(int chart) const;
  std::span<const ChartRecord> Charts() const { return charts_; }
  // Paths are compared without regard to case.
  int FindChartByName(std::u16string_view path) const;

  // Only enabled charts are considered.
  int FindChartAt(GeoPoint point) const;
  int FindChartContainingAll(std::span<const GeoPoint> points) const;
  // The chart that holds most of the points, and the anchor when there is one.
  int FindChartForPoints(std::span<const GeoPoint> points, std::optional<GeoPoint> anchor = {}) const;
  bool IsPointInChart(int chart, GeoPoint point) const;
  // False away from all charts, and where only a general map without roads tells land from sea.
  bool IsMapped(GeoPoint point) const;
  // The chart that answers for the place, and behind it those that answer for places so far from it.
  std::vector<int> FindNeighbours(GeoPoint place, double distanceM) const;
  // The charts whose boxes the circle's box touches.
  std::vector<int> FindChartsAround(GeoPoint centre, double radiusM) const;

  // These walk the countries and their charts in list order. Each call returns the next chart, or -1 at the end.
  int FindNextTopChart(int after = -1) const;
  int FindNextChild(int parent, int after = -1) const;
  int FindNextDetached(int after = -1) const;
  int FindNextGeneralMap(int after = -1) const;

  // Returns the scale at which zooming out ends, or -1 without charts.
  uint32_t GetMaxChartScale() const;
  // Returns the bounding box of all charts, which is empty when there are none.
  MapRect GetAtlasBounds() const;

protected:
  ChartRecord* Record(int chart) { return const_cast<ChartRecord*>(GetChart(chart)); }
  void SetCharts(std::vector<ChartRecord>&& charts);
  bool HasCountries() const { return hasCountries_; }

  std::vector<ChartRecord> charts_;

private:
  template <class Condition>
  int FindNext(int after, Condition condition) const;

  bool hasCountries_ = false;                       // or a general map
  std::unordered_map<std::u16string, int> byPath_;  // folded
};
