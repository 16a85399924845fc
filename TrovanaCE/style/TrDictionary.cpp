#include "style/TrDictionary.h"

#include <algorithm>
#include <optional>

#include "TrUtils/text/Strings.h"

namespace {

// Categories lie two or three deep. A damaged file may nest them without end.
constexpr int kMaxLevels = 16;

constexpr TrDictionary::Group kGroups[] = {TrDictionary::kOnMap, TrDictionary::kWarned, TrDictionary::kSearched,
                                           TrDictionary::kSpeedPrompt};

}  // namespace

// --- Loading

bool TrDictionary::ParseText(std::u16string_view text, uint32_t stamp) {
  tree_.Clear();
  if (!tree_.ParseText(text, kDocument) || !tree_.TypeDecimal({u"code", u"type", u"val", u"sclmaxtex"}) ||
      !tree_.TypeBinary({u"flags"}) || !tree_.BuildIndex() || !tree_.Compact()) {
    return false;
  }
  tree_.SetStamp(stamp);
  Prepare();  // attributes can be looked up without any classes, too
  return true;
}

bool TrDictionary::LoadSaved(std::u16string_view path, std::initializer_list<uint32_t> stamps) {
  if (!tree_.LoadBinary(path) || std::ranges::find(stamps, tree_.Stamp()) == stamps.end()) return false;
  ClearShown();
  if (!Prepare()) return false;
  savedChanges_ = tree_.ModCount();
  return true;
}

bool TrDictionary::Save(std::u16string_view path) {
  if (savedChanges_ == tree_.ModCount()) return true;
  if (!tree_.SaveBinary(path)) return false;
  savedChanges_ = tree_.ModCount();
  return true;
}

// Hands the flags of categories down to their classes, so that a file needs to say them only once.
bool TrDictionary::Prepare() {
  const int32_t first = FirstCategory(Top());
  if (!tree_.Value(first).data()) return false;
  const auto inherit = [this](int32_t node) {
    uint32_t flags = GetFlags(GetParentCategory(node));
    // Where users switched a part off, it stays off.
    for (const Group& group : kGroups) {
      if (flags & group.partly) flags &= ~(group.on | group.partly);
    }
    SetFlags(node, flags, flags);
  };
  for (int32_t category = first; category != kNone; category = NextCategory(category)) {
    if (GetFlags(category) != 0) ForEachBelow(category, inherit);
  }
  allFlags_ = 0;
  for (const Group& group : kGroups) UpdateGroup(group);
  return true;
}

// --- Elements

uint16_t TrDictionary::GetCode(int32_t node) const {
  int32_t code = kNoCode;
  tree_.GetAttrTypedValue(node, u"code", code);
  return static_cast<uint16_t>(code);
}

int32_t TrDictionary::GetType(int32_t attrDef) const {
  int32_t type = -1;
  tree_.GetAttrTypedValue(attrDef, u"type", type);
  return type;
}

int32_t TrDictionary::GetHeaderLabel() const {
  const std::u16string_view label = tree_.Value(tree_.FindByPath(kDocument, u"header", u"attrLabel"));
  return label.data() ? WcsToInt(label) : -1;
}

std::vector<int32_t> TrDictionary::GetVals(int32_t node) const {
  constexpr std::u16string_view kSeparators = u",;|";
  const std::u16string_view text = tree_.Value(tree_.FindAttr(node, u"vals"));
  std::vector<int32_t> values;
  for (size_t at = text.find_first_not_of(kSeparators); at < text.size();) {
    const size_t end = std::min(text.find_first_of(kSeparators, at), text.size());
    values.push_back(WcsToInt(text.substr(at, end - at)));
    at = text.find_first_not_of(kSeparators, end);
  }
  return values;
}

std::map<int32_t, TrDictionary::ValueName> TrDictionary::GetAttrList(std::u16string_view attrAcronym) const {
  std::map<int32_t, ValueName> names;
  int32_t child = tree_.FirstChild(Find(u"list", u"attr", attrAcronym));
  for (; child != kNone; child = tree_.NextSibling(child)) {
    int32_t value = 0;
    if (tree_.GetAttrTypedValue(child, u"val", value)) names[value] = {GetAcron(child), GetName(child)};
  }
  return names;
}

// --- Walking

int32_t TrDictionary::FromOn(int32_t node, std::u16string_view tag, bool onlyShown) const {
  while (node != kNone && (tree_.TagName(node) != tag || (onlyShown && !(GetFlags(node) & kShown)))) {
    node = tree_.NextSibling(node);
  }
  return node;
}

int32_t TrDictionary::FirstCategory(int32_t parent, bool onlyShown) const {
  return FromOn(tree_.FirstChild(parent), u"category", onlyShown);
}

int32_t TrDictionary::NextCategory(int32_t category, bool onlyShown) const {
  return FromOn(tree_.NextSibling(category), u"category", onlyShown);
}

int32_t TrDictionary::FirstObj(int32_t parent, bool onlyShown) const {
  return FromOn(tree_.FirstChild(parent), u"obj", onlyShown);
}

