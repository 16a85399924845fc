// A good cache file with some bytes changed: it is refused, or every walk and look-up in it ends within the tree.
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"
#include "support/XmlWalk.h"

namespace {

constexpr std::u16string_view kPath = u"\\a.bxml";

std::vector<uint8_t> GoodFile() {
  XmlTree tree;
  tree.ParseText(uR"(<p><obj code="7" name="Road" w="1.5"/><g><a><b/><b>text</b></a></g><obj code="3"/></p><q/>)",
                 u"d");
  tree.TypeDecimal({u"code"});
  tree.TypeDouble({u"w"});
  tree.BuildIndex();
  if (!tree.SaveBinary(kPath)) std::abort();
  std::vector<uint8_t> bytes;
  ReadWholeFile(kPath, bytes);
  return bytes;
}

}  // namespace

// The input: place and value of each changed byte.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const std::vector<uint8_t> good = GoodFile();
  std::vector<uint8_t> bytes = good;
  for (size_t i = 0; i + 3 <= size; i += 3) bytes[(data[i] << 8 | data[i + 1]) % bytes.size()] = data[i + 2];
  UtilFile file;
  if (!file.OpenUpdate(kPath) || !file.Write(bytes.data(), bytes.size()) || !file.Close()) __builtin_trap();

  XmlTree tree;
  if (!tree.LoadBinary(kPath)) return 0;
  // More than every text of the file for each of its nodes is a walk that went round.
  if (WalkXml(tree, tree.Root()) > (tree.Count() + 1) * bytes.size()) __builtin_trap();
  for (int32_t node = -1; node <= static_cast<int32_t>(tree.Count()); ++node) {
    for (int32_t up = node; up != XmlTree::kNone;) up = tree.Parent(up);
    tree.CountChildren(node, u"obj");
    tree.SetTypedValue(node, 5);
    tree.SetTypedValue(node, 2.5);
  }
  tree.FindByPath(u"d", u"obj", u"code", 3);
  tree.FindOwnerElement(u"d", u"obj", u"name", u"road");
  tree.TypeHex({u"name"});
  tree.BuildIndex();
  tree.FindOwnerElement(u"d", u"obj", u"w", 1.5);
  if (!tree.Compact()) __builtin_trap();
  return 0;
}
