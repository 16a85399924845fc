#include "skin/cells/LayoutStyles.h"

#include <algorithm>
#include <map>

#include "TrUtils/NumCast.h"
#include "TrUtils/UiDefaults.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreUtils.h"

namespace {

// No screen needs more, and with this limit no sum of lengths overflows.
constexpr int32_t kMaxLength = 2000;

template <class Value>
struct Keyword {
  std::u16string_view word;
  Value value;
};

constexpr Keyword<int> kAligns[] = {{u"center", kAlignCenter}, {u"right", kAlignRight}};
constexpr Keyword<int> kVerticalAligns[] = {{u"middle", kAlignMiddle}, {u"bottom", kAlignBottom}};
constexpr Keyword<ImageMode> kImageModes[] = {
    {u"scale", ImageMode::kScale}, {u"fill", ImageMode::kFill}, {u"directdraw", ImageMode::kDirect}};
constexpr Keyword<ImageAlign> kImageAligns[] = {{u"top", ImageAlign::kTop},
                                                {u"bottom", ImageAlign::kBottom},
                                                {u"left", ImageAlign::kLeft},
                                                {u"right", ImageAlign::kRight}};

template <class Value, size_t N>
Value ReadKeyword(std::u16string_view text, const Keyword<Value> (&keywords)[N], Value fallback) {
  for (const Keyword<Value>& keyword : keywords) {
    if (SameWord(text, keyword.word)) return keyword.value;
  }
  return fallback;
}

// True when the attribute is there and not empty.
bool ReadColor(const AttrMap& attributes, std::u16string_view name, uint32_t& color) {
  const std::u16string_view text = attributes.GetString(name);
  if (!text.empty()) color = ParseColorHex(text);
  return !text.empty();
}

int32_t ReadLength(const AttrMap& attributes, std::u16string_view name, int32_t fallback = 0) {
  return std::clamp(attributes.ScanInt(name, fallback), -kMaxLength, kMaxLength);
}

int32_t ScaleRadius(int32_t radius) {
  if (radius <= 0) return 0;
  const GraphicsDevice screen = GetGraphicsDevice();
  return std::max(RoundCast<int32_t>(1.0 * radius * std::min(screen.width, screen.height) / UiReferenceSize), 1);
}

void ReadSolidFill(const AttrMap& attributes, CellStyle& style) {
  style.fill = CellStyle::Fill::kSolid;
  style.alpha = attributes.ScanInt(u"alpha", CellStyle::kNoAlpha);
}

void ReadFill(const AttrMap& attributes, CellStyle& style) {
  if (!ReadColor(attributes, u"bgcolor", style.bgColor)) return;
  ReadSolidFill(attributes, style);
  if (!ReadColor(attributes, u"bgcolor2", style.bgColor2)) return;
  // "fillvert" means vertical bands: the colour changes from left to right.
  style.fill = attributes.ScanInt(u"fillvert") == 1 ? CellStyle::Fill::kLeftToRight : CellStyle::Fill::kTopToBottom;
  style.alpha2 = attributes.ScanInt(u"alpha2", style.alpha);
}

void ReadDecoration(const AttrMap& attributes, CellStyle& style) {
  const std::u16string_view letters = attributes.GetString(u"textdecoration");
  const auto has = [letters](char16_t letter) { return letters.find(letter) != letters.npos; };
  style.font = {has(u'B'), has(u'I'), has(u'U'), has(u'W')};
  if (style.font.halo) ReadColor(attributes, u"widetextbg", style.haloColor);
  style.textFit = has(u'S')   ? TextFit::kOneLine
                  : has(u'C') ? TextFit::kEllipsis
                  : has(u'R') ? TextFit::kShrink
                  : has(u'L') ? TextFit::kShrinkAndCut
                              : TextFit::kWrap;
}

void DrawFill(const CellStyle& style, const MapRect& rect, jGraphics& g) {
  const bool opaque = style.alpha == CellStyle::kNoAlpha;
  const int radius = style.roundRadius, first = style.alpha & 0xFFFF, second = style.alpha2 & 0xFFFF;
  switch (style.fill) {
    case CellStyle::Fill::kNone:
      return;
    case CellStyle::Fill::kSolid:
      if (opaque) return g.FillRoundRect(rect, radius, style.bgColor);
      return g.FillRoundRectAlpha(rect, radius, style.bgColor, first);
    case CellStyle::Fill::kLeftToRight:
      if (opaque) return g.FillRoundGradientH(rect, radius, style.bgColor, style.bgColor2);
      return g.FillRoundGradientHAlpha(rect, radius, style.bgColor, style.bgColor2, first, second);
    case CellStyle::Fill::kTopToBottom:
      if (opaque) return g.FillRoundGradientV(rect, radius, style.bgColor, style.bgColor2);
      return g.FillRoundGradientVAlpha(rect, radius, style.bgColor, style.bgColor2, first, second);
  }
}

struct Registry {
  std::map<std::u16string, CellStyle> classes;
  uint32_t changeCount = 0;
  std::u16string key;  // The name of the current lookup is a member so that its buffer is reused.

