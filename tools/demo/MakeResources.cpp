#include "MakeResources.h"

#include "ObjectClasses.h"
#include "TrUtils/Paths.h"
#include "XmlText.h"
#include "ZipWriter.h"
#include "charts/MapObjects.h"

namespace {

// Slate by night. All colours here are 0xRRGGBB.
constexpr uint32_t kNightGround = 0x1C2028;
constexpr uint32_t kDayText = 0x3A3A3A;
constexpr uint32_t kNightText = 0xD8DCE2;

constexpr uint32_t kAllScales = 100000000;

// The catalogue's own colours have blue first.
std::string Swapped(uint32_t color) { return HexColor(demo::BlueFirst(color)); }

// --- Roads, by their class in the charts: warm colours for the great ones, white for streets.

constexpr struct {
  int width;  // 100 are about 2 mm
  uint32_t road, casing;
  uint32_t nightRoad, nightCasing;
} kRoads[] = {
    {170, 0xF2A65A, 0xB8742E, 0x9A6A3C, 0x5A3E22},  // motorway
    {145, 0xF8C67E, 0xBE9048, 0x8A6E46, 0x50402A},  // trunk road
    {125, 0xFBE4A0, 0xBFA65E, 0x84754A, 0x463F2C},  // main road
    {105, 0xFFF6CF, 0xBDB48C, 0x6B695A, 0x38372F},  // secondary road
    {85, 0xFFFFFF, 0xBDBAB2, 0x5A616B, 0x2C313A},   // street
    {60, 0xFFFFFF, 0xCFCBC2, 0x4A515A, 0x2A2E36},   // lane
    {35, 0xEFE4D3, 0xC8B292, 0x4A4942, 0x2A2925},   // path
};

std::string Styles(std::string_view objects) {
  return Element("p", {},
                 Element("defaults", {{"SizeTxt", 4},
                                      {"SizeMrk", 5},
                                      {"FontTxt", "Tahoma"},
                                      {"FontMrk", "S52-C"},
                                      {"ColorFor", HexColor(kDayText)},
                                      {"ColorBkg", HexColor(0xFFFFFF)},
                                      {"ColorForNight", HexColor(kNightText)},
                                      {"ColorBkgNight", HexColor(kNightGround)}}) +
                     std::string(objects));
}

std::string MapStyles() {
  std::string roads;
  int roadClass = 0;
  for (const auto& road : kRoads) {
    const std::string line = Element("line", {{"Width", road.width},
                                              {"ColorBkg", HexColor(road.road)},
                                              {"ColorFor", HexColor(road.casing)},
                                              {"ColorBkgNight", HexColor(road.nightRoad)},
                                              {"ColorForNight", HexColor(road.nightCasing)}});
    roads += Element("var", {{"AttrCond", roadClass++}, {"SclMin", 0}, {"SclMax", kAllScales}}, Element("s", {}, line));
  }
  const std::string areas = Element("var", {{"AttrCond", 0}, {"SclMin", 0}, {"SclMax", kAllScales}},
                                    Element("s", {}, Element("area", {{"ColorFor", HexColor(0xE6E0D4)}})));
  return Styles(Element("obj", {{"CodeObj", 1}}, roads) + Element("obj", {{"CodeObj", 2}}, areas));
}

std::string MapDictionary() {
  const std::string classes = Element("obj", {{"acron", "_LINE_"}, {"name", "Road"}, {"code", 1}, {"flags", "0b0"}}) +
                              Element("obj", {{"acron", "_AREA_"}, {"name", "Area"}, {"code", 2}, {"flags", "0b0"}});
  const std::string category = Element("category", {{"acron", "MAPOBJ"}, {"name", "Map"}, {"flags", "0b0"}}, classes);
  return Element("d", {}, Element("header", {{"attrLabel", kNameAttribute}}) + Element("objects", {}, category));
}

// --- Places, signs and whatever else has an icon

// The icon stands on its point and the name lies below.
std::string TopicStyles(const ObjectTopic& topic) {
  const std::string name = Element("txt", {{"AttrTxt", kNameAttribute}, {"Align", 1}, {"ShtTxtY", 1}});
  std::string objects;
  for (const ObjectCategory& category : topic.categories) {
    for (const ObjectClass& c : category.classes) {
      const std::string icon = Element("pict", {{"PictName", IconFile(category, c)}});
      const uint32_t nameScale = c.iconScale / 2;
      objects +=
          Element("obj", {{"CodeObj", c.code}},
                  Element("var", {{"SclMin", 0}, {"SclMax", nameScale}}, Element("s", {}, icon + name)) +
                      Element("var", {{"SclMin", nameScale + 1}, {"SclMax", c.iconScale}}, Element("s", {}, icon)));
    }
  }
  return Styles(objects);
}

std::string TopicDictionary(const ObjectTopic& topic) {
  std::string attributes;
  std::string definitions;
  for (const ObjectAttribute& attribute : kObjectAttributes) {
    attributes += attribute.type == 6 ? Element("attr", {{"acron", attribute.acronym}, {"vals", "1,2,3"}})
                                      : Element("attr", {{"acron", attribute.acronym}});
    definitions +=
        Element("attrDef", {{"code", attribute.code}, {"acron", attribute.acronym}, {"type", attribute.type}});
  }
  std::string categories;
  for (const ObjectCategory& category : topic.categories) {
    std::string classes;
    for (const ObjectClass& c : category.classes) {
      classes +=
          Element("obj", {{"acron", c.acronym}, {"name", c.name}, {"code", c.code}, {"flags", "0b0"}}, attributes);
    }
    categories +=
        Element("category", {{"acron", category.acronym}, {"name", category.name}, {"flags", category.flags}}, classes);
  }
  const std::string payments = Element("list", {{"attr", "PAYING"}},
                                       Element("i", {{"val", 1}, {"acron", "CASH__"}, {"name", "Cash"}}) +
                                           Element("i", {{"val", 2}, {"acron", "CARD__"}, {"name", "Card"}}) +
                                           Element("i", {{"val", 3}, {"acron", "PHONE_"}, {"name", "Phone"}}));
  return Element(
      "d", {},
      Element("header", {{"attrLabel", kNameAttribute}}) + Element("objects", {}, categories) + definitions + payments);
}

// --- The catalogue

// The last is what the program starts with.
constexpr struct {
  const char* name;
  uint32_t route, casing;
  uint32_t nightRoute, nightCasing;
} kRouteColors[] = {
    {"Green", 0x4CAF6E, 0x25703F, 0x3A8756, 0x1D4F30},  {"Red", 0xE0605A, 0x98302C, 0xB04A46, 0x6A2422},
    {"Yellow", 0xF5D24A, 0xA07F14, 0xC0A43A, 0x6E5810}, {"Orange", 0xF08A3C, 0xA85414, 0xBC6C30, 0x733A10},
    {"Violet", 0x9A6AD8, 0x5C3496, 0x7C56AE, 0x442870}, {"Blue", 0x4A86E8, 0x234F9E, 0x4276CC, 0x1C3C78},
};

std::string RouteColors(const char* time, uint32_t route, uint32_t casing) {
  const std::string inside = HexColor(route);
  const std::string edge = HexColor(casing);
  const std::string white = HexColor(0xFFFFFF);
  return Element("rc_pres", {{"time", time},
                             {"subInnerColor", inside},
                             {"subEdgeColor", edge},
                             {"innerColor", inside},
                             {"edgeColor", edge},
                             {"arrowColor", white},
                             {"arrowBorderColor", edge},
                             {"textColor", edge},
                             {"routeLinkColor", edge},
                             {"routeDirArrowColor", white}});
}

// The night sections say what becomes of colours that only charts know: darker areas and lines, lighter texts.
std::string Parameters() {
  std::string out;
  out += Element("colors", {{"DayColorBkg", Swapped(demo::kGroundColour)}, {"NightColorBkg", Swapped(kNightGround)}});
  out += Element("view_texts",
                 {{"DayTextColorBkg", Swapped(demo::kGroundColour)}, {"NightTextColorBkg", Swapped(kNightGround)}});
  out += Element("hls_night_area", {{"Hue", 0}, {"Lum", "-0.81"}, {"Sat", "0.3"}});
  out += Element("hls_night_line", {{"Hue", 0}, {"Lum", "-0.7"}, {"Sat", "0.6"}});
  out += Element("hls_night_text", {{"Hue", 0}, {"Lum", "0.75"}, {"Sat", "0.5"}});
  out += Element("hls_night_text_back", {{"Hue", 0}, {"Lum", "-0.2"}, {"Sat", "0.8"}});
  // Streets have about their true width close up, and from far away the great roads don't hide the land.
  out += Element("view_roads_scales", {{"ScaleStartBroaden", 30000},
                                       {"ScaleStopBroaden", 3000},
                                       {"CoeffBroaden", 3},
                                       {"ScaleStartReduce", 50000},
                                       {"ScaleStopReduce", 1000000},
                                       {"CoeffReduce", "0.4"}});
  out += Element("horizont3dLines", {{"ScreenPart", 1}});  // roads don't end before the land does
  out += "<view_scales";
  int step = 0;
  for (const int scale : {800, 1500, 3000, 5000, 10000, 20000, 50000, 100000, 150000, 250000, 300000, 500000, 750000,
                          1500000, 3000000, 5000000, 10000000, 20000000, 30000000}) {
    out += " Scale" + std::to_string(++step) + "=\"" + std::to_string(scale) + '"';
  }
  out += "/>\n";
  out += Element("view_pitches", {{"Pitch1", 20}, {"Pitch2", 35}, {"Pitch3", 45}, {"Pitch4", 55}, {"Pitch5", 65}});
  std::string routes;
  for (const auto& colors : kRouteColors) {
    routes += Element("route_pres", {}, colors.name) + RouteColors("day", colors.route, colors.casing) +
              RouteColors("night", colors.nightRoute, colors.nightCasing);
  }
  return out + Element("route_presentations", {}, routes);
}

}  // namespace

bool WriteResources() {
  std::vector<ZipMember> members;
  std::string catalog;
  const auto add = [&](const char* kind, std::string_view topic, const std::string& xml) {
    const std::string file = std::string(topic) + "_" + kind + ".xml";
    catalog += Element(kind, {{"Topic", topic}, {"FileName", file}});
    members.push_back({file, XmlBytes(xml)});
  };
  add("presentation", "TrMap", MapStyles());
  add("dictionary", "TrMap", MapDictionary());
  for (const ObjectTopic& topic : kObjectTopics) {
    add("presentation", topic.name, TopicStyles(topic));
    add("dictionary", topic.name, TopicDictionary(topic));
  }
  members.push_back({"ResCatalog.xml", XmlBytes(Element("r", {}, catalog + Parameters()))});
  return WriteZip(ProgramPath(u"Resources.rsr"), members);
}
