#include "mapview/TrScaleTable.h"

#include <algorithm>
#include <string>

#include "TrUtils/NumCast.h"
#include "style/ParamXml.h"

namespace {

constexpr uint32_t kScales[] = {800,    1500,   3000,   5000,    10000,   20000,   50000,    100000,   150000,  250000,
                                300000, 500000, 750000, 1500000, 3000000, 5000000, 10000000, 20000000, 30000000};
constexpr size_t kMostScales = 49, kMostPitches = 15;

// The keys are numbered from 1, without a gap.
void ReadRow(const ParamXml& catalog, std::u16string_view section, const char* key, size_t most,
             std::vector<uint32_t>& row) {
  for (int n = 1; row.size() < most; ++n) {
    const std::string name = key + std::to_string(n);
    double value = 0;
    if (!catalog.GetParam(section, std::u16string(name.begin(), name.end()), value)) return;
    row.push_back(SaturateCast<uint32_t>(value));
  }
}

std::optional<uint32_t> FirstAbove(const std::vector<uint32_t>& row, uint32_t value) {
  const auto found = std::ranges::upper_bound(row, value);
  return found == row.end() ? std::nullopt : std::optional(*found);
}

// None either above the row's end.
std::optional<uint32_t> LastBelow(const std::vector<uint32_t>& row, uint32_t value) {
  const auto found = std::ranges::lower_bound(row, value);
  return found == row.begin() || found == row.end() ? std::nullopt : std::optional(*std::prev(found));
}

}  // namespace

TrScaleTable::TrScaleTable(const ParamXml& catalog)
    : build(catalog.ReadParamUInt(u"view_named_scales", u"Build", 30000, 10000, 60000)),
      street(catalog.ReadParamUInt(u"view_named_scales", u"Street", 100000, 50000, 300000)),
      town(catalog.ReadParamUInt(u"view_named_scales", u"Town", 500000, 200000, 1500000)),
      region(catalog.ReadParamUInt(u"view_named_scales", u"Region", 1000000, 500000, 5000000)),
      country(catalog.ReadParamUInt(u"view_named_scales", u"Country", 5000000, 2000000, 15000000)),
      overview(catalog.ReadParamUInt(u"view_named_scales", u"Overview", 10000000, 3000000, 50000000)),
      zeroPitch(catalog.ReadParamUInt(u"view_scales", u"ScaleZeroPitch", 75000, 30000, 200000)),
      pitches_{0} {
  ReadRow(catalog, u"view_scales", "Scale", kMostScales, scales_);
  if (scales_.empty()) scales_.assign(std::begin(kScales), std::end(kScales));
  ReadRow(catalog, u"view_pitches", "Pitch", kMostPitches, pitches_);
  std::ranges::sort(scales_);
  std::ranges::sort(pitches_);
}

std::optional<uint32_t> TrScaleTable::NextSmaller(uint32_t scale) const {
  if (scale > scales_.back()) return scales_.back();
  if (scale < scales_.front()) return scales_.front();
  return LastBelow(scales_, scale);
}

std::optional<uint32_t> TrScaleTable::NextLarger(uint32_t scale, uint32_t largestChart) const {
  if (scale >= scales_.front() && scale >= std::max(overview, largestChart)) return std::nullopt;
  return FirstAbove(scales_, scale);
}

uint32_t TrScaleTable::MaxZoomOut(uint32_t largestChart) const {
  return std::min(scales_.back(), std::max(overview, largestChart));
}

std::optional<uint32_t> TrScaleTable::NextPitchUp(double pitchDeg) const {
  return FirstAbove(pitches_, SaturateCast<uint32_t>(pitchDeg));
}

std::optional<uint32_t> TrScaleTable::NextPitchDown(double pitchDeg) const {
  return LastBelow(pitches_, SaturateCast<uint32_t>(pitchDeg));
}
