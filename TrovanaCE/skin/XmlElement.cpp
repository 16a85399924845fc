#include "skin/XmlElement.h"

#include "TrUtils/text/Strings.h"

std::u16string_view XmlElement::Attr(std::u16string_view name) const {
  return *this ? tree_->Value(tree_->FindAttr(node_, name)) : std::u16string_view();
}

std::vector<XmlElement> XmlElement::Children(std::u16string_view tag) const {
  std::vector<XmlElement> children;
  if (!*this) return children;
  for (int32_t child = tree_->FirstChild(node_); child != XmlTree::kNone; child = tree_->NextSibling(child)) {
    if (WcsCmpEx(tree_->TagName(child), tag) == 0) children.emplace_back(*tree_, child);
  }
  return children;
}

XmlElement XmlElement::Child(std::u16string_view tag) const {
  return *this ? XmlElement(*tree_, tree_->NthChild(node_, 0, tag)) : XmlElement();
}

XmlElement XmlElement::Child(std::u16string_view tag, std::u16string_view attribute, std::u16string_view value) const {
  for (const XmlElement child : Children(tag)) {
    if (child.Attr(attribute) == value) return child;
  }
  return {};
}
