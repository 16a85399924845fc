#include "TrUtils/xml/XmlTree.h"

#include <algorithm>
#include <compare>
#include <cstring>
#include <type_traits>
#include <vector>

#include "TrUtils/text/Strings.h"
#include "TrUtils/wire/Crc.h"

namespace {

constexpr uint32_t kPosition = 0x3FFFFFFF;

// A number lies in files as a byte for its kind and then the value, unaligned.
template <class T>
constexpr uint8_t kKind = std::is_same_v<T, double> ? 3 : 1;

std::u16string_view TextAt(const DynArray<char16_t>& pool, uint32_t position) {
  const char16_t* text = pool.At(position);
  return text ? std::u16string_view(text) : std::u16string_view();
}

// True when exactly this text stands at the position. Most names differ early, so the pool's text isn't measured first.
bool TextIs(const DynArray<char16_t>& pool, uint32_t position, std::u16string_view wanted) {
  const char16_t* text = pool.At(position);
  if (!text) return false;
  for (const char16_t c : wanted) {
    if (*text != c || c == 0) return false;
    ++text;
  }
  return *text == 0;
}

template <class T>
int Order(T a, T b) {
  return a < b ? -1 : b < a ? 1 : 0;
}

std::u16string_view AsText(const XmlTree::TypedValue& value) {
  const auto* text = std::get_if<std::u16string_view>(&value);
  return text ? *text : std::u16string_view();
}

// Integers sort before doubles and doubles before texts. A missing value counts as an empty text.
int CompareValues(const XmlTree::TypedValue& a, const XmlTree::TypedValue& b) {
  const auto kind = [](const XmlTree::TypedValue& value) { return value.index() ? value.index() : 3; };
  if (kind(a) != kind(b)) return Order(kind(a), kind(b));
  if (const auto* number = std::get_if<int32_t>(&a)) return Order(*number, std::get<int32_t>(b));
  if (const auto* number = std::get_if<double>(&a)) {
    const auto order = std::weak_order(*number, std::get<double>(b));  // This order also has a place for NaN.
    return order < 0 ? -1 : order > 0;
  }
  return WcsCmpEx(AsText(a), AsText(b));
}

template <class T>
bool AppendNumber(DynArray<uint8_t>& records, T number) {
  uint8_t record[1 + sizeof number] = {kKind<T>};
  std::memcpy(record + 1, &number, sizeof number);
  return records.Append(record) != nullptr;
}

// Returns the address of the number at the position, or null when it has another type or runs past the end.
template <class T, class Records>
auto NumberAt(Records& records, uint32_t position) {
  auto* record = records.At(position);
  return record && *record == kKind<T> && sizeof(T) < records.Count() - position ? record + 1 : nullptr;
}

// The rank of every name of a pool by its position. Names that differ only in case share one; 0 is the empty name.
std::vector<uint16_t> RankNames(const DynArray<char16_t>& pool) {
  std::vector<std::pair<std::u16string_view, uint32_t>> names;
  for (uint32_t at = 0; at < pool.Count(); at += static_cast<uint32_t>(names.back().first.size()) + 1) {
    names.emplace_back(TextAt(pool, at), at);
  }
  std::sort(names.begin(), names.end(), [](const auto& a, const auto& b) { return WcsCmpEx(a.first, b.first) < 0; });
  std::vector<uint16_t> ranks(pool.Count());
  std::u16string_view last;
  uint16_t rank = 0;
  for (const auto& [name, at] : names) {
    if (WcsCmpEx(last, name) != 0) ++rank;
    ranks[at] = rank;
    last = name;
  }
  return ranks;
}

// A name to compare with those of many nodes. After the first match, comparing positions in the pool is enough.
class WantedName {
public:
  WantedName(std::u16string_view name, const DynArray<char16_t>& pool) : name_(name), pool_(pool) {}
  int Compare(uint16_t position) {
    if (position == equal_) return 0;
    const int order = WcsCmpEx(TextAt(pool_, position), name_);
    if (order == 0) equal_ = position;
    return order;
  }

private:
  std::u16string_view name_;
  const DynArray<char16_t>& pool_;
  uint32_t equal_ = 0xFFFFFFFF;
};

}  // namespace

void XmlTree::Clear() {
  nodes_.Free();
  tagNames_.Free();
  attrNames_.Free();
  values_.Free();
  docNames_.Free();
  index_.Free();
  typedValues_.Free();
  block_.reset();
  lastTop_ = kNone;
  stamp_ = 0xFFFFFFFF;
  indexed_ = typed_ = fromCache_ = false;
}

// --- Walking

