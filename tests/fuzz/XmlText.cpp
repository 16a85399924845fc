// Any UTF-16 text: it is parsed or refused, and what came of it can be walked, indexed, saved and loaded again.
#include "TrUtils/xml/XmlTree.h"
#include "support/TempDevice.h"
#include "support/XmlWalk.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  // Mostly one byte a character, so that markup is found soon; 0x7F takes two more for a wide one.
  std::u16string text;
  for (size_t i = 0; i < size; ++i) {
    const bool wide = data[i] == 0x7F && i + 2 < size;
    text += static_cast<char16_t>(wide ? data[i + 1] << 8 | data[i + 2] : data[i]);
    if (wide) i += 2;
  }
  XmlTree tree;
  const bool parsed = tree.ParseText(text, u"first");
  if (parsed && !tree.ParseText(text, u"second")) __builtin_trap();
  tree.TypeDecimal({u"a", u"n"});
  tree.TypeDouble({u"x"});
  if (!tree.BuildIndex()) __builtin_trap();
  const size_t sum = WalkXml(tree, tree.Root());
  for (uint32_t i = 0; i < tree.Count(); i += 1 + tree.Count() / 16) {
    const int32_t node = static_cast<int32_t>(i);
    const bool named = !tree.TagName(node).empty();
    if (named && tree.FindByPath(parsed ? u"second" : u"first", tree.TagName(node)) == XmlTree::kNone) __builtin_trap();
  }
  if (size % 16) return 0;  // the disk is slow
  const uint32_t checksum = tree.Checksum();
  if (!tree.SaveBinary(u"\\a.bxml") || !tree.LoadBinary(u"\\a.bxml")) __builtin_trap();
  if (tree.Checksum() != checksum || WalkXml(tree, tree.Root()) != sum) __builtin_trap();
  return 0;
}
