// Chooses the lanes to show: those of the nearest junction that any source knows, with the lanes marked that lead along the
// route and on to the right lanes of the junctions behind it. Core thread only.
#pragma once

#include <optional>

#include "guidance/lanes/Lanes.h"

class jRouteResult;

class LaneAggregator {
public:
  enum class Accept { kSignsOnly, kEverything };

  // The source outlives the aggregator.
  void AddSource(LaneSource& source) { sources_.push_back(&source); }
  // Without a route, which is null then, no lane is marked. With kSignsOnly a nearer junction without a sign hides the
  // sign of a farther one.
  std::optional<LaneRecord> Analyse(const jRouteResult* route, Accept accept);

private:
  void Merge(const LaneRecord& record);
  void DropGuessesBetweenSigns();
  void Chain();

  std::vector<LaneSource*> sources_;
  std::vector<LaneRecord> found_;
  std::vector<LaneRecord> junctions_;  // The nearest comes first.
};