int32_t XmlTree::PrevSibling(int32_t node) const {
  const Node* record = At(node);
  return record && node > 0 && record[-1].parent == record->parent ? node - 1 : kNone;
}

int32_t XmlTree::NextAttr(int32_t node) const {
  const Node* record = At(node);
  return record && !(record->valueRef & kLastOfRun) && At(node + 1) ? node + 1 : kNone;
}

std::u16string_view XmlTree::TagName(int32_t node) const {
  const Node* record = At(node);
  return record ? TextAt(tagNames_.WideChars(), record->tag) : std::u16string_view();
}

std::u16string_view XmlTree::AttrName(int32_t node) const {
  const Node* record = At(node);
  return record ? TextAt(attrNames_.WideChars(), record->attr) : std::u16string_view();
}

std::u16string_view XmlTree::Value(int32_t node) const {
  const Node* record = At(node);
  return record && !(record->valueRef & kTypedValue) ? TextAt(values_, record->valueRef & kPosition)
                                                     : std::u16string_view();
}

int32_t XmlTree::CountChildren(int32_t node, std::u16string_view tag) const {
  const StringDict::Entry* name = tagNames_.FindW(tag);
  int32_t count = 0;
  for (int32_t child = name ? FirstChild(node) : kNone; child != kNone; child = NextSibling(child)) {
    count += At(child)->tag == name->offset;
  }
  return count;
}

int32_t XmlTree::NthChild(int32_t node, int32_t n, std::u16string_view tag) const {
  const StringDict::Entry* name = tagNames_.FindW(tag);
  if (!name || n < 0) return kNone;
  int32_t child = FirstChild(node);
  for (; child != kNone; child = NextSibling(child)) {
    if (At(child)->tag == name->offset && n-- == 0) break;
  }
  return child;
}

int32_t XmlTree::FindNextTagged(int32_t from, std::u16string_view tag, bool& checkFirst) const {
  int32_t node = checkFirst ? from : NextSibling(from);
  checkFirst = false;
  while (At(node) && !TextIs(tagNames_.WideChars(), At(node)->tag, tag)) node = NextSibling(node);
  return At(node) ? node : kNone;
}

int32_t XmlTree::FindAttr(int32_t element, std::u16string_view name) const {
  int32_t node = At(element) ? element : kNone;
  while (node != kNone && !TextIs(attrNames_.WideChars(), At(node)->attr, name)) node = NextAttr(node);
  return node;
}

// --- Typed values

bool XmlTree::TypeValues(NumberFormat format, std::initializer_list<std::u16string_view> names) {
  if (indexed_) return false;
  std::vector<uint32_t> attrs;
  for (const std::u16string_view name : names) {
    const StringDict::Entry* entry = attrNames_.FindW(name);
    if (entry && TextIs(attrNames_.WideChars(), entry->offset, name)) attrs.push_back(entry->offset);
  }
  typed_ = true;
  if (typedValues_.IsView()) typedValues_ = DynArray<uint8_t>(typedValues_);  // a compacted tree can still be typed
  for (Node& node : nodes_) {
    if ((node.valueRef & kTypedValue) || std::find(attrs.begin(), attrs.end(), node.attr) == attrs.end()) continue;
    const std::u16string_view text = TextAt(values_, node.valueRef & kPosition);
    const uint32_t position = typedValues_.Count();
    const bool stored = format == kDouble ? AppendNumber(typedValues_, WcsToDouble(text))
                                          : AppendNumber(typedValues_, format == kDecimal ? WcsToInt(text)
                                                                       : format == kHex   ? WcsHexToUInt(text)
                                                                                          : WcsBinToUInt(text));
    if (!stored) return false;
    node.valueRef = position | kTypedValue | (node.valueRef & kLastOfRun);
  }
  return true;
}

XmlTree::TypedValue XmlTree::ValueOf(const Node& node) const {
  const uint32_t position = node.valueRef & kPosition;
  if (!(node.valueRef & kTypedValue)) {
    const std::u16string_view text = TextAt(values_, position);
    return text.data() ? TypedValue(text) : TypedValue();
  }
  const auto read = [&]<class T>(T number) {
    const uint8_t* bytes = NumberAt<T>(typedValues_, position);
    if (bytes) std::memcpy(&number, bytes, sizeof number);
    return bytes ? TypedValue(number) : TypedValue();
  };
  const TypedValue integer = read(int32_t{});
  return integer.index() ? integer : read(double{});
}

bool XmlTree::GetTypedValue(int32_t node, TypedValue& out) const {
  const Node* record = At(node);
  out = record ? ValueOf(*record) : TypedValue();
  return out.index() != 0;
}

