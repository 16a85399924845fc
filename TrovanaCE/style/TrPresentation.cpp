#include "style/TrPresentation.h"

#include <algorithm>

#include "TrUtils/text/Strings.h"

namespace {

// The attributes of an element. What is absent leaves the value as it was.
class Attributes {
public:
  Attributes(const XmlTree& tree, int32_t element) : tree_(tree), element_(element) {}

  bool Read(std::u16string_view name, std::u16string_view& text) const {
    const int32_t node = tree_.FindAttr(element_, name);
    if (node != XmlTree::kNone) text = tree_.Value(node);
    return node != XmlTree::kNone;
  }
  template <class Number>
  bool Read(std::u16string_view name, Number& number) const {
    std::u16string_view text;
    const bool found = Read(name, text);
    if (found) number = static_cast<Number>(WcsToInt(text));
    return found;
  }
  // Files have red first.
  void ReadColor(std::u16string_view name, uint32_t& color) const {
    std::u16string_view text;
    if (!Read(name, text)) return;
    const uint32_t value = WcsHexToUInt(text);
    color = (value & 0xFF00FF00) | (value >> 16 & 0xFF) | (value & 0xFF) << 16;
  }
  void ReadColors(StyleColors& day, StyleColors& night) const {
    ReadColor(u"ColorBkg", day.background);
    ReadColor(u"ColorFor", day.foreground);
    ReadColor(u"ColorBkgNight", night.background);
    ReadColor(u"ColorForNight", night.foreground);
  }

private:
  const XmlTree& tree_;
  int32_t element_;
};

void Apply(const Attributes& from, SymbolStyle& style) {
  from.Read(u"FontMrk", style.font);
  from.Read(u"SizeMrk", style.size);
  from.Read(u"CodeMrk", style.symbol);
  from.Read(u"ShtMrkX", style.offset.x);
  from.Read(u"ShtMrkY", style.offset.y);
  from.Read(u"Marg", style.margin);
  from.ReadColors(style.colors, style.nightColors);
}

void Apply(const Attributes& from, IconStyle& style) {
  from.Read(u"PictName", style.name);
  from.Read(u"ShtMrkX", style.offset.x);
  from.Read(u"ShtMrkY", style.offset.y);
  from.Read(u"Marg", style.margin);
}

void Apply(const Attributes& from, TextStyle& style) {
  from.Read(u"FontTxt", style.font);
  from.Read(u"SizeTxt", style.size);
  from.Read(u"Bold", style.fontStyle.bold);
  from.Read(u"Ital", style.fontStyle.italic);
  from.Read(u"Underl", style.fontStyle.underline);
  from.Read(u"ShtTxtX", style.offset.x);
  from.Read(u"ShtTxtY", style.offset.y);
  from.Read(u"Align", style.placement);
  from.Read(u"Marg", style.margin);
  from.Read(u"Str", style.text);
  from.Read(u"AttrTxt", style.attribute);
  from.ReadColors(style.colors, style.nightColors);
}

void Apply(const Attributes& from, LineStyle& style) {
  from.Read(u"LineType", style.type);
  from.Read(u"Width", style.width);
  from.Read(u"DrawPrior", style.drawPriority);
  from.Read(u"Texture", style.texture);
  from.Read(u"TextureMip", style.textureMip);
  from.Read(u"TextureBkg", style.textureBackground);
  from.Read(u"TextureMipBkg", style.textureMipBackground);
  from.ReadColors(style.colors, style.nightColors);
  std::u16string_view factor;
  if (from.Read(u"ColorSpeedCoeff", factor)) style.speedColorFactor = WcsToDouble(factor);
}

void Apply(const Attributes& from, FillStyle& style) {
  from.Read(u"Texture", style.texture);
  from.Read(u"TextureMip", style.textureMip);
  from.ReadColor(u"ColorFor", style.color);
}

template <class Record>
Record Applied(Record style, const Attributes& from) {
  Apply(from, style);
  return style;
}

// Every element of the tree, whatever it lies in.
template <class Visit>
void ForEachElement(const XmlTree& tree, Visit visit) {
  const int32_t count = static_cast<int32_t>(tree.Count());
  for (int32_t element = 0; element < count;) {
    visit(element);
    int32_t last = element;
    while (tree.NextAttr(last) != XmlTree::kNone) last = tree.NextAttr(last);
    element = last + 1;
  }
}

}  // namespace

// What styles start from. These values are what files rely on that leave something out.
struct TrPresentation::Defaults {
  explicit Defaults(const Attributes& from) {
    constexpr StyleColors kColors{0xFFFFFF, 0};
    constexpr int32_t kMargin = 4;
    symbol.size = 20;
    symbol.margin = icon.margin = text.margin = kMargin;
    symbol.colors = symbol.nightColors = text.colors = text.nightColors = line.colors = line.nightColors = kColors;
    text.font = {};
    text.size = 20;
    text.placement = 0;
    line.width = 6;
    line.overviewScale = 500000;

    Apply(from, symbol);
    Apply(from, icon);
    Apply(from, text);
    Apply(from, line);
    from.ReadColor(u"ColorFor", fill.color);
    from.Read(u"Angle", symbol.angleDeg);
    from.Read(u"Angle", text.angleDeg);
    from.Read(u"ScaleRoadOverview", line.overviewScale);
    // These belong to single styles.
    icon.name = text.text = {};
    line.type = 1;
  }

