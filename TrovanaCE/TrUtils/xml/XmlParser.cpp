// Reads XML text into a tree in one pass, without a stack: an end tag steps back to the parent of the open node.
//
// It takes a strict subset: attribute values in double quotes, no blank between an element's bare name and the end of
// its tag, '>' in texts and values only as an entity, five entities. A text that ends early, with elements still open,
// is taken as far as it goes.
#include <algorithm>
#include <array>
#include <new>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/xml/XmlTree.h"

namespace {

// The classes of characters that the loops below stop at. All other characters are passed over.
enum CharKind : uint8_t {
  kAlways = 0x01,  // NUL ends the text, and LF is counted for line numbers.
  kReturn = 0x02,
  kBlank = 0x04,  // blank and tab
  kAngle = 0x08,  // < and >
  kSlash = 0x10,
  kEquals = 0x20,
  kQuote = 0x40,
  kEscape = 0x80,  // & and backslash
};
constexpr std::array<uint8_t, 128> kKinds = [] {
  std::array<uint8_t, 128> kinds{};
  kinds[0] = kinds['\n'] = kAlways;
  kinds['\r'] = kReturn;
  kinds[' '] = kinds['\t'] = kBlank;
  kinds['<'] = kinds['>'] = kAngle;
  kinds['/'] = kSlash;
  kinds['='] = kEquals;
  kinds['"'] = kQuote;
  kinds['&'] = kinds['\\'] = kEscape;
  return kinds;
}();

inline uint8_t KindOf(char16_t c) { return c < kKinds.size() ? kKinds[c] : 0; }

constexpr ptrdiff_t kMaxValue = 511;         // characters between the quotes
constexpr uint64_t kMaxValues = 0x0FFFFFFF;  // characters in all

constexpr std::pair<std::u16string_view, char16_t> kEntities[] = {
    {u"&amp;", '&'}, {u"&lt;", '<'}, {u"&gt;", '>'}, {u"&quot;", '"'}, {u"&apos;", '\''}};

// Positions of the names seen last, by their spelling in the text: the dictionary is searched only for new ones.
class NameCache {
public:
  struct Slot {
    std::u16string_view name;
    uint16_t position = 0;
    bool used = false;

    // std::equal compares memory; the views' own operator goes character by character.
    bool Holds(std::u16string_view wanted) const {
      return used && name.size() == wanted.size() && std::equal(name.begin(), name.end(), wanted.begin());
    }
  };
  Slot& For(std::u16string_view name) {
    if (name.empty()) return slots_[0];
    const uint32_t ends = name.front() + name.back() * 11u + name[name.size() / 2] * 5u;
    return slots_[(ends + name.size() * 37) % slots_.size()];
  }

private:
  std::array<Slot, 256> slots_;
};

}  // namespace

// Nodes and values, which are most of a document, go straight into the block that the tree keeps: growing arrays step
// by step costs more than reading the text.
class XmlParser {
public:
  XmlParser(XmlTree& tree, std::u16string_view text) : tree_(tree), at_(text.data()), end_(at_ + text.size()) {}

  bool MakeRoom();
  bool Run(std::u16string_view docName);
  // Hands the nodes and values that were read over to the tree.
  void Finish();
  int32_t Line() const { return line_; }

private:
  using Node = XmlTree::Node;
  static constexpr int32_t kNone = XmlTree::kNone;

  // These move to the next character of the given kinds, or the next that is no blank. They return false at the end of
  // the text.
  bool SkipTo(uint8_t kinds);
  bool SkipBlanks();
  // Moves past the next '>' that is preceded by `before`.
  bool SkipPastClosing(std::u16string_view before);
  bool Looking(std::u16string_view at) const { return std::u16string_view(at_, end_ - at_).starts_with(at); }
  std::u16string_view Since(const char16_t* begin) const { return {begin, static_cast<size_t>(at_ - begin)}; }

  // Each of these starts at its construct's first character and returns false for an error. In most places the end of
  // the text is no error; the loop in Run notices it.
  bool Markup();
  bool EndTag();
  bool StartTag();
  bool Attributes();
  bool CloseStartTag(int32_t element);
  // Reads up to the closing character, without consuming it. `valueRef` receives the position of the decoded value.
  bool Value(char16_t closing, uint32_t& valueRef);
  char16_t Entity();
  bool Name(StringDict& names, NameCache& cache, std::u16string_view name, uint16_t& position);

  // Adds the record as a new element or, given a previous attribute, as the next attribute. Returns kNone when the tree
  // is full.
  int32_t AddNode(int32_t previousAttr);

