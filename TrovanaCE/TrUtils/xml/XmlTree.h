// XML documents as a handful of flat arrays: skins, map styles, dictionaries and parameter files are read through it.
//
// Every attribute is a node, and so is an element without attributes. The attributes of an element are a run of
// consecutive nodes, and the first of them stands for the element: children and siblings refer to it, and an element's
// text takes the place of its value. Several documents can share a tree; each node knows its document.
//
// A tree is parsed, then typed where numbers are wanted, then indexed. It can be compacted at any of these steps, and
// saved as a cache file that loads in one piece and comes back as it was. A compacted or loaded tree takes no further
// document before Clear.
//
// Nodes are numbers, kNone (-1) where there is none; every operation takes kNone and numbers past the end, and finds
// nothing there. Texts are views into the tree until it is cleared, compacted or parsed into; a missing one has null
// data. Children and later siblings have higher numbers than their node, parents lower ones, so every walk ends. One
// thread at a time.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string_view>
#include <variant>

#include "TrUtils/DynArray.h"
#include "TrUtils/text/StringDict.h"

class XmlTree {
public:
  static constexpr int32_t kNone = -1;
  static constexpr uint32_t kMaxNodes = 65535;

  // A value as the caller sees it. The order of the types is the order in which values are indexed.
  using TypedValue = std::variant<std::monostate, int32_t, double, std::u16string_view>;

  XmlTree() = default;
  XmlTree(const XmlTree&) = delete;
  XmlTree& operator=(const XmlTree&) = delete;

  void Clear();

  // --- Reading documents (XmlParser.cpp). False for the first error; `line` takes the line that was reached, from 1.
  // What was read up to an error stays in the tree: clear it. The index has to be built again.
  bool ParseText(std::u16string_view text, std::u16string_view docName, int32_t* line = nullptr);
  // Parses a UTF-16 file with a byte order mark.
  bool LoadFile(std::u16string_view path, std::u16string_view docName, int32_t* line = nullptr);

  // --- Walking
  bool Empty() const { return nodes_.Empty(); }
  uint32_t Count() const { return nodes_.Count(); }
  int32_t Root() const { return Empty() ? kNone : 0; }
  int32_t Parent(int32_t node) const {
    const Node* record = At(node);
    return record && record->parent < node ? record->parent : kNone;
  }
  int32_t FirstChild(int32_t node) const {
    const Node* record = At(node);
    return record ? Linked(node, record->firstChild, static_cast<uint16_t>(node)) : kNone;
  }
  int32_t NextSibling(int32_t node) const {
    const Node* record = At(node);
    return record ? Linked(node, record->nextSibling, record->parent) : kNone;
  }
  // Returns the preceding node if it has the same parent. That is an element without attributes, or an element's last
  // attribute.
  int32_t PrevSibling(int32_t node) const;
  // The next attribute of the same element. An element is its own first attribute.
  int32_t NextAttr(int32_t node) const;

  std::u16string_view TagName(int32_t node) const;
  std::u16string_view AttrName(int32_t node) const;
  // The view is null when the node has no value, or when that was turned into a number.
  std::u16string_view Value(int32_t node) const;

  // Children by name, without regard to case. n counts from 0.
  int32_t CountChildren(int32_t node, std::u16string_view tag) const;
  int32_t NthChild(int32_t node, int32_t n, std::u16string_view tag) const;
  // The first element of exactly this name among the siblings after `from`. With checkFirst `from` itself counts too;
  // the flag is cleared, so that a loop can pass it again.
  int32_t FindNextTagged(int32_t from, std::u16string_view tag, bool& checkFirst) const;
  // The attribute of exactly this name.
  int32_t FindAttr(int32_t element, std::u16string_view name) const;

  // --- Typed values
  // Turn the values of all attributes of exactly these names into numbers. Only before BuildIndex.
  bool TypeDecimal(std::initializer_list<std::u16string_view> names) { return TypeValues(kDecimal, names); }
  bool TypeHex(std::initializer_list<std::u16string_view> names) { return TypeValues(kHex, names); }
  bool TypeBinary(std::initializer_list<std::u16string_view> names) { return TypeValues(kBinary, names); }
  bool TypeDouble(std::initializer_list<std::u16string_view> names) { return TypeValues(kDouble, names); }

  bool GetTypedValue(int32_t node, TypedValue& out) const;
  // Reads an attribute of the element, if it has the type of `out`: int32_t, double or std::u16string_view.
  template <class T>
  bool GetAttrTypedValue(int32_t element, std::u16string_view name, T& out) const;
  // Replaces a number by one of the same type, and counts as a change of the tree.
  bool SetTypedValue(int32_t node, const TypedValue& value);

