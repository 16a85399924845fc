#include "app/drive/RoutePresentations.h"

#include "TrUtils/text/Format.h"
#include "style/ParamXml.h"

namespace {

struct ColorAttribute {
  std::u16string_view name;
  uint32_t RouteColors::*color;
};
constexpr ColorAttribute kAttributes[] = {
    {u"subInnerColor", &RouteColors::subInner},
    {u"subEdgeColor", &RouteColors::subEdge},
    {u"innerColor", &RouteColors::inner},
    {u"edgeColor", &RouteColors::edge},
    {u"arrowColor", &RouteColors::arrow},
    {u"arrowBorderColor", &RouteColors::arrowBorder},
    {u"textColor", &RouteColors::text},
    {u"routeLinkColor", &RouteColors::routeLink},
    {u"routeDirArrowColor", &RouteColors::routeDirArrow},
};

// Reads the day or night colours, which the catalogue writes as 0xRRGGBB. Returns false for any other element.
bool ParseRouteColors(const XmlTree& tree, int32_t element, RoutePresentation& presentation) {
  if (tree.TagName(element) != u"rc_pres") return false;
  RouteColors& colors = tree.Value(element) == u"day" ? presentation.day : presentation.night;
  for (const auto& [name, color] : kAttributes) {
    uint32_t rgb = 0;
    if (ScanEngineW(tree.Value(tree.FindAttr(element, name)), u"%x", &rgb) != 1) continue;
    colors.*color = (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF);
  }
  return true;
}

}  // namespace

std::vector<RoutePresentation> ReadRoutePresentations(const XmlTree& catalog) {
  std::vector<RoutePresentation> presentations;
  int32_t node = catalog.FirstChild(catalog.FindOwnerElement(ParamXml::kDocument, u"route_presentations"));
  while (catalog.TagName(node) == u"route_pres") {
    RoutePresentation presentation;
    presentation.name = catalog.Value(node);
    const int32_t first = catalog.NextSibling(node), second = catalog.NextSibling(first);
    if (!ParseRouteColors(catalog, first, presentation) || !ParseRouteColors(catalog, second, presentation)) break;
    presentations.push_back(std::move(presentation));
    node = catalog.NextSibling(second);
  }
  return presentations;
}
