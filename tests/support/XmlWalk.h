// Reads every node that can be reached from an element and its later siblings, and returns a measure of how much it
// read.
#pragma once

#include "TrUtils/xml/XmlTree.h"

inline size_t WalkXml(const XmlTree& tree, int32_t element) {
  size_t read = 0;
  for (; element != XmlTree::kNone; element = tree.NextSibling(element)) {
    for (int32_t node = element; node != XmlTree::kNone; node = tree.NextAttr(node)) {
      XmlTree::TypedValue value;
      read += 1 + tree.GetTypedValue(node, value) + tree.AttrName(node).size() + tree.Value(node).size();
    }
    read += tree.TagName(element).size() + WalkXml(tree, tree.FirstChild(element));
  }
  return read;
}
