// What the objects of one topic are: classes with their codes, six-letter acronyms and names, in a tree of categories;
// the attributes that objects carry; and lists of names for the values of attributes.
//
// Users switch classes on and off: for the map, for searches, for warnings. The switches are bits in the flags of
// classes and categories, and come back after a restart as long as the package brings the same dictionary.
//
// Elements are node numbers, kNone (-1) where there is none; every operation takes kNone, and finds nothing there.
// Acronyms are compared without regard to case. Texts live as long as the dictionary. Core thread only.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "TrUtils/xml/XmlTree.h"

class TrDictionary {
public:
  static constexpr int32_t kNone = XmlTree::kNone;
  static constexpr uint16_t kNoCode = 0xFFFF;

  // --- Loading, by the catalogue. The stamp tells versions of the dictionary apart.
  bool ParseText(std::u16string_view text, uint32_t stamp);
  // Loads a saved dictionary. Returns false when the file doesn't have one of these stamps.
  bool LoadSaved(std::u16string_view path, std::initializer_list<uint32_t> stamps);
  // Writes the file when a flag changed since the last time. False when that fails.
  [[nodiscard]] bool Save(std::u16string_view path);

  // --- Elements
  int32_t FindObjByCode(uint32_t code) const { return Find(u"obj", u"code", static_cast<int32_t>(code)); }
  int32_t FindObjByAcron(std::u16string_view acronym) const { return Find(u"obj", u"acron", acronym); }
  int32_t FindCategoryByAcron(std::u16string_view acronym) const { return Find(u"category", u"acron", acronym); }
  int32_t FindAttrDef(uint32_t code) const { return Find(u"attrDef", u"code", static_cast<int32_t>(code)); }
  int32_t FindAttrDefByAcron(std::u16string_view acronym) const { return Find(u"attrDef", u"acron", acronym); }

  // For a missing attribute these return a null text, or the default noted beside the function.
  std::u16string_view GetName(int32_t node) const { return tree_.Value(tree_.FindAttr(node, u"name")); }
  std::u16string_view GetAcron(int32_t node) const { return tree_.Value(tree_.FindAttr(node, u"acron")); }
  uint16_t GetCode(int32_t node) const;    // kNoCode
  int32_t GetType(int32_t attrDef) const;  // -1
  int32_t GetAttrDefType(uint32_t code) const { return GetType(FindAttrDef(code)); }
  int32_t GetHeaderLabel() const;                    // -1; the code of the attribute that holds an object's name
  std::vector<int32_t> GetVals(int32_t node) const;  // the values that an attribute can take

  struct ValueName {
    std::u16string_view acronym;
    std::u16string_view name;
  };
  // The names of an attribute's values.
  std::map<int32_t, ValueName> GetAttrList(std::u16string_view attrAcronym) const;

  // --- Walking the tree of categories, from Top down. With onlyShown, only what SetObjectsVisible marked.
  int32_t Top() const { return tree_.FindOwnerElement(kDocument, u"objects"); }
  int32_t FirstCategory(int32_t parent, bool onlyShown = false) const;
  int32_t NextCategory(int32_t category, bool onlyShown = false) const;
  int32_t FirstObj(int32_t parent, bool onlyShown = false) const;
  int32_t NextObj(int32_t obj, bool onlyShown = false) const;
  int32_t GetParentCategory(int32_t node) const;  // kNone at the top
  // The attributes that objects of a class have.
  int32_t FirstAttr(int32_t obj) const;
  int32_t NextAttr(int32_t attr) const;

  // --- Flags
  static constexpr uint32_t kSelected = 0x01;
  static constexpr uint32_t kShown = 0x80000000;
  // A switch. A category is on when all below it is on, and partly on when only some is; it has both bits when its own
  // classes agree and a category below differs, so test for partly first.
  struct Group {
    uint32_t on;
    uint32_t partly;
  };
  static constexpr Group kOnMap{0x10, 0x10000000};
  static constexpr Group kWarned{0x20, 0x20000000};
  static constexpr Group kSearched{0x40, 0x40000000};
  static constexpr Group kSpeedPrompt{0x80, 0x01000000};

  uint32_t GetFlags(int32_t node) const;  // 0
  // The flags of all classes together: whether a switch is on anywhere.
  uint32_t GetAllFlags() const { return allFlags_; }
  // Grows with every change of a flag.
  uint32_t GetChangeCount() const { return tree_.ModCount(); }

  // Switches a class, or a category with everything below it.
  bool SetGroupFlag(int32_t node, const Group& group, bool on);
  void SetGroupAll(const Group& group, bool on);
  // True when searches needn't filter by class, because none was switched off since all were switched on.
  bool IsAllSearched() const { return allSearched_; }

  // Marks the classes that maps in use have objects of, and the categories above them, on top of those marked before.
  void SetObjectsVisible(std::span<const uint16_t> codes);
  void ClearShown();

  // The first classes with kSelected, 16 at most.
  std::vector<int32_t> GetSelectedObjects() const;
  // The codes of all classes with one of the flags, sorted; HasCode looks into the last ones.
  const std::vector<uint16_t>& GetCodes(uint32_t mask);
  bool HasCode(uint16_t code) const;

private:
  static constexpr std::u16string_view kDocument = u"XML";

  int32_t Find(std::u16string_view tag, std::u16string_view attr, const XmlTree::TypedValue& value) const {
    return tree_.FindOwnerElement(kDocument, tag, attr, value);
  }
  int32_t FromOn(int32_t node, std::u16string_view tag, bool onlyShown) const;
  template <class Visit>
  void ForEachBelow(int32_t parent, Visit visit, int level = 0) const;

  bool Prepare();
  void SetFlags(int32_t node, uint32_t mask, uint32_t bits);
  void UpdateGroup(const Group& group, bool onlyShown = false);
  uint32_t UpdateCategories(int32_t parent, const Group& group, bool onlyShown, int level = 0);

  XmlTree tree_;
  uint32_t savedChanges_ = 0xFFFFFFFF;  // the tree's count when it was saved
  uint32_t allFlags_ = 0;
  bool allSearched_ = true;
  std::vector<uint16_t> codes_;
};
