// The points of a sheet's geometries, held as tightly as the sheet allows: in 16 bits a coordinate where its extent fits
// them, whole where there are few, and else as steps from point to point. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

class SheetPoints {
public:
  // The extent is that of the file's points; it must not be inverted.
  void SetExtent(const MapRect& extent);

  // The lowest Shift bits of a coordinate are not kept. Short points are handed out without them, in greater units.
  uint32_t Shift() const { return shift_; }
  bool IsShort() const { return form_ == Form::kShort; }
  PlanePoint Origin() const { return origin_; }
  // A point of the file as it is handed out.
  PlanePoint Rounded(PlanePoint point) const;

  // Tells how many points will come, before the first do.
  void Expect(size_t count);
  // Takes rounded points, and answers the place to read them from.
  uint32_t Add(std::span<const PlanePoint> points);
  void Read(uint32_t place, std::span<PlanePoint> points) const;

  size_t GetDataSize() const { return bytes_.size(); }

private:
  enum class Form : uint8_t { kShort, kWhole, kSteps };

  void AddStep(uint32_t from, uint32_t to);

  Form form_ = Form::kWhole;
  uint32_t shift_ = 1;
  PlanePoint origin_;  // shifted
  std::vector<uint8_t> bytes_;
};
