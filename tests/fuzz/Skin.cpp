// Any skin: its layouts load, paint and take taps, and its menus are published, without a crash or a hang.
//
// Random bytes would hardly ever be XML, so each byte is a step in writing a document: open an element, give it an
// attribute, close it.
#include "VmJCore/Graphics/BitmapBytes.h"
#include "VmJCore/Graphics/FontBuilder.h"
#include "VmJCore/Graphics/text/jFontSet.h"
#include "skin/TrResources.h"
#include "skin/cells/KeyboardCells.h"
#include "skin/cells/Palettes.h"
#include "support/TestSkin.h"

namespace {

constexpr std::u16string_view kTags[] = {u"layout name='a'",
                                         u"layout name='b'",
                                         u"palette name='day'",
                                         u"class name='a'",
                                         u"class name='a_sel'",
                                         u"class name='HDOP'",
                                         u"class name='ProgressBar'",
                                         u"class name='compass'",
                                         u"ImageLabel",
                                         u"VerticalPanel",
                                         u"HorizontalPanel",
                                         u"table",
                                         u"tr",
                                         u"td",
                                         u"EditBox name='editbox'",
                                         u"Keyboard",
                                         u"WebView",
                                         u"menu name='a'",
                                         u"props",
                                         u"items",
                                         u"item",
                                         u"stringtable",
                                         u"string name='a'",
                                         u"string name='b'",
                                         u"itemlist name='hor'"};
constexpr std::u16string_view kAttributes[] = {
    u"name",     u"ref",     u"class",  u"width",    u"height",   u"type",
    u"text",     u"invoke",  u"toggle", u"bgimage",  u"bgmode",   u"bgcolor",
    u"bgcolor2", u"alpha",   u"border", u"roundrad", u"fontsize", u"textdecoration",
    u"padding",  u"margins", u"align",  u"valign",   u"x",        u"y",
    u"cx",       u"cy",      u"value",  u"val",      u"image",    u"bgimagealpha"};
constexpr std::u16string_view kValues[] = {u"a",
                                           u"b",
                                           u"@a",
                                           u"@b",
                                           u"@",
                                           u"",
                                           u"a|a_mask",
                                           u"empty",
                                           u"1",
                                           u"-1",
                                           u"0",
                                           u"30",
                                           u"50%",
                                           u"100#",
                                           u"2147483647",
                                           u"-2147483648",
                                           u"1e39%",
                                           u"nan",
                                           u"#80FF40",
                                           u"text",
                                           u"ext",
                                           u"extRC",
                                           u"scale",
                                           u"scaleex",
                                           u"fill",
                                           u"directdraw",
                                           u"R",
                                           u"BWC",
                                           u"center",
                                           u"middle",
                                           u"HDOP",
                                           u"ProgressBar",
                                           u"compass",
                                           u"key_shift",
                                           u"key_backspace",
                                           u"key_pressed_view",
                                           u"key_pressed_view_pos",
                                           u"a a, aa\\ a, aaaaaaaaaaaaaaa a"};

std::u16string WriteDocument(std::span<const uint8_t> steps) {
  std::u16string xml = u"<layout name='marker'/>";
  std::vector<std::u16string_view> open;
  const auto close = [&] {
    xml.append(u"</").append(open.back().substr(0, open.back().find(u' '))).append(u">");
    open.pop_back();
  };
  for (size_t i = 0; i < steps.size(); ++i) {
    if (steps[i] < 64) {
      if (!open.empty()) close();
      continue;
    }
    open.push_back(kTags[steps[i] % std::size(kTags)]);
    xml.append(u"<").append(open.back());
    for (; i + 2 < steps.size() && steps[i + 1] >= 128; i += 2) {
      xml.append(u" ").append(kAttributes[steps[i + 1] % std::size(kAttributes)]);
      xml.append(u"='").append(kValues[steps[i + 2] % std::size(kValues)]).append(u"'");
    }
    xml += u'>';
  }
  while (!open.empty()) close();
  return xml;
}

std::string Entry(const BmpImage& image) {
  const std::vector<uint8_t> bytes = image.Bytes();
  return {bytes.begin(), bytes.end()};
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::unique_ptr<jFontSet> fonts = jFontSet::Read(
      FontBuilder{{{.name = u"Tahoma", .variants = {{{0, FontBuilder::Box(100, 10, 50, 90, 190)}}}}}}.Bytes());
  TestSkin skin(fonts.get(), 140, 48);
  skin.OpenPack({{"a.bmp", Entry({.width = 30, .height = 20})},
                 {"a_mask.bmp", Entry(GreyImage(2, 1, {9, 200}))},
                 {"empty.bmp", "BM"}});
  if (!skin.Add(WriteDocument({data, size}))) return 0;
  LoadItemLists();
  TrResources::MenuTexts texts;
  GetSkinResources().LoadMenuProps(u"a", texts);
  const TrResources::ShownMenu shown(texts);
  skin.Show(u"a");
  KeyMap keys;
  keys.SetKeyChars(u"a", u"ab", true);
  skin.root->ForEachCell([&keys](LayoutCell& cell) {
    cell.SetVisible(true);
    if (auto* keyboard = dynamic_cast<KeyboardLayoutCell*>(&cell)) keyboard->SetKeys(keys);
  });
  for (const ScreenPoint point : {ScreenPoint{5, 5}, {60, 40}, {5, 5}}) {
    skin.Paint();
    skin.Press(point);
    skin.root->ForEachCell([](LayoutCell& cell) { cell.TrackPointer({20, 20}); });
    skin.Release(point);
  }
  return 0;
}
