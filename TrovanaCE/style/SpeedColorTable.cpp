#include "style/SpeedColorTable.h"

#include "TrUtils/text/Strings.h"
#include "TrUtils/xml/XmlTree.h"

namespace {

void AddPoint(std::vector<SpeedColorTable::Point>& points, double speedKmh, uint32_t color) {
  if (!points.empty() && points.back().speedKmh == speedKmh) return;
  SpeedColorTable::Point point;
  point.speedKmh = speedKmh;
  point.color = {double(color & 0xFF), double(color >> 16 & 0xFF), double(color >> 8 & 0xFF)};
  if (!points.empty()) {
    SpeedColorTable::Point& before = points.back();
    for (size_t i = 0; i < point.color.size(); ++i) {
      before.slope[i] = (point.color[i] - before.color[i]) / (speedKmh - before.speedKmh);
    }
  }
  points.push_back(point);
}

}  // namespace

SpeedColorTable SpeedColorTable::Read(const XmlTree& tree, int32_t element) {
  constexpr std::u16string_view kSpeed = u"Speed";
  SpeedColorTable table;
  for (int32_t node = element; node != XmlTree::kNone; node = tree.NextAttr(node)) {
    const std::u16string_view name = tree.AttrName(node);
    const std::u16string_view value = tree.Value(node);
    if (const size_t at = name.find(kSpeed); at != name.npos) {
      AddPoint(table.points, WcsToDouble(name.substr(at + kSpeed.size())), WcsHexToUInt(value));
    } else if (name == u"Closed") {
      table.closedColor = WcsHexToUInt(value);
    } else if (name == u"RouteCoeffLum") {
      table.routeLum = WcsToDouble(value);
    } else if (name == u"RouteCoeffSat") {
      table.routeSat = WcsToDouble(value);
    } else if (name == u"RouteRoadCoeffLum") {
      table.routeRoadLum = WcsToDouble(value);
    } else if (name == u"RouteRoadCoeffSat") {
      table.routeRoadSat = WcsToDouble(value);
    }
  }
  if (table.points.size() < 2 || table.points.front().speedKmh != 0) table.points.clear();
  return table;
}
