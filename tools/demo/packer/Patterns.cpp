#include "packer/Patterns.h"

#include <sstream>

namespace {

constexpr int kMaxDepth = 32;

void Append(std::vector<SkinNode>& to, std::vector<SkinNode> nodes) {
  to.insert(to.end(), std::move_iterator(nodes.begin()), std::move_iterator(nodes.end()));
}

// Braces around anything but a known name are plain text.
std::string Substitute(std::string text, const std::map<std::string, std::string>& values) {
  for (size_t open = text.find('{'); open != text.npos; open = text.find('{', open)) {
    const size_t close = text.find('}', open);
    const auto value = close == text.npos ? values.end() : values.find(text.substr(open + 1, close - open - 1));
    if (value == values.end()) {
      ++open;
    } else {
      text.replace(open, close - open + 1, value->second);
      open += value->second.size();
    }
  }
  return text;
}

// "3 of 6" holds while the first number doesn't pass the second; any other text holds when it isn't empty.
bool Holds(const std::string& condition) {
  int position = 0, count = 0;
  return std::sscanf(condition.c_str(), "%d of %d", &position, &count) == 2 ? position <= count : !condition.empty();
}

std::vector<SkinNode> FillSlot(const SkinNode& slot, const std::vector<SkinNode>& given) {
  std::vector<SkinNode> nodes;
  for (SkinNode node : given) {
    if (node.Take("slot") != slot.Get("name")) continue;
    if (slot.Has("slot")) node.Set("slot", slot.Get("slot"));
    nodes.push_back(std::move(node));
  }
  return nodes;
}

}  // namespace

Patterns::Patterns(const std::vector<SkinNode>& sources, std::string orientation)
    : orientation_(std::move(orientation)) {
  for (const SkinNode& node : sources) {
    if (node.tag == "pattern" && !patterns_.emplace(node.Get("tag"), node).second) {
      node.Fail(node.Get("tag") + " is defined twice");
    }
  }
}

std::vector<SkinNode> Patterns::Expand(const std::vector<SkinNode>& nodes, const Scope& scope) const {
  std::vector<SkinNode> expanded;
  for (const SkinNode& node : nodes) Append(expanded, ExpandOne(node, scope));
  return expanded;
}

// Returns the element without its children, with the parameters filled in. An attribute that a parameter leaves empty
// is dropped, unless it is a condition.
SkinNode Patterns::WithValues(const SkinNode& source, const Scope& scope) const {
  SkinNode node{.tag = source.tag, .text = Substitute(source.text, scope.values), .file = source.file};
  for (const auto& [name, text] : source.attributes) {
    const size_t dot = name.find('.');
    if (dot == name.npos ? source.Has(name + "." + orientation_) : name.substr(dot + 1) != orientation_) continue;
    const std::string value = Substitute(text, scope.values);
    const bool keepsEmpty = text.empty() || name == "if" || name == "unless" || patterns_.contains(node.tag);
    if (!value.empty() || keepsEmpty) node.Set(name.substr(0, dot), value);
  }
  return node;
}

std::vector<SkinNode> Patterns::ExpandOne(const SkinNode& source, const Scope& scope) const {
  if (source.tag == "pattern") return {};
  SkinNode node = WithValues(source, scope);
  if (node.Has("only") && node.Take("only") != orientation_) return {};
  if (node.Has("if") && !Holds(node.Take("if"))) return {};
  if (Holds(node.Take("unless"))) return {};
  if (node.tag == "slot") return FillSlot(node, scope.given);
  if (node.tag == "for") return Repeat(node, source.children, scope);
  node.children = Expand(source.children, scope);
  const auto pattern = patterns_.find(node.tag);
  if (pattern != patterns_.end()) return Use(pattern->second, std::move(node), scope.depth + 1);
  return {std::move(node)};
}

std::vector<SkinNode> Patterns::Repeat(const SkinNode& loop, const std::vector<SkinNode>& body, Scope scope) const {
  const std::string list = loop.Get("in");
  std::istringstream items(list);
  std::vector<SkinNode> nodes;
  for (std::string item; std::getline(items, item, list.find('|') != list.npos ? '|' : ' ');) {
    if (item.empty()) continue;
    scope.values[loop.Get("each")] = item;
    Append(nodes, Expand(body, scope));
  }
  return nodes;
}

std::vector<SkinNode> Patterns::Use(const SkinNode& pattern, SkinNode use, int depth) const {
  if (depth > kMaxDepth) use.Fail("the pattern uses itself");
  Scope scope{.values = {}, .given = std::move(use.children), .depth = depth};
  for (const auto& [name, fallback] : WithValues(pattern, {}).attributes) {
    if (name != "tag") scope.values[name] = use.Has(name) ? use.Take(name) : fallback;
  }
  for (const SkinNode& child : scope.given) {
    if (child.Has("slot")) scope.values[child.Get("slot")] = "given";
  }
  std::vector<SkinNode> nodes = Expand(pattern.children, scope);
  for (SkinNode& node : nodes) {
    node.file = use.file;
    for (const auto& [name, value] : use.attributes) {
      if (!value.empty()) node.Set(name, value);
    }
  }
  return nodes;
}
