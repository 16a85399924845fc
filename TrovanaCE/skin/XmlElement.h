// An element of a skin document, for reading without moving the document's cursor.
//
// It is a view: it ends with the document's tree. An element that isn't there has no attributes and no children, so
// steps can be chained without a test in between. Tags are compared without regard to case.
#pragma once

#include <string_view>
#include <vector>

#include "TrUtils/xml/XmlDoc.h"

class XmlElement {
public:
  XmlElement() = default;
  XmlElement(const XmlTree& tree, int32_t node) : tree_(&tree), node_(node) {}

  explicit operator bool() const { return node_ != XmlTree::kNone; }
  int32_t Node() const { return node_; }

  bool HasAttr(std::u16string_view name) const { return *this && tree_->FindAttr(node_, name) != XmlTree::kNone; }
  // Returns an empty text when the attribute is absent.
  std::u16string_view Attr(std::u16string_view name) const;

  std::vector<XmlElement> Children(std::u16string_view tag) const;
  XmlElement Child(std::u16string_view tag) const;
  // Returns the first child of the tag whose attribute has exactly this value.
  XmlElement Child(std::u16string_view tag, std::u16string_view attribute, std::u16string_view value) const;

private:
  const XmlTree* tree_ = nullptr;
  int32_t node_ = XmlTree::kNone;
};
