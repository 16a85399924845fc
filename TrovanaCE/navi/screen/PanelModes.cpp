#include "navi/screen/PanelModes.h"

#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "skin/TrResources.h"

namespace {

constexpr struct {
  std::u16string_view name;
  PanelEntry PanelSet::*entry;
} kTypes[] = {
    {u"ContextMenu", &PanelSet::contextMenu},           {u"JunctionView", &PanelSet::junctionView},
    {u"ButtonsWithRoute", &PanelSet::buttonsWithRoute}, {u"ButtonsNoRoute", &PanelSet::buttonsNoRoute},
    {u"NavWithRoute", &PanelSet::navWithRoute},         {u"NavNoRoute", &PanelSet::navNoRoute},
};

PanelSet ReadPanelSet(XmlDoc& document) {
  PanelSet set;
  for (int32_t i = 0; document.Find(u"panel", i); ++i, document.Leave()) {
    const std::u16string name(document.GetAttr(u"name"));
    for (const auto& type : kTypes) {
      if (name.empty() || !SameWord(type.name, document.GetAttr(u"type"))) continue;
      set.*type.entry = {name, std::u16string(document.GetAttr(u"prefix"))};
    }
  }
  return set;
}

}  // namespace

std::optional<PanelModes> ReadPanelModes(std::u16string_view controller) {
  const std::shared_ptr<XmlDoc> document = GetSkinResources().FindNode(u"menu", u"marker");
  if (!document || !document->Find(u"\\\\panelcontroller:name=" + std::u16string(controller))) return std::nullopt;
  PanelModes modes;
  for (int32_t i = 0; document->Find(u"panellist", i); ++i, document->Leave()) {
    const std::u16string name(document->GetAttr(u"name"));
    if (!name.empty()) modes[name] = ReadPanelSet(*document);
  }
  return modes;
}