  // Each node has one word for the caller's use, which is -1 until it is set.
  bool SetUserData(int32_t node, uint32_t word);
  uint32_t GetUserData(int32_t node) const;
  void ResetUserData();

  // --- Looking up, without regard to case and nesting
  bool BuildIndex();
  // Finds a node by document, element, attribute and value. When the value or the attribute is left out, the match that
  // sorts first is returned. An attribute that was typed is looked up by its number.
  int32_t FindByPath(std::u16string_view doc, std::u16string_view tag, std::u16string_view attr = {},
                     const TypedValue& value = {}) const;
  // The element that holds the node which FindByPath finds. An element at node 0 is not found.
  int32_t FindOwnerElement(std::u16string_view doc, std::u16string_view tag, std::u16string_view attr = {},
                           const TypedValue& value = {}) const;

  // --- Storing (XmlCache.cpp)
  // Moves everything into one block without slack.
  bool Compact();
  // A failed save leaves the old file. A missing, foreign or damaged file leaves an empty tree and a line in the log.
  [[nodiscard]] bool SaveBinary(std::u16string_view path) const;
  bool LoadBinary(std::u16string_view path);

  // Tells versions of the source apart; -1 when nobody set it. Travels with the cache file.
  uint32_t Stamp() const { return stamp_; }
  void SetStamp(uint32_t stamp) { stamp_ = stamp; }
  // Counts how often a typed value was set.
  uint32_t ModCount() const { return modCount_; }
  bool FromCache() const { return fromCache_; }
  uint32_t Checksum() const;

private:
  friend class XmlParser;

  static constexpr uint16_t kNoLink = 0xFFFF;
  static constexpr uint32_t kNoValue = 0xFFFFFFFF;
  static constexpr uint32_t kTypedValue = 0x40000000;  // the position is one in the typed values
  static constexpr uint32_t kLastOfRun = 0x80000000;
  static constexpr size_t kMaxName = 255;

  // A node, in the layout that files store.
  struct Node {
    uint32_t valueRef = kNoValue;  // position in the values, and the two bits above
    uint16_t doc = kNoLink;        // positions of names in their pools
    uint16_t tag = kNoLink;
    uint16_t attr = kNoLink;
    uint16_t parent = kNoLink;
    uint16_t firstChild = kNoLink;
    uint16_t nextSibling = kNoLink;
    uint32_t user = 0xFFFFFFFF;
  };
  static_assert(sizeof(Node) == 20);

  enum NumberFormat { kDecimal, kHex, kBinary, kDouble };
  struct CacheHeader;

  const Node* At(int32_t node) const { return nodes_.At(static_cast<uint32_t>(node)); }
  Node* At(int32_t node) { return nodes_.At(static_cast<uint32_t>(node)); }
  // A damaged file may link nodes in circles, or many to one. Only a later node with the right parent counts, so that a
  // walk over the whole tree comes to each node once.
  int32_t Linked(int32_t node, uint16_t link, uint16_t parent) const {
    const Node* target = At(link);
    return link > node && target && target->parent == parent ? link : kNone;
  }
  // Returns the name's position in the pool, or kNoLink when the name is too long or the pool is full.
  static uint16_t AddName(StringDict& names, std::u16string_view name);
  bool TypeValues(NumberFormat format, std::initializer_list<std::u16string_view> names);
  TypedValue ValueOf(const Node& node) const;
  template <class Tree, class Visit>
  static void ForEachArray(Tree& tree, Visit visit);
  bool ReadCache(std::u16string_view path);

  int32_t lastTop_ = kNone;
  uint32_t stamp_ = 0xFFFFFFFF;
  uint32_t modCount_ = 0;
  bool indexed_ = false;
  bool typed_ = false;
  bool fromCache_ = false;
  DynArray<Node> nodes_;
  StringDict tagNames_;
  StringDict attrNames_;
  DynArray<char16_t> values_;  // each with its NUL, as all names are
  DynArray<char16_t> docNames_;
  DynArray<uint16_t> index_;  // all nodes, sorted by BuildIndex
  DynArray<uint8_t> typedValues_;
  // The arrays above are views of this block: the nodes and values of a parsed tree, and all of a compacted one. It
  // comes from the ordinary heap, which keeps its pages, since skins are freed and loaded again while the program runs.
  std::unique_ptr<uint32_t[]> block_;
};

template <class T>
bool XmlTree::GetAttrTypedValue(int32_t element, std::u16string_view name, T& out) const {
  TypedValue value;
  if (!GetTypedValue(FindAttr(element, name), value) || !std::holds_alternative<T>(value)) return false;
  out = std::get<T>(value);
  return true;
}