bool XmlTree::SetTypedValue(int32_t node, const TypedValue& value) {
  const Node* record = At(node);
  if (!record || !(record->valueRef & kTypedValue)) return false;
  const auto write = [&]<class T>(const T* number) {
    uint8_t* bytes = number ? NumberAt<T>(typedValues_, record->valueRef & kPosition) : nullptr;
    if (bytes) std::memcpy(bytes, number, sizeof *number);
    return bytes != nullptr;
  };
  const bool written = write(std::get_if<int32_t>(&value)) || write(std::get_if<double>(&value));
  modCount_ += written;
  return written;
}

bool XmlTree::SetUserData(int32_t node, uint32_t word) {
  Node* record = At(node);
  if (record) record->user = word;
  return record != nullptr;
}

uint32_t XmlTree::GetUserData(int32_t node) const {
  const Node* record = At(node);
  return record ? record->user : 0xFFFFFFFF;
}

void XmlTree::ResetUserData() {
  for (Node& node : nodes_) node.user = 0xFFFFFFFF;
}

// --- Looking up

// Sorted by document, element, attribute and value, each without regard to case; equal nodes stay in their order.
bool XmlTree::BuildIndex() {
  const std::vector<uint16_t> docs = RankNames(docNames_);
  const std::vector<uint16_t> tags = RankNames(tagNames_.WideChars());
  const std::vector<uint16_t> attrs = RankNames(attrNames_.WideChars());
  const auto rank = [](const std::vector<uint16_t>& ranks, uint16_t position) {
    return position < ranks.size() ? uint64_t{ranks[position]} : 0;
  };
  struct Place {
    uint64_t names;
    uint16_t node;
  };
  std::vector<Place> places;
  places.reserve(nodes_.Count());
  for (const Node& node : nodes_) {
    const uint64_t names = rank(docs, node.doc) << 32 | rank(tags, node.tag) << 16 | rank(attrs, node.attr);
    places.push_back({names, static_cast<uint16_t>(places.size())});
  }
  std::sort(places.begin(), places.end(), [this](const Place& a, const Place& b) {
    if (a.names != b.names) return a.names < b.names;
    const int order = CompareValues(ValueOf(nodes_[a.node]), ValueOf(nodes_[b.node]));
    return order ? order < 0 : a.node < b.node;
  });
  index_.Free();
  indexed_ = places.empty() || index_.Extend(static_cast<uint32_t>(places.size()));
  for (uint32_t i = 0; i < index_.Count(); ++i) index_[i] = places[i].node;
  return indexed_;
}

int32_t XmlTree::FindByPath(std::u16string_view doc, std::u16string_view tag, std::u16string_view attr,
                            const TypedValue& value) const {
  if (!indexed_ || index_.Count() != nodes_.Count()) return kNone;
  WantedName wantedDoc(doc, docNames_);
  WantedName wantedTag(tag, tagNames_.WideChars());
  WantedName wantedAttr(attr, attrNames_.WideChars());
  const auto compare = [&](uint16_t number) {
    const Node& node = nodes_[number];
    int order = wantedDoc.Compare(node.doc);
    if (order == 0) order = wantedTag.Compare(node.tag);
    if (order == 0 && !attr.empty()) order = wantedAttr.Compare(node.attr);
    if (order == 0 && !attr.empty() && value.index()) order = CompareValues(ValueOf(node), value);
    return order;
  };
  const uint16_t* found =
      std::partition_point(index_.begin(), index_.end(), [&](uint16_t n) { return compare(n) < 0; });
  return found != index_.end() && compare(*found) == 0 ? *found : kNone;
}

int32_t XmlTree::FindOwnerElement(std::u16string_view doc, std::u16string_view tag, std::u16string_view attr,
                                  const TypedValue& value) const {
  int32_t node = FindByPath(doc, tag, attr, value);
  while (node > 0 && !(nodes_[node - 1].valueRef & kLastOfRun)) --node;
  return node > 0 ? node : kNone;
}

uint32_t XmlTree::Checksum() const {
  uint32_t crc = Crc32Update(0, nodes_.Data(), nodes_.Span().size_bytes());
  for (const auto* chars : {&tagNames_.WideChars(), &attrNames_.WideChars(), &values_}) {
    crc = Crc32Update(crc, chars->Data(), chars->Span().size_bytes());
  }
  return crc;
}

uint16_t XmlTree::AddName(StringDict& names, std::u16string_view name) {
  const uint32_t position = name.size() <= kMaxName ? names.AddKeyW(name, 0xFFFFFFFF) : kNoLink;
  return position < kNoLink ? static_cast<uint16_t>(position) : kNoLink;
}
