#include "skin/cells/Palettes.h"

#include "core/TrApp.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/XmlElement.h"
#include "skin/cells/LayoutStyles.h"

namespace {

std::shared_ptr<XmlDoc> FindPaletteDocument() { return GetSkinResources().FindNode(u"layout", u"marker"); }

XmlElement FindNamed(const XmlDoc& doc, std::u16string_view tag, std::u16string_view name) {
  return XmlElement(doc.Tree(), doc.Tree().Root()).Child(tag, u"name", name);
}

std::u16string_view DayOrNight() { return GetApp().IsNightPalette() ? u"night" : u"day"; }

}  // namespace

void LoadPalettes() {
  const std::shared_ptr<XmlDoc> doc = FindPaletteDocument();
  if (!doc) return;
  XmlElement palette = FindNamed(*doc, u"palette", DayOrNight());
  if (!palette) palette = FindNamed(*doc, u"palette", u"default");
  if (!palette) return;
  LayoutStyles::Clear();
  for (const XmlElement element : palette.Children(u"class")) {
    if (element.Attr(u"name").empty()) continue;
    doc->SetPos(element.Node());
    CellStyle style;
    style.Load(doc->Attributes());
    LayoutStyles::Register(element.Attr(u"name"), style);
  }
}

void ApplyPalette(std::u16string_view name) {
  TrResources& resources = GetSkinResources();
  if (resources.Peek(u"@curpalette", u"") == name) return;
  resources.SetString(u"curpalette", name);
  const std::shared_ptr<XmlDoc> doc = FindPaletteDocument();
  const XmlElement palette = doc ? FindNamed(*doc, u"palette", u"default") : XmlElement();
  if (!palette) return;
  for (const XmlElement image : palette.Children(u"image")) {
    resources.SetString(image.Attr(u"name"), std::u16string(name).append(u":").append(image.Attr(u"name")));
  }
  LoadPalettes();
}

void LoadItemLists() {
  const std::shared_ptr<XmlDoc> doc = FindPaletteDocument();
  if (!doc) return;
  XmlElement list =
      FindNamed(*doc, u"itemlist", std::u16string(GetOrientationName()).append(u"_").append(DayOrNight()));
  if (!list) list = FindNamed(*doc, u"itemlist", GetOrientationName());
  for (const XmlElement item : list.Children(u"item")) {
    const std::u16string_view key = item.Attr(u"name"), text = item.Attr(u"val");
    if (!key.empty() && !text.empty()) GetSkinResources().SetString(key, text);
  }
}