int32_t TrDictionary::NextObj(int32_t obj, bool onlyShown) const {
  return FromOn(tree_.NextSibling(obj), u"obj", onlyShown);
}

int32_t TrDictionary::GetParentCategory(int32_t node) const {
  const int32_t parent = tree_.Parent(node);
  return tree_.TagName(parent) == u"category" ? parent : kNone;
}

int32_t TrDictionary::FirstAttr(int32_t obj) const { return FromOn(tree_.FirstChild(obj), u"attr", false); }
int32_t TrDictionary::NextAttr(int32_t attr) const { return FromOn(tree_.NextSibling(attr), u"attr", false); }

// Classes before categories, and each category before what lies in it.
template <class Visit>
void TrDictionary::ForEachBelow(int32_t parent, Visit visit, int level) const {
  for (int32_t obj = FirstObj(parent); obj != kNone; obj = NextObj(obj)) visit(obj);
  if (level == kMaxLevels) return;
  for (int32_t category = FirstCategory(parent); category != kNone; category = NextCategory(category)) {
    visit(category);
    ForEachBelow(category, visit, level + 1);
  }
}

// --- Flags

uint32_t TrDictionary::GetFlags(int32_t node) const {
  int32_t flags = 0;
  tree_.GetAttrTypedValue(node, u"flags", flags);
  return static_cast<uint32_t>(flags);
}

void TrDictionary::SetFlags(int32_t node, uint32_t mask, uint32_t bits) {
  const uint32_t before = GetFlags(node);
  const uint32_t after = (before & ~mask) | (bits & mask);
  if (after != before) tree_.SetTypedValue(tree_.FindAttr(node, u"flags"), static_cast<int32_t>(after));
}

bool TrDictionary::SetGroupFlag(int32_t node, const Group& group, bool on) {
  const std::u16string_view tag = tree_.TagName(node);
  if ((tag != u"obj" && tag != u"category") || tree_.FindAttr(node, u"flags") == kNone) return false;
  const auto set = [&](int32_t element) { SetFlags(element, group.on | group.partly, on ? group.on : 0); };
  set(node);
  ForEachBelow(node, set);
  const bool search = group.on == kSearched.on;
  if (search && !on) allSearched_ = false;
  UpdateGroup(group, search);
  return true;
}

void TrDictionary::SetGroupAll(const Group& group, bool on) {
  const uint32_t both = group.on | group.partly;
  ForEachBelow(Top(), [&](int32_t element) { SetFlags(element, both, on ? group.on : 0); });
  allFlags_ = (allFlags_ & ~both) | (on ? group.on : 0);
  if (group.on == kSearched.on) allSearched_ = on;
}

void TrDictionary::UpdateGroup(const Group& group, bool onlyShown) {
  allFlags_ &= ~(group.on | group.partly);
  UpdateCategories(Top(), group, onlyShown);
}

// Sets the group's bits of all categories below from their classes, and answers those of the parent.
uint32_t TrDictionary::UpdateCategories(int32_t parent, const Group& group, bool onlyShown, int level) {
  const uint32_t both = group.on | group.partly;
  std::optional<uint32_t> state;
  const auto add = [&state](uint32_t next, uint32_t mixed) { state = !state || *state == next ? next : mixed; };
  for (int32_t obj = FirstObj(parent, onlyShown); obj != kNone; obj = NextObj(obj, onlyShown)) {
    const uint32_t flags = GetFlags(obj);
    allFlags_ |= flags;
    add(flags & group.on, group.partly);
  }
  int32_t category = level < kMaxLevels ? FirstCategory(parent, onlyShown) : kNone;
  for (; category != kNone; category = NextCategory(category, onlyShown)) {
    const uint32_t below = UpdateCategories(category, group, onlyShown, level + 1);
    SetFlags(category, both, below);
    add(below, both);
  }
  return state.value_or(0);
}

void TrDictionary::SetObjectsVisible(std::span<const uint16_t> codes) {
  for (const uint16_t code : codes) SetFlags(FindObjByCode(code), kShown, kShown);
  UpdateGroup({kShown, kShown});
}

void TrDictionary::ClearShown() {
  ForEachBelow(Top(), [this](int32_t element) { SetFlags(element, kShown, 0); });
}

std::vector<int32_t> TrDictionary::GetSelectedObjects() const {
  constexpr size_t kMost = 16;
  std::vector<int32_t> selected;
  ForEachBelow(Top(), [&](int32_t element) {
    if (tree_.TagName(element) == u"obj" && (GetFlags(element) & kSelected) && selected.size() < kMost) {
      selected.push_back(element);
    }
  });
  return selected;
}

const std::vector<uint16_t>& TrDictionary::GetCodes(uint32_t mask) {
  codes_.clear();
  ForEachBelow(Top(), [&](int32_t element) {
    const uint16_t code = GetCode(element);  // categories have none
    if (code != kNoCode && (GetFlags(element) & mask)) codes_.push_back(code);
  });
  std::sort(codes_.begin(), codes_.end());
  return codes_;
}

bool TrDictionary::HasCode(uint16_t code) const { return std::binary_search(codes_.begin(), codes_.end(), code); }
