#include "packer/SkinNode.h"

#include <algorithm>
#include <filesystem>
#include <pugixml.hpp>
#include <set>
#include <stdexcept>

#include "packer/XmlText.h"

namespace {

template <class Attributes>
auto FindAttribute(Attributes& attributes, std::string_view name) {
  return std::ranges::find_if(attributes, [name](const auto& attribute) { return attribute.first == name; });
}

SkinNode Convert(const pugi::xml_node& element, const std::string& file) {
  SkinNode node{.tag = element.name(), .text = element.child_value(), .file = file};
  for (const pugi::xml_attribute& attribute : element.attributes()) node.Set(attribute.name(), attribute.value());
  for (const pugi::xml_node& child : element.children()) {
    if (child.type() == pugi::node_element) node.children.push_back(Convert(child, file));
  }
  return node;
}

SkinNode ReadSkinFile(const std::filesystem::path& path) {
  pugi::xml_document document;
  const pugi::xml_parse_result result = document.load_file(path.c_str());
  if (!result) {
    throw std::runtime_error(path.string() + ": " + result.description() + " at byte " + std::to_string(result.offset));
  }
  return Convert(document.document_element(), path.filename().string());
}

}  // namespace

bool SkinNode::Has(std::string_view name) const { return FindAttribute(attributes, name) != attributes.end(); }

std::string SkinNode::Get(std::string_view name, std::string_view fallback) const {
  const auto found = FindAttribute(attributes, name);
  return found != attributes.end() ? found->second : std::string(fallback);
}

void SkinNode::Set(std::string_view name, std::string_view value) {
  if (!Has(name)) attributes.emplace_back(name, "");
  FindAttribute(attributes, name)->second = value;
}

std::string SkinNode::Take(std::string_view name) {
  std::string value = Get(name);
  if (Has(name)) attributes.erase(FindAttribute(attributes, name));
  return value;
}

std::string SkinNode::ToXml() const {
  std::string xml = "<" + tag;
  for (const auto& [name, value] : attributes) xml += " " + name + "=\"" + XmlEscaped(value) + '"';
  if (children.empty() && text.empty()) return xml + "/>\n";
  xml += ">" + XmlEscaped(text);
  for (const SkinNode& child : children) xml += child.ToXml();
  return xml + "</" + tag + ">\n";
}

void SkinNode::Fail(const std::string& what) const {
  throw std::runtime_error(file + ": <" + tag + (Has("name") ? " " + Get("name") : "") + ">: " + what);
}

std::vector<SkinNode> ReadSkinFolder(std::string_view rootTag) {
  std::set<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(DEMO_SKIN_FOLDER)) {
    if (entry.path().extension() == ".xml") files.insert(entry.path());
  }
  std::vector<SkinNode> sources;
  for (const std::filesystem::path& file : files) {
    const SkinNode root = ReadSkinFile(file);
    if (root.tag == rootTag) sources.insert(sources.end(), root.children.begin(), root.children.end());
  }
  return sources;
}