  XmlTree& tree_;
  std::unique_ptr<uint32_t[]> block_;
  Node* nodes_ = nullptr;
  char16_t* values_ = nullptr;
  uint32_t nodeCount_ = 0;
  uint32_t valueCount_ = 0;

  const char16_t* at_;
  const char16_t* end_;
  int32_t line_ = 1;
  Node record_;  // the node being read
  int32_t parent_ = kNone;
  int32_t prevSibling_ = kNone;
  NameCache tags_;
  NameCache attrs_;
};

bool XmlParser::MakeRoom() {
  nodeCount_ = tree_.nodes_.Count();
  valueCount_ = tree_.values_.Count();
  // The text's length bounds both arrays: a node takes at least "<>", and a value's NUL takes the place of its closing
  // character. Pages that stay unused are never touched.
  const uint64_t size = end_ - at_;
  const uint64_t nodes = std::min<uint64_t>(XmlTree::kMaxNodes, nodeCount_ + size / 2);
  const uint64_t values = valueCount_ + size;
  if (values > kMaxValues) return false;
  const uint64_t nodeWords = nodes * sizeof(Node) / sizeof(uint32_t);
  block_.reset(new (std::nothrow) uint32_t[nodeWords + values / 2 + 1]);
  if (!block_) return false;
  nodes_ = reinterpret_cast<Node*>(block_.get());
  values_ = reinterpret_cast<char16_t*>(block_.get() + nodeWords);
  std::copy(tree_.nodes_.begin(), tree_.nodes_.end(), nodes_);
  std::copy(tree_.values_.begin(), tree_.values_.end(), values_);
  return true;
}

void XmlParser::Finish() {
  tree_.nodes_.AttachExternal(nodes_, nodeCount_);
  tree_.values_.AttachExternal(values_, valueCount_);
  tree_.block_ = std::move(block_);
}

bool XmlParser::SkipTo(uint8_t kinds) {
  for (kinds |= kAlways; at_ != end_; ++at_) {
    if (!(KindOf(*at_) & kinds)) continue;
    if (*at_ == 0) end_ = at_;
    if (*at_ != '\n') break;
    ++line_;
  }
  return at_ != end_;
}

bool XmlParser::SkipBlanks() {
  for (; at_ != end_ && (KindOf(*at_) & (kBlank | kReturn | kAlways)); ++at_) {
    if (*at_ == '\n') ++line_;
    if (*at_ != 0) continue;
    end_ = at_;
    break;
  }
  return at_ != end_;
}

bool XmlParser::SkipPastClosing(std::u16string_view before) {
  const char16_t* begin = at_;
  while (SkipTo(kAngle)) {
    const bool closed = *at_ == '>' && Since(begin).ends_with(before);
    ++at_;
    if (closed) return true;
  }
  return false;
}

bool XmlParser::Run(std::u16string_view docName) {
  const uint32_t position = tree_.docNames_.Count();
  tree_.docNames_.Append(docName);
  if (position >= XmlTree::kNoLink || !tree_.docNames_.Push(0)) return false;
  record_.doc = static_cast<uint16_t>(position);
  prevSibling_ = tree_.lastTop_;
  if (Looking(u"\uFEFF")) ++at_;
  while (SkipBlanks()) {
    const char16_t c = *at_;
    if (c == '<') {
      ++at_;
      if (!Markup()) return false;
    } else if (c == '>') {
      return false;
    } else if (parent_ == kNone || c == '/' || c == '=' || c == '"') {
      ++at_;
    } else if (!Value('<', nodes_[parent_].valueRef)) {
      return false;
    }
  }
  return true;
}

bool XmlParser::Markup() {
  if (Looking(u"/")) return EndTag();
  if (Looking(u"?")) return SkipPastClosing(u"");
  if (!Looking(u"!--")) return StartTag();
  at_ += 3;
  return SkipPastClosing(u"--");
}

bool XmlParser::EndTag() {
  ++at_;
  const char16_t* name = parent_ != kNone ? tree_.tagNames_.KeyAtW(nodes_[parent_].tag) : nullptr;
  if (!name) return false;
  for (; *name && at_ != end_ && *at_ == *name; ++name) ++at_;
  if (*name || !Looking(u">")) return false;
  ++at_;
  prevSibling_ = parent_;
  parent_ = nodes_[parent_].parent != XmlTree::kNoLink ? nodes_[parent_].parent : kNone;
  return true;
}

bool XmlParser::StartTag() {
  const char16_t* begin = at_;
  if (!SkipTo(kAngle | kBlank | kSlash)) return true;
  if (*at_ == '<' || !Name(tree_.tagNames_, tags_, Since(begin), record_.tag)) return false;
  if (KindOf(*at_) == kBlank) return SkipBlanks() && Attributes();
  record_.attr = XmlTree::kNoLink;
  record_.valueRef = XmlTree::kNoValue;
  const int32_t element = AddNode(kNone);
  // A text that ends right after an opening tag is an error.
  return CloseStartTag(element) && (parent_ != element || SkipBlanks());
}

