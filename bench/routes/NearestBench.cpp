// The road elements within 300 m of a place, on half a million pieces of road, against an R-tree that is given their
// bounds ready-made.
#define BOOST_ALLOW_DEPRECATED_HEADERS  // they use them themselves
#include <boost/geometry/geometries/box.hpp>
#include <boost/geometry/geometries/point.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <chrono>
#include <cstdio>
#include <random>

#include "Bench.h"
#include "HugeTown.h"
#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/roads/NearestEdge.h"

namespace {

constexpr int32_t kRadius = 3000;

const Bench nearest([] {
  namespace bg = boost::geometry;
  using Point = bg::model::point<int32_t, 2, bg::cs::cartesian>;
  using BoostBox = bg::model::box<Point>;
  using Value = std::pair<BoostBox, uint32_t>;

  RoadDevice device(HugeTown().Build());
  const auto start = std::chrono::steady_clock::now();
  device.router->Reload();
  const std::chrono::duration<double, std::milli> loaded = std::chrono::steady_clock::now() - start;
  jRouteMapSource& source = device.router->Source();
  std::fprintf(stderr, "%u elements, their graph read in %.1f ms\n", source.ElementCount(), loaded.count());

  std::vector<Value> bounds;
  for (uint32_t element = 1; element < source.ElementCount(); ++element) {
    SheetElement geometry;
    source.ReadElement(element, geometry);
    const MapRect& rect = geometry.rect;
    bounds.push_back({{{rect.left, rect.top}, {rect.right, rect.bottom}}, element});
  }
  const bg::index::rtree<Value, bg::index::rstar<16>> tree(bounds);

  std::vector<MapRect> boxes;
  std::minstd_rand random(2);
  for (int i = 0; i < 1000; ++i) {
    const auto x = static_cast<int32_t>(random() % (kSide * kBlock)),
               y = static_cast<int32_t>(random() % (kSide * kBlock));
    boxes.push_back({x - kRadius, y - kRadius, x + kRadius, y + kRadius});
  }
  std::vector<uint32_t> elements;
  std::vector<Value> values;
  Compare(
      "elements_within_300m_x1000",
      [&] {
        uint64_t found = 0;
        for (const MapRect& box : boxes) {
          elements.clear();
          FindElementsIn(source, box, elements);
          found += elements.size();
        }
        return found;
      },
      [&] {
        uint64_t found = 0;
        for (const MapRect& box : boxes) {
          values.clear();
          // The tree would also count what only touches the box.
          tree.query(bg::index::intersects(BoostBox({box.left + 1, box.top + 1}, {box.right - 1, box.bottom - 1})),
                     std::back_inserter(values));
          found += values.size();
        }
        return found;
      });
});

}  // namespace
