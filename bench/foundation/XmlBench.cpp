// An XML document of 60,000 nodes, which is nearly what a tree holds: parsing against pugixml on the same text, loading
// the cache file against parsing, and look-ups in the index.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <pugixml.hpp>
#include <string>

#include "Bench.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/xml/XmlTree.h"
#include "tests/support/TempDevice.h"

namespace {

constexpr int kLayouts = 1250;

// Layouts of a skin, written as people write them.
std::u16string MakeSkin() {
  static constexpr const char16_t* kTags[] = {u"ImageLabel", u"VerticalPanel", u"Button", u"EditBox"};
  std::u16string text = u"\uFEFF<skin>\r\n";
  for (int i = 0; i < kLayouts; ++i) {
    text += FormatWide(u"  <layout name=\"screen_%d\" class=\"main\" width=\"100%%\">\r\n", i);
    for (int j = 0; j < 9; ++j) {
      text +=
          FormatWide(u"    <%s name=\"cell_%d_%d\" class=\"label\" width=\"%d\" height=\"-1\" text=\"@key_%d\"/>\r\n",
                     kTags[j % 4], i, j, j * 13, i % 500);
    }
    text += u"  </layout>\r\n";
  }
  return text + u"</skin>\r\n";
}

const Bench xml([] {
  const TempDevice device;
  const std::u16string text = MakeSkin();
  const auto parse = [&text] {
    XmlTree tree;
    return tree.ParseText(text, u"skin") ? tree.Count() : 0;
  };
  // The two count their nodes in different ways, so the answer is whether the text was accepted.
  Compare(
      "xml_parse", [&] { return parse() > 0; },
      [&text] {
        pugi::xml_document document;
        return bool{document.load_buffer(text.data(), text.size() * 2, pugi::parse_default, pugi::encoding_utf16_le)};
      });

  XmlTree tree;
  tree.ParseText(text, u"skin");
  tree.BuildIndex();
  if (!tree.SaveBinary(u"\\Navi\\skin.bxml")) std::abort();
  const auto load = [] {
    XmlTree loaded;
    return loaded.LoadBinary(u"\\Navi\\skin.bxml") ? loaded.Count() : 0;
  };
  Compare("xml_cache_against_parsing", load, parse);

  constexpr int kLookUps = 1'000'000;
  std::vector<std::u16string> names;
  for (int i = 0; i < kLayouts; ++i) names.push_back(FormatWide(u"screen_%d", i));
  int found = 0;
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < kLookUps; ++i)
    found += tree.FindByPath(u"skin", u"layout", u"name", names[i * 619 % kLayouts]) > 0;
  const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
  std::fprintf(stderr, "xml_find_by_path: %.0f ns each, %d found\n", time.count() / kLookUps, found);
});

}  // namespace
