// A document of the language pack with a cursor: what screens, menus and layouts are read with.
//
// The cursor stands on an element or on none. Operations that move it answer whether they did; when not, it stays where
// it was. Texts that are read are views: copy what has to outlive the document, its overrides or the next SetAttr.
// Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "TrUtils/xml/XmlTree.h"

class ZipArchive;

// The attributes of an element, sorted by name, and a label that travels with them. Names are compared exactly.
class AttrMap {
public:
  using Entry = std::pair<std::u16string, std::u16string>;  // name, value

  // Null when absent.
  const std::u16string* Find(std::u16string_view name) const;
  std::u16string_view GetString(std::u16string_view name, std::u16string_view fallback = {}) const;
  // Reads the value as "%d" does. Returns the fallback when the attribute is absent or no number.
  int32_t ScanInt(std::u16string_view name, int32_t fallback = 0) const;
  void Set(std::u16string_view name, std::u16string_view value);
  void Clear() { entries_.clear(); }

  size_t Count() const { return entries_.size(); }
  bool Empty() const { return entries_.empty(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

  std::u16string label;

private:
  std::vector<Entry> entries_;
};

class XmlDoc {
public:
  // The language pack, set when it opens and null before it closes. Every document is loaded from it.
  static void SetArchive(ZipArchive* archive);

  XmlDoc() = default;

  // --- Loading
  // The entry is the name's part after its last '\' and found without regard to case. Its binary cache in the program's
  // folder is used while the entry stays the same, and written when it doesn't. A syntax error is logged; after any
  // failure the document is empty. The name is kept.
  bool Load(std::u16string_view name);
  // Parses XML text instead of loading an entry.
  bool LoadText(std::u16string_view text);
  bool IsLoaded() const { return !tree_.Empty(); }
  // Loads the document again if Clear has freed it.
  bool EnsureLoaded() { return IsLoaded() || (!fileName_.empty() && Load(fileName_)); }
  // Frees the tree; the name and the overrides stay.
  void Clear();
  const std::u16string& FileName() const { return fileName_; }
  const XmlTree& Tree() const { return tree_; }

  // --- Moving
  void GoRoot() { SetPos(tree_.Root()); }
  void SetPos(int32_t node);
  int32_t Current() const { return cursor_.node; }
  void PushPos() { cursor_.positions.push_back(cursor_.node); }
  bool PopPos();
  // These save and restore the whole state of the cursor. There is only one slot.
  void SaveState() { saved_ = cursor_; }
  void RestoreState() { cursor_ = saved_; }

  // Goes to the n-th child (from 0) of this name, without regard to case. Loops over 0, 1, 2... cost one step each.
  // They may Leave each element, or search for the next one from where they stand and Leave once at the end.
  //
  // The name may be a path, u"items\\item", where n counts at every step. A step may ask for an attribute instead:
  // u"menu:name=main" is the first menu of that name. Two leading backslashes begin at the root, which isn't named:
  // u"\\\\menu:name=main\\items".
  bool Find(std::u16string_view name, int32_t n = 0);
  // Moves up to the parent, where the loop that led here can continue.
  void Leave();

  // --- Reading the element under the cursor
  std::u16string_view GetAttr(std::u16string_view name, std::u16string_view fallback = {}) const;
  int32_t GetAttrInt(std::u16string_view name, int32_t fallback = 0) const;
  int32_t CountChildren(std::u16string_view tag) const { return tree_.CountChildren(cursor_.node, tag); }
  // Null without a child.
  std::u16string_view FirstChildTag() const { return tree_.TagName(tree_.FirstChild(cursor_.node)); }
  AttrMap Attributes() const;
  // Overrides the attribute until another document is loaded; the tree stays as it is.
  void SetAttr(std::u16string_view name, std::u16string_view value);

private:
  // A search that Find can go on with; n is -1 when there is none.
  struct FindState {
    std::u16string name;
    int32_t n = -1;
    int32_t node = XmlTree::kNone;

    bool Precedes(std::u16string_view next, int32_t nextN) const { return n >= 0 && n == nextN - 1 && name == next; }
  };
  struct Cursor {
    int32_t node = XmlTree::kNone;
    std::vector<int32_t> positions;
    std::vector<FindState> path;  // These are the searches of the levels above.
    FindState last;               // This search led to the current node.
    FindState left;               // This search led to the child that the cursor has just left.
  };

  std::u16string CachePath() const;
  bool LoadCache(uint32_t stamp);
  bool Parse(std::u16string_view text, std::u16string_view docName);
  int32_t NextOf(const FindState& state, std::u16string_view name, int32_t n) const;
  int32_t FindPath(int32_t node, std::u16string_view path, int32_t n) const;
  int32_t FindStep(int32_t parent, std::u16string_view step, int32_t n) const;

  XmlTree tree_;
  Cursor cursor_;
  Cursor saved_;
  std::map<int32_t, AttrMap> overrides_;
  std::u16string fileName_;
};