  const std::u16string& KeyOf(std::u16string_view name, std::u16string_view suffix) {
    for (char16_t& c : key.assign(name).append(suffix)) c = WcharToLower(c);
    return key;
  }
};

Registry& GetRegistry() {
  static Registry registry;
  return registry;
}

}  // namespace

uint32_t ParseColorHex(std::u16string_view text) {
  if (text.size() != 7 || text[0] != u'#') return 0xFFFFFF;
  uint32_t color = 0;
  for (size_t channel = 0; channel < 3; ++channel) {
    uint32_t value = 0xFF;
    ScanEngineW(text.substr(1 + 2 * channel, 2), u"%X", &value);
    color |= (value & 0xFF) << (8 * channel);
  }
  return color;
}

int ParseAlignment(const AttrMap& attributes) {
  return ReadKeyword(attributes.GetString(u"align"), kAligns, 0) |
         ReadKeyword(attributes.GetString(u"valign"), kVerticalAligns, 0);
}

double FontPixels(int32_t fontSize) { return ScaleToScreen(fontSize) * 1.6; }

void CellStyle::Load(const AttrMap& attributes) {
  fill = Fill::kNone;
  if (const CellStyle* base = LayoutStyles::Find(attributes.GetString(u"ref"))) *this = *base;
  ReadFill(attributes, *this);
  borderWidth = ReadLength(attributes, u"border");
  ReadColor(attributes, u"bordercolor", borderColor);
  roundRadius = ScaleRadius(ReadLength(attributes, u"roundrad"));
  alignFlags |= ParseAlignment(attributes);
  bgImage = attributes.GetString(u"bgimage");
  bgImageAlpha = attributes.ScanInt(u"bgimagealpha", 256);
  bgMode = ReadKeyword(attributes.GetString(u"bgmode"), kImageModes, bgMode);
  imageAlign = ReadKeyword(attributes.GetString(u"imagealign"), kImageAligns, imageAlign);
  ReadColor(attributes, u"textcolor", textColor);
  fontSize = ReadLength(attributes, u"fontsize", CellStyle().fontSize);
  ReadColor(attributes, u"selcolor", selColor);
  ReadDecoration(attributes, *this);
  padding = ReadLength(attributes, u"padding");
  margins = ReadLength(attributes, u"margins");
}

CellStyle LookOfAttributes(const AttrMap& attributes) {
  CellStyle look;
  if (ReadColor(attributes, u"bgcolor", look.bgColor)) ReadSolidFill(attributes, look);
  look.borderWidth = attributes.ScanInt(u"border") != 0 ? 1 : 0;
  ReadColor(attributes, u"bordercolor", look.borderColor);
  look.alignFlags = ParseAlignment(attributes);
  const std::u16string_view mode = attributes.GetString(u"bgmode");
  look.bgMode = SameWord(mode, u"scaleex") ? ImageMode::kShrink : ReadKeyword(mode, kImageModes, look.bgMode);
  ReadColor(attributes, u"textcolor", look.textColor);
  look.fontSize = ReadLength(attributes, u"fontsize", look.fontSize);
  return look;
}

void CellStyle::DrawBackground(const MapRect& rect, jGraphics& g) const {
  if (rect.IsEmpty()) return;
  DrawFill(*this, rect, g);
  const int32_t shorterSide = std::min(rect.right - rect.left, rect.bottom - rect.top);
  for (int32_t i = std::min(borderWidth - 1, shorterSide / 2); i >= 0; --i) {
    g.DrawRoundRect({rect.left + i, rect.top + i, rect.right - i, rect.bottom - i}, roundRadius, borderColor);
  }
}

const CellStyle* LayoutStyles::Find(std::u16string_view name, std::u16string_view suffix) {
  if (name.empty()) return nullptr;
  Registry& registry = GetRegistry();
  const auto found = registry.classes.find(registry.KeyOf(name, suffix));
  return found != registry.classes.end() ? &found->second : nullptr;
}

void LayoutStyles::Register(std::u16string_view name, const CellStyle& style) {
  Registry& registry = GetRegistry();
  registry.classes.try_emplace(registry.KeyOf(name, {}), style);
  ++registry.changeCount;
}

void LayoutStyles::Clear() {
  GetRegistry().classes.clear();
  ++GetRegistry().changeCount;
}

uint32_t LayoutStyles::GetChangeCount() { return GetRegistry().changeCount; }
