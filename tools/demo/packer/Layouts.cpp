#include "packer/Layouts.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr std::string_view kCellTags[] = {"ImageLabel", "VerticalPanel", "HorizontalPanel", "table",  "EditBox",
                                          "Keyboard",   "ScrollList",    "ChartWnd",        "WebView"};

bool IsCell(const SkinNode& node) { return std::ranges::count(kCellTags, node.tag) != 0; }

void ConvertLengths(SkinNode& node, const SkinNode& screen) {
  // The position of an indicator is always measured against the screen, so there "%" means a share of the screen.
  constexpr struct {
    const char *attribute, *side, *unit;
  } kLengths[] = {{"width", "width", "#"}, {"height", "height", "#"}, {"x", "width", "%"},
                  {"y", "height", "%"},    {"cx", "width", "%"},      {"cy", "height", "%"}};
  for (const auto& [attribute, side, unit] : kLengths) {
    const std::string length = node.Get(attribute);
    if (!length.ends_with('u')) continue;
    char share[32];
    std::snprintf(share, sizeof(share), "%.3f%s", 100 * std::stod(length) / std::stod(screen.Get(side)), unit);
    node.Set(attribute, share);
  }
}

// A label without children behaves the same as a panel without any; every other cell gets a panel around it.
SkinNode AsVerticalPanel(SkinNode cell) {
  if (cell.tag == "ImageLabel" && cell.children.empty()) cell.tag = "VerticalPanel";
  if (cell.tag == "VerticalPanel") return cell;
  SkinNode panel{"VerticalPanel", {{"width", cell.Take("width")}, {"height", cell.Take("height")}}};
  panel.children.push_back(std::move(cell));
  return panel;
}

void FinishCell(SkinNode& node, const SkinNode& screen) {
  ConvertLengths(node, screen);
  for (SkinNode& child : node.children) {
    if (!IsCell(child) && child.tag != "tr" && child.tag != "td") child.Fail("is neither a cell nor a pattern");
    if (child.Has("slot")) child.Fail("its pattern has no slot " + child.Get("slot"));
    for (const char* side : {"width", "height"}) {
      if (IsCell(child) && !child.Has(side)) child.Set(side, "-1");
    }
    FinishCell(child, screen);
  }
  const auto unlikeFirst = [&](const SkinNode& child) { return child.tag != node.children.front().tag; };
  if (std::ranges::none_of(node.children, unlikeFirst)) return;
  for (SkinNode& child : node.children) child = AsVerticalPanel(std::move(child));
}

}  // namespace

SkinNode FinishLayout(SkinNode layout, const SkinNode& screen) {
  FinishCell(layout, screen);
  layout.Set("name", layout.Get("name") + "_" + screen.Get("name"));
  return layout;
}