  SymbolStyle symbol;
  IconStyle icon;
  TextStyle text;
  LineStyle line;
  FillStyle fill;
};

bool TrPresentation::ParseText(std::u16string_view text) {
  if (!tree_.ParseText(text, u"XML") || !tree_.Compact()) return false;
  int32_t defaultsElement = kNone;
  std::vector<int32_t> objects;
  ForEachElement(tree_, [&](int32_t element) {
    const std::u16string_view tag = tree_.TagName(element);
    if (tag == u"defaults" && defaultsElement == kNone) defaultsElement = element;
    if (tag == u"obj" && tree_.FindAttr(element, u"CodeObj") != kNone) objects.push_back(element);
  });
  const Attributes attributes(tree_, defaultsElement);
  attributes.Read(u"CodeObj", defaultCode_);
  defaultCode_ &= 0xFFFF;
  const Defaults defaults(attributes);
  for (const int32_t element : objects) objects_.push_back(ReadObject(element, defaults));
  std::stable_sort(objects_.begin(), objects_.end(), [](const Object& a, const Object& b) { return a.code < b.code; });
  return defaultsElement != kNone && scaleMin_ != 0xFFFFFFFF && scaleMax_ != 0;
}

TrPresentation::Object TrPresentation::ReadObject(int32_t element, Defaults defaults) {
  Object object;
  const Attributes attributes(tree_, element);
  attributes.Read(u"CodeObj", object.code);
  attributes.Read(u"prior", object.priority);
  int32_t child = tree_.FirstChild(element);
  // The first child says what the object's symbols and texts have in common.
  Apply(Attributes(tree_, child), defaults.symbol);
  Apply(Attributes(tree_, child), defaults.text);
  if (tree_.TagName(child) == u"par") child = tree_.NextSibling(child);
  for (; child != kNone; child = tree_.NextSibling(child)) {
    object.variants.push_back(ReadVariant(child, defaults));
    object.scaleMax = std::max(object.scaleMax, object.variants.back().scaleMax);
  }
  return object;
}

TrPresentation::Variant TrPresentation::ReadVariant(int32_t element, const Defaults& defaults) {
  Variant variant;
  uint32_t scaleMin = 0;
  uint32_t scaleMax = 0xFFFFFFFF;
  const Attributes attributes(tree_, element);
  const bool hasMin = attributes.Read(u"SclMin", scaleMin);
  const bool hasMax = attributes.Read(u"SclMax", scaleMax);
  if (hasMin && hasMax) {
    variant.scaleMin = scaleMin;
    variant.scaleMax = scaleMax;
  }
  scaleMin_ = std::min(scaleMin_, scaleMin);
  scaleMax_ = std::max(scaleMax_, scaleMax);
  for (int32_t attr = element; attr != kNone; attr = tree_.NextAttr(attr)) {
    if (tree_.AttrName(attr).starts_with(u"AttrCond")) variant.condition = WcsToInt(tree_.Value(attr));
  }

  const int32_t group = tree_.FirstChild(element);
  variant.hasGroup = group != kNone;
  for (int32_t style = tree_.FirstChild(group); style != kNone; style = tree_.NextSibling(style)) {
    const Attributes own(tree_, style);
    const std::u16string_view tag = tree_.TagName(style);
    if (tag == u"mrk") variant.styles.emplace_back(Applied(defaults.symbol, own));
    if (tag == u"pict") variant.styles.emplace_back(Applied(defaults.icon, own));
    if (tag == u"txt") variant.styles.emplace_back(Applied(defaults.text, own));
    if (tag == u"line") variant.styles.emplace_back(Applied(defaults.line, own));
    if (tag == u"area") variant.styles.emplace_back(Applied(defaults.fill, own));
  }
  return variant;
}

int32_t TrPresentation::FindObj(uint32_t scale, uint32_t code) const {
  if (scale != kAnyScale && (scale < scaleMin_ || scale > scaleMax_)) return kNone;
  const auto found = std::partition_point(objects_.begin(), objects_.end(),
                                          [code](const Object& object) { return object.code < code; });
  return found != objects_.end() && found->code == code ? static_cast<int32_t>(found - objects_.begin()) : kNone;
}

TrPresentation::Variant* TrPresentation::SelectByScale(int32_t object, uint32_t scale) {
  if (static_cast<uint32_t>(object) >= objects_.size()) return nullptr;
  for (Variant& variant : objects_[object].variants) {
    const bool fits = scale == kAnyScale || (variant.scaleMin <= scale && scale <= variant.scaleMax);
    if (fits) return variant.hasGroup ? &variant : nullptr;
  }
  return nullptr;
}

void TrPresentation::ResetStyles() {
  for (Object& object : objects_) {
    for (Variant& variant : object.variants) {
      for (Style& style : variant.styles) {
        if (IconStyle* icon = std::get_if<IconStyle>(&style)) icon->imageId = IconStyle::kNotLookedUp;
      }
    }
  }
}
