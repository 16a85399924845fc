#include "device/MakeResources.h"

#include "ObjectClasses.h"
#include "TrUtils/files/Paths.h"
#include "packer/Patterns.h"
#include "packer/XmlText.h"
#include "packer/ZipWriter.h"

namespace {

// The styles and dictionaries of places and signs are generated from their classes. Everything else is XML in
// skin/catalog.

// Returns the presentation of a topic. An icon stands on its point, and the name is written below it.
std::string TopicStyles(const ObjectTopic& topic, const std::string& defaults) {
  const int margin = topic.name == std::string_view("AdvDinPoi") ? 3 : 0;  // Advertised names get a frame.
  // The text of a sign, a camera or a report is also its distance in the panel of the warnings, to be read at a glance.
  const bool warns = topic.name == std::string_view("TrafficSign") || topic.name == std::string_view("Radars") ||
                     topic.name == std::string_view("DinPoi");
  const std::string name = Element("txt", {{"AttrTxt", kNameAttribute},
                                           {"Align", 1},
                                           {"ShtTxtY", 1 + margin},
                                           {"Marg", margin},
                                           {"SizeTxt", warns ? 7 : 4},
                                           {"Bold", int{warns}}});
  constexpr uint32_t kCarsClosestScale = 8000, kCarsWidestScale = 30000;  // in a town
  std::string objects;
  for (const ObjectCategory& category : topic.categories) {
    for (const ObjectClass& c : category.classes) {
      const std::string icon = Element("pict", {{"PictName", IconFile(category, c)}});
      // The names of streets count for more on the map that follows the car, so only great places have names there.
      const uint32_t nameScale =
          c.iconScale > kCarsWidestScale ? c.iconScale / 2 : std::min(c.iconScale / 2, kCarsClosestScale);
      objects +=
          Element("obj", {{"CodeObj", c.code}},
                  Element("var", {{"SclMin", 0}, {"SclMax", nameScale}}, Element("s", {}, icon + name)) +
                      Element("var", {{"SclMin", nameScale + 1}, {"SclMax", c.iconScale}}, Element("s", {}, icon)));
    }
  }
  return Element("p", {}, defaults + objects);
}

std::string TopicDictionary(const ObjectTopic& topic) {
  std::string attributes;
  std::string definitions;
  for (const ObjectAttribute& attribute : kObjectAttributes) {
    // The place editor offers every attribute that a class lists, so places don't list those of signs and cameras.
    constexpr uint16_t kFirstSignAttribute = 1700;
    const bool isOfRoads = attribute.code < kNameAttribute || attribute.code >= kFirstSignAttribute;
    if (!isOfRoads || std::string_view(topic.name) != "GeneralPOI") {
      const bool isList = attribute.type == ObjectAttribute::kList;
      attributes += isList ? Element("attr", {{"acron", attribute.acronym}, {"vals", "1,2,3"}})
                           : Element("attr", {{"acron", attribute.acronym}});
    }
    definitions +=
        Element("attrDef",
                {{"code", attribute.code}, {"acron", attribute.acronym}, {"type", static_cast<int>(attribute.type)}});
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

}  // namespace

bool WriteResources() {
  std::vector<ZipMember> members;
  std::string catalog;
  const auto add = [&](const char* kind, std::string_view topic, const std::string& xml) {
    const std::string file = std::string(topic) + "_" + kind + ".xml";
    catalog += Element(kind, {{"Topic", topic}, {"FileName", file}});
    members.push_back({file, XmlBytes(xml)});
  };
  const std::vector<SkinNode> sources = ReadSkinFolder("catalog");
  const Patterns patterns(sources, "");
  std::string parameters;
  for (SkinNode& element : patterns.Expand(sources)) {
    if (element.Has("Topic")) {
      const std::string topic = element.Take("Topic");
      add(element.tag.c_str(), topic, element.ToXml());
    } else {
      parameters += element.ToXml();
    }
  }
  const std::string defaults = patterns.Expand({{"Defaults"}}).at(0).ToXml();
  for (const ObjectTopic& topic : kObjectTopics) {
    add("presentation", topic.name, TopicStyles(topic, defaults));
    add("dictionary", topic.name, TopicDictionary(topic));
  }
  members.push_back({"ResCatalog.xml", XmlBytes(Element("r", {}, catalog + parameters))});
  return WriteZip(ProgramPath(u"Resources.rsr"), members);
}
