// How a cell loads itself and its children from a layout of the skin.
#include <algorithm>

#include "TrUtils/text/Format.h"
#include "skin/TrResources.h"
#include "skin/XmlElement.h"
#include "skin/cells/CellRegistry.h"
#include "skin/cells/LayoutLoadScope.h"

SizeSpec ParseSizeSpec(std::u16string_view text) {
  const double number = std::clamp(WcsToDoubleEx(text), -1e9, 1e9);
  if (text.ends_with(u'%')) return {SizeSpec::Unit::kOfParent, static_cast<float>(number * 0.01)};
  if (text.ends_with(u'#')) return {SizeSpec::Unit::kOfRoot, static_cast<float>(number * 0.01)};
  return {SizeSpec::Unit::kPixels, static_cast<float>(number)};
}

bool LayoutCell::LoadLayout(std::u16string_view name) {
  TrResources& resources = GetSkinResources();
  const std::shared_ptr<XmlDoc> doc = resources.FindNode(u"layout", name);
  if (!doc) return false;
  const int32_t position = doc->Current();
  const bool loaded = resources.OpenNode(u"layout", name) && LoadFromXml(*doc);
  doc->SetPos(position);
  return loaded;
}

bool LayoutCell::LoadFromXml(XmlDoc& doc) {
  const LayoutLoadScope scope(&doc, doc.Current());
  if (scope.IsRing() || !LayoutLoadScope::CountElement()) return false;
  laidOut_ = refreshed_ = false;
  if (const std::u16string_view ref = doc.GetAttr(u"ref"); !ref.empty() && !LoadLayout(ref)) return false;
  name_ = doc.GetAttr(u"name");
  className_ = std::u16string(doc.GetAttr(u"class", className_));
  SetSizeSpecs(ParseSizeSpec(doc.GetAttr(u"width", u"100%")), ParseSizeSpec(doc.GetAttr(u"height", u"100%")));
  LoadChildren(doc);
  return true;
}

void LayoutCell::LoadChildren(XmlDoc& doc) {
  const std::u16string_view tag = doc.FirstChildTag();
  const CellMaker make = FindCellMaker(tag);
  if (!make) return;
  const XmlElement own(doc.Tree(), doc.Current());
  for (const XmlElement element : own.Children(tag)) {
    doc.SetPos(element.Node());
    if (!LoadChild(make(GetHost(), this), doc)) break;
  }
  doc.SetPos(own.Node());
}

bool LayoutCell::LoadChild(CellPtr child, XmlDoc& doc) {
  if (!LayoutLoadScope::HasRoom()) return false;
  child->LoadFromXml(doc);  // A child that fails to load is kept, with what it has loaded so far.
  AppendChild(std::move(child));
  return true;
}
