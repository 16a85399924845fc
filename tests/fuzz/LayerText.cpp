// Any text behind the header of a layer or of a list of bookmarks. What is read fits into an object set, and comes back
// from a file of its own.
#include "mapdata/objects/LayerText.h"
#include "TrUtils/text/CodePage.h"
#include "mapdata/objects/ObjectSetWriter.h"
#include "style/TrDictionary.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TrDictionary* const dictionary = [] {
    auto* made = new TrDictionary;
    made->ParseText(
        u"<d><header attrLabel=\"7\"/><objects><category acron=\"A\" flags=\"0b0\"/></objects>"
        u"<attrDef code=\"1\" acron=\"A\" type=\"1\"/><attrDef code=\"2\" acron=\"B\" type=\"2\"/>"
        u"<attrDef code=\"3\" acron=\"C\" type=\"3\"/><attrDef code=\"6\" acron=\"F\" type=\"6\"/></d>",
        1);
    return made;
  }();
  constexpr std::string_view kHeaders[] = {"", "2|T|65001\n1|", "2|T|1251\n1|", "1|bookmark\n"};
  if (size == 0) return 0;
  const std::string text =
      std::string(kHeaders[data[0] % 4]) + std::string(reinterpret_cast<const char*>(data) + 1, size - 1);

  LayerText layer;
  if (!ReadLayerText(text, u"T", *dictionary, layer) && !ReadBookmarks(text, *dictionary, layer)) return 0;
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (const LayerObject& object : layer.objects) {
    const auto& attributes = object.text.attributes;
    const bool isNamed = !attributes.empty() && attributes[0].code == 7;
    if (!writer.AddObject(object.at, object.text, isNamed ? 0 : -1)) __builtin_trap();
  }
  // An empty list of values goes with the first writing; after that nothing changes any more.
  std::string written = WriteLayerText(u"T", 7, layer.objects);
  for (int pass = 0; pass < 2; ++pass) {
    LayerText again;
    if (!ReadLayerText(written, u"T", *dictionary, again) || again.objects.size() != layer.objects.size())
      __builtin_trap();
    const std::string next = WriteLayerText(u"T", 7, again.objects);
    if (pass == 1 && next != written) __builtin_trap();
    written = next;
  }
  return 0;
}
