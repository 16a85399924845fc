// The chart sheets that were drawn lately, in memory up to a limit. When it is reached, half of it is freed at once:
// sheets outside the view first, the farthest before the others, and never one that somebody holds. Core thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <unordered_map>
#include <utility>

#include "TrUtils/MapTypes.h"

class ChartDescriptor;
class SheetDecoder;

class SheetCache {
public:
  // The cache calls droppedAll after it has dropped every sheet at once. It does that now and then, because loading
  // ever new sheets fragments the heap.
  SheetCache(size_t limit, std::function<void()> droppedAll) : limit_(limit), droppedAll_(std::move(droppedAll)) {}

  // Begins a new frame around this centre. The sheets that are asked for from now on count as in view.
  void BeginView(MapPoint centre);

  // Returns the sheet, reading it if it isn't cached. Returns null for a missing or damaged sheet, and remembers that.
  std::shared_ptr<const SheetDecoder> Get(const ChartDescriptor& descriptor, int chart, uint32_t sheet);

  // Forgets the sheets of a chart, or all with -1.
  void Flush(int chart);

  size_t GetTotalSize() const { return total_; }

private:
  struct Entry {
    std::shared_ptr<const SheetDecoder> decoder;
    size_t size = 0;
    MapPoint centre;
    uint32_t lastView = 0;
  };
  using Entries = std::unordered_map<uint64_t, Entry>;  // by chart and sheet

  void MakeRoom();
  void Trim();

  size_t limit_;
  std::function<void()> droppedAll_;
  size_t total_ = 0;
  size_t opened_ = 0;  // in all, since everything was dropped
  uint32_t view_ = 0;
  MapPoint centre_;
  Entries entries_;
};
