// The points of one road element, borrowed from the chart that holds them and given back at the end of the scope.
#pragma once

#include <cstdint>
#include <span>

#include "TrUtils/MapTypes.h"

class ElementPointSource {
public:
  virtual ~ElementPointSource() = default;
  // Empty for an element without geometry. Each lending is given back once.
  virtual std::span<const PlanePoint> LendPoints(uint32_t element) = 0;
  virtual void GiveBackPoints(std::span<const PlanePoint> points) = 0;
};

class ElementPointCursor {
public:
  ElementPointCursor(ElementPointSource& source, uint32_t element)
      : source_(source), points_(source.LendPoints(element)) {}
  ~ElementPointCursor() { source_.GiveBackPoints(points_); }
  ElementPointCursor(const ElementPointCursor&) = delete;
  ElementPointCursor& operator=(const ElementPointCursor&) = delete;

  // Fewer than two points are no geometry.
  std::span<const PlanePoint> Points() const { return points_; }

private:
  ElementPointSource& source_;
  const std::span<const PlanePoint> points_;
};
