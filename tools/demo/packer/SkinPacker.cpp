#include "packer/SkinPacker.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <set>
#include <sstream>
#include <stdexcept>

#include "packer/Layouts.h"
#include "packer/Patterns.h"
#include "packer/XmlText.h"

namespace {

using Nodes = std::vector<SkinNode>;

constexpr size_t kLayoutsPerDocument = 60;  // A document holds at most 65,535 attributes.
constexpr double kIconUnits = 28;

Nodes WithTag(const Nodes& nodes, std::string_view tag) {
  Nodes found;
  std::ranges::copy_if(nodes, std::back_inserter(found), [tag](const SkinNode& node) { return node.tag == tag; });
  return found;
}

SkinNode* FindNamed(Nodes& nodes, std::string_view tag, const std::string& name) {
  const auto found =
      std::ranges::find_if(nodes, [&](SkinNode& node) { return node.tag == tag && node.Get("name") == name; });
  return found != nodes.end() ? &*found : nullptr;
}

// Returns the first element of each name, and reports the duplicates.
Nodes Definitions(const Nodes& nodes, std::string_view tag) {
  std::map<std::string, std::string> files;
  Nodes found;
  for (const SkinNode& node : WithTag(nodes, tag)) {
    const auto [first, isNew] = files.emplace(node.Get("name"), node.file);
    if (isNew) {
      found.push_back(node);
    } else {
      std::fprintf(stderr, "%s: %s %s is already in %s\n", node.file.c_str(), node.tag.c_str(), first->first.c_str(),
                   first->second.c_str());
    }
  }
  return found;
}

void AddDocument(Pack& pack, const std::string& name, Nodes elements) {
  pack.push_back({name + ".xml", XmlBytes(SkinNode{"skin", {}, std::move(elements)}.ToXml())});
}

// ---- Texts

// A new language lacks hundreds of texts, so all of them are named before the build fails.
void CheckTranslations(const Nodes& texts, const Nodes& keywords, const std::string& language) {
  size_t missing = 0;
  for (const Nodes* sources : {&texts, &keywords}) {
    for (const SkinNode& source : *sources) {
      if (source.Has(language)) continue;
      std::fprintf(stderr, "%s: %s %s has no text in \"%s\"\n", source.file.c_str(), source.tag.c_str(),
                   source.Get("name").c_str(), language.c_str());
      ++missing;
    }
  }
  if (missing != 0) throw std::runtime_error(std::to_string(missing) + " texts are missing in \"" + language + '"');
}

SkinNode Translated(const SkinNode& source, const std::string& language, std::string tag, const char* key) {
  return {std::move(tag), {{key, source.Get("name")}, {"value", source.Get(language)}}};
}

// Published keys get an empty text in the tables, so that a cell shows nothing until the program has set its text.
std::set<std::string> PublishedKeys(const Nodes& skin) {
  std::set<std::string> keys;
  for (const SkinNode& list : WithTag(skin, "published")) {
    std::istringstream names(list.Get("names"));
    for (std::string name; names >> name;) keys.insert(name);
  }
  return keys;
}

void AddLanguages(Pack& pack, const Nodes& skin) {
  const Nodes texts = Definitions(skin, "text"), keywords = Definitions(skin, "keywords");
  const std::set<std::string> published = PublishedKeys(skin);
  for (const SkinNode& language : WithTag(skin, "language")) {
    const std::string code = language.Get("name");
    CheckTranslations(texts, keywords, code);
    const std::string id = std::to_string(code.at(0) << 8 | code.at(1));
    SkinNode table{"table", {{"langid", id}}}, tags{"poitags", {{"topic", "GeneralPOI"}}};
    for (const std::string& key : published) table.children.push_back({"string", {{"name", key}, {"value", ""}}});
    for (const SkinNode& text : texts) table.children.push_back(Translated(text, code, "string", "name"));
    for (const SkinNode& words : keywords) tags.children.push_back(Translated(words, code, "tag", "acron"));
    const SkinNode record{"langname", {{"id", id}, {"name", code}, {"tip", language.Get("tip")}, {"sname", code}}};
    AddDocument(pack, "general/lang_" + code, {record, {"stringtable", {}, {table}}, tags});
  }
}

// ---- Menus

// Lists of one tag and name become one list, and so do the lists inside them.
void MergeInto(Nodes& lists, const SkinNode& list) {
  SkinNode* known = list.children.empty() ? nullptr : FindNamed(lists, list.tag, list.Get("name"));
  if (!known) return lists.push_back(list);
  for (const SkinNode& child : list.children) MergeInto(known->children, child);
}

// A '#' in the name of a menu's layout stands for the number of its items.
void CountItems(SkinNode& menu) {
  SkinNode *props = FindNamed(menu.children, "props", ""), *items = FindNamed(menu.children, "items", "");
  std::string layout = props ? props->Get("layout") : "";
  if (const size_t mark = layout.find('#'); mark != layout.npos) {
    props->Set("layout", layout.replace(mark, 1, std::to_string(items ? items->children.size() : 0)));
  }
}

void AddMenus(Pack& pack, const Nodes& skin) {
  Nodes elements = {{"menu", {{"name", "marker"}}}};
  for (const char* tag : {"itemlist", "menulist", "panelcontroller"}) {
    for (const SkinNode& list : WithTag(skin, tag)) MergeInto(elements, list);
  }
  for (const char* tag : {"menu", "Keyboard", "controlbuttons"}) {
    for (SkinNode& element : Definitions(skin, tag)) {
      CountItems(element);
      elements.push_back(std::move(element));
    }
  }
  AddDocument(pack, "general/menus", std::move(elements));
}

// ---- Layouts

void AddLayouts(Pack& pack, const Nodes& skin, const SkinNode& screen) {
  const Nodes layouts = Definitions(skin, "layout");
  for (size_t first = 0; first < layouts.size(); first += kLayoutsPerDocument) {
    Nodes elements;
    for (size_t i = first; i < std::min(first + kLayoutsPerDocument, layouts.size()); ++i) {
      elements.push_back(FinishLayout(layouts[i], screen));
    }
    const std::string number = std::to_string(first / kLayoutsPerDocument + 1);
    AddDocument(pack, "general/screens_" + screen.Get("name") + number, std::move(elements));
  }
}

// ---- Style classes

// "$name" is a colour of the theme; anything else stands for itself.
std::string ThemeColor(Nodes& colors, const SkinNode& user, const std::string& value, const std::string& palette) {
  if (!value.starts_with('$')) return value;
  const SkinNode* color = FindNamed(colors, "color", value.substr(1));
  if (!color) user.Fail("there is no colour " + value);
  return color->Get(palette, color->Get("day"));
}

SkinNode Overlaid(SkinNode base, const SkinNode& top) {
  for (const auto& [name, value] : top.attributes) base.Set(name, value);
  for (const SkinNode& variant : top.children) {
    SkinNode* inherited = FindNamed(base.children, variant.tag, "");
    if (inherited) *inherited = Overlaid(*inherited, variant);
    if (!inherited) base.children.push_back(variant);
  }
  return base;
}

SkinNode WithInherited(Nodes& classes, SkinNode style, size_t depth = 0) {
  if (!style.Has("like")) return style;
  const SkinNode* base = FindNamed(classes, "class", style.Take("like"));
  if (!base || depth > classes.size()) style.Fail("is like a class that doesn't exist");
  return Overlaid(WithInherited(classes, *base, depth + 1), style);
}

// Returns every style class, and every variant of one as a class of its own.
Nodes FlatClasses(const Nodes& skin) {
  Nodes classes = Definitions(skin, "class"), flat;
  for (const SkinNode& source : classes) {
    SkinNode style = WithInherited(classes, source);
    const Nodes variants = std::exchange(style.children, {});
    flat.push_back(style);
    for (const SkinNode& variant : variants) {
      flat.push_back(Overlaid(style, variant));
      flat.back().Set("name", style.Get("name") + "_" + variant.tag);
    }
  }
  return flat;
}

std::string Scaled(const std::string& number, const std::string& factor) {
  const double value = std::stod(number);
  return std::to_string(value == 0 ? 0 : std::max(std::lround(value * std::stod(factor)), 1L));
}

SkinNode MakePalette(const std::string& name, Nodes classes, Nodes colors, const SkinNode& size) {
  for (SkinNode& style : classes) {
    std::erase_if(style.attributes, [](const auto& attribute) { return attribute.second.empty(); });
    for (auto& [attribute, value] : style.attributes) {
      value = ThemeColor(colors, style, value, name);
      const bool isLength = attribute == "padding" || attribute == "margins" || attribute == "border";
      if (isLength && value.ends_with('u')) value = Scaled(value, size.Get("unit"));
      if (attribute == "fontsize") value = Scaled(value, size.Get("fonts", "1"));
    }
  }
  return {"palette", {{"name", name}}, std::move(classes)};
}

// ---- Icons

std::string IconSvg(const SkinNode& icon) {
  if (icon.Has("file")) return ReadDrawing(icon.Get("file"));
  SkinNode svg{"svg",
               {{"xmlns", "http://www.w3.org/2000/svg"},
                {"viewBox", "0 0 24 24"},
                {"fill", "none"},
                {"stroke", "currentColor"},
                {"stroke-width", "1.8"},
                {"stroke-linecap", "round"},
                {"stroke-linejoin", "round"}},
               icon.children};
  if (icon.Has("solid")) svg.children.push_back({"path", {{"d", icon.Get("solid")}, {"fill", "currentColor"}}});
  if (icon.Has("d")) svg.children.push_back({"path", {{"d", icon.Get("d")}}});
  return svg.ToXml();
}

// Answers the palette that lists the icons, so that "@name" finds each in the folder of the screen's size.
SkinNode AddIcons(Pack& pack, Nodes icons, Nodes colors, const SkinNode& size) {
  SkinNode listed{"palette", {{"name", "default"}}};
  for (const SkinNode& source : icons) {
    const SkinNode* like = FindNamed(icons, "icon", source.Get("like", "?"));
    if (source.Has("like") && !like) source.Fail("is like an icon that doesn't exist");
    const SkinNode icon = like ? Overlaid(*like, source) : source;
    const int pixels = std::stoi(Scaled(icon.Get("size", std::to_string(kIconUnits)), size.Get("unit")));
    const std::string color = ThemeColor(colors, icon, icon.Get("color", "$icon"), "day");
    SvgPicture picture(pixels, pixels);
    picture.Paint(IconSvg(icon), static_cast<uint32_t>(std::stoul(color.substr(1), nullptr, 16)));
    AddImage(pack, size.Get("name") + "/" + icon.Get("name"), picture);
    if (!source.Has("panel")) listed.children.push_back({"image", {{"name", icon.Get("name")}}});
  }
  return listed;
}

// The program reads only the folder that suits its screen, so each size has style classes of its own.
void AddLooks(Pack& pack, const Nodes& skin) {
  const Nodes classes = FlatClasses(skin), colors = Definitions(skin, "color"), icons = Definitions(skin, "icon");
  for (const SkinNode& size : WithTag(skin, "size")) {
    AddDocument(pack, size.Get("name") + "/layouts",
                {{"layout", {{"name", "marker"}}},
                 MakePalette("day", classes, colors, size),
                 MakePalette("night", classes, colors, size),
                 AddIcons(pack, icons, colors, size)});
  }
}

void CheckTopLevel(const Nodes& skin) {
  constexpr std::string_view kTags[] = {
      "language",       "published", "text",  "keywords", "itemlist", "menulist", "panelcontroller", "menu", "Keyboard",
      "controlbuttons", "layout",    "color", "class",    "icon",     "size",     "orientation"};
  for (const SkinNode& node : skin) {
    if (std::ranges::count(kTags, node.tag) == 0) node.Fail("can't stand at the top of a file");
  }
}

}  // namespace

void AddSkin(Pack& pack) {
  const Nodes sources = ReadSkinFolder("skin");
  Nodes skin;
  for (const SkinNode& screen : WithTag(sources, "orientation")) {
    skin = Patterns(sources, screen.Get("name")).Expand(sources);
    CheckTopLevel(skin);
    AddLayouts(pack, skin, screen);
  }
  AddLanguages(pack, skin);
  AddMenus(pack, skin);
  AddLooks(pack, skin);
}
