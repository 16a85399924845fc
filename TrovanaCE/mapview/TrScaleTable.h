// The scales and tilts that a map view steps through, and the scales that have a name, all from the catalogue.
//
// A scale is the N of 1:N, so zooming out goes to larger ones. Its end depends on the charts: callers bring the largest
// scale that a chart is shown at, 0 without charts.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

class ParamXml;

class TrScaleTable {
public:
  explicit TrScaleTable(const ParamXml& catalog);

  // These return the scale one zoom step away from any scale, or nothing at the end of the table.
  std::optional<uint32_t> NextSmaller(uint32_t scale) const;
  std::optional<uint32_t> NextLarger(uint32_t scale, uint32_t largestChart) const;
  uint32_t MinScale() const { return scales_.front(); }
  uint32_t MaxZoomOut(uint32_t largestChart) const;

  // These step through the tilts in the same way, in degrees. The first tilt is flat.
  std::optional<uint32_t> NextPitchUp(double pitchDeg) const;
  std::optional<uint32_t> NextPitchDown(double pitchDeg) const;
  uint32_t MaxPitch() const { return pitches_.back(); }

  // The scales at which a view shows a house, a street and so on.
  uint32_t build;
  uint32_t street;
  uint32_t town;
  uint32_t region;
  uint32_t country;
  uint32_t overview;
  // Zooming out beyond this scale flattens the view.
  uint32_t zeroPitch;

private:
  std::vector<uint32_t> scales_;  // ascending, never empty
  std::vector<uint32_t> pitches_;
};