bool XmlParser::Attributes() {
  int32_t element = kNone;
  int32_t last = kNone;
  do {
    const char16_t* begin = at_;
    if (!SkipTo(kAngle | kEquals)) return true;
    if (*at_ != '=' || !Name(tree_.attrNames_, attrs_, Since(begin), record_.attr)) return false;
    ++at_;
    if (!SkipBlanks() || *at_ != '"') return false;
    ++at_;
    if (!Value('"', record_.valueRef)) return false;
    if (at_ == end_) return true;
    ++at_;
    if (!SkipBlanks()) return false;
    last = AddNode(last);
    if (element == kNone) element = last;
  } while (last != kNone && *at_ != '/' && *at_ != '>');
  return last != kNone && CloseStartTag(element);
}

// A node that found no room in the tree ends the parse: half a document would look like a whole one.
bool XmlParser::CloseStartTag(int32_t element) {
  const bool empty = *at_ == '/';
  if (element == kNone || (empty && !Looking(u"/>"))) return false;
  at_ += empty ? 2 : 1;
  prevSibling_ = empty ? element : kNone;
  if (!empty) parent_ = element;
  return true;
}

int32_t XmlParser::AddNode(int32_t previousAttr) {
  if (nodeCount_ == XmlTree::kMaxNodes) return kNone;
  const uint16_t number = static_cast<uint16_t>(nodeCount_++);
  nodes_[number] = record_;
  nodes_[number].parent = static_cast<uint16_t>(parent_);
  if (previousAttr != kNone) {
    nodes_[previousAttr].valueRef &= ~XmlTree::kLastOfRun;
    return number;
  }
  if (prevSibling_ != kNone) {
    nodes_[prevSibling_].nextSibling = number;
  } else if (parent_ != kNone) {
    nodes_[parent_].firstChild = number;
  }
  if (parent_ == kNone) tree_.lastTop_ = number;
  return number;
}

bool XmlParser::Value(char16_t closing, uint32_t& valueRef) {
  const uint8_t kinds = kAlways | kAngle | kEscape | (closing == '"' ? kQuote : 0);
  const char16_t* begin = at_;
  char16_t* out = values_ + valueCount_;
  for (; at_ != end_; ++at_) {
    char16_t c = *at_;
    if (KindOf(c) & kinds) {
      if (c == '\n') {
        ++line_;
      } else if (c == '&') {
        c = Entity();
      } else if (c != '\\') {
        break;
      } else if (Looking(u"\\ ")) {
        continue;  // a backslash before a blank vanishes
      }
    }
    *out++ = c;
  }
  if (at_ == end_ || *at_ == 0) {
    end_ = at_;
    return true;
  }
  if (*at_ != closing || at_ - begin > kMaxValue) return false;
  *out++ = 0;
  valueRef = valueCount_ | XmlTree::kLastOfRun;
  valueCount_ = static_cast<uint32_t>(out - values_);
  return true;
}

// Stops at the entity's last character. An '&' that begins none stands for itself.
char16_t XmlParser::Entity() {
  for (const auto& [name, character] : kEntities) {
    if (!Looking(name)) continue;
    at_ += name.size() - 1;
    return character;
  }
  return '&';
}

bool XmlParser::Name(StringDict& names, NameCache& cache, std::u16string_view name, uint16_t& position) {
  NameCache::Slot& slot = cache.For(name);
  if (!slot.Holds(name)) slot = {name, XmlTree::AddName(names, name), true};
  position = slot.position;
  return position != XmlTree::kNoLink || name.size() > XmlTree::kMaxName;  // otherwise the pool is full
}

bool XmlTree::ParseText(std::u16string_view text, std::u16string_view docName, int32_t* line) {
  if (line) *line = 1;
  XmlParser parser(*this, text);
  if (docNames_.IsView() || !parser.MakeRoom()) return false;
  index_.Free();
  indexed_ = false;
  const bool parsed = parser.Run(docName);
  parser.Finish();
  if (line) *line = parser.Line();
  return parsed;
}

bool XmlTree::LoadFile(std::u16string_view path, std::u16string_view docName, int32_t* line) {
  if (line) *line = 1;
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(path, bytes)) return false;
  const bool isMarked = bytes.size() > 1 && bytes[0] == 0xFF && bytes[1] == 0xFE;
  return isMarked && ParseText(Utf16Text(bytes), docName, line);
}
