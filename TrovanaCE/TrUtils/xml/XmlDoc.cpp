#include "TrUtils/xml/XmlDoc.h"

#include <algorithm>
#include <cassert>

#include "TrUtils/CoreThread.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/Strings.h"

namespace {

ZipArchive* languagePack = nullptr;

// Reads the number at the start of the text and ignores what follows it.
int32_t ScanNumber(std::u16string_view text, int32_t fallback) {
  int32_t value = fallback;
  return ScanEngineW(text, u"%d", &value) == 1 ? value : fallback;
}

template <class Entries>
auto Place(Entries& entries, std::u16string_view name) {
  return std::lower_bound(
      entries.begin(), entries.end(), name,
      [](const AttrMap::Entry& entry, std::u16string_view wanted) { return entry.first.compare(wanted) < 0; });
}

}  // namespace

const std::u16string* AttrMap::Find(std::u16string_view name) const {
  const auto place = Place(entries_, name);
  return place != entries_.end() && place->first == name ? &place->second : nullptr;
}

std::u16string_view AttrMap::GetString(std::u16string_view name, std::u16string_view fallback) const {
  const std::u16string* value = Find(name);
  return value ? *value : fallback;
}

int32_t AttrMap::ScanInt(std::u16string_view name, int32_t fallback) const {
  return ScanNumber(GetString(name), fallback);
}

void AttrMap::Set(std::u16string_view name, std::u16string_view value) {
  const auto place = Place(entries_, name);
  if (place != entries_.end() && place->first == name) {
    place->second = value;
  } else {
    entries_.emplace(place, name, value);
  }
}

void XmlDoc::SetArchive(ZipArchive* archive) { languagePack = archive; }

// --- Loading

bool XmlDoc::Load(std::u16string_view name) {
  assert(IsCoreThread());
  if (!name.empty() && name != fileName_) {
    fileName_ = name;
    overrides_.clear();
  }
  tree_.Clear();
  const std::u16string_view path = std::u16string_view(fileName_).substr(fileName_.rfind(u'\\') + 1);
  const std::string entryName(path.begin(), path.end());
  const ZipEntry* entry = languagePack ? languagePack->FindEntry(entryName) : nullptr;
  if (!entry || entry->size == 0) return false;
  // Entries of one name and time exist in different packs; their contents tell them apart.
  const uint32_t stamp = entry->dosTime ^ entry->crc;
  if (LoadCache(stamp)) return true;

  std::vector<uint8_t> bytes;
  if (!languagePack->ReadMember({entryName}, bytes, ChartSource::kMaxResource)) return false;
  if (!Parse(Utf16Text(bytes), fileName_)) return false;
  tree_.SetStamp(stamp);
  (void)tree_.SaveBinary(CachePath());  // Without the cache the next start only parses again.
  return true;
}

bool XmlDoc::LoadText(std::u16string_view text) {
  tree_.Clear();
  overrides_.clear();
  return Parse(text, u"xml");
}

bool XmlDoc::Parse(std::u16string_view text, std::u16string_view docName) {
  int32_t line = 0;
  if (tree_.ParseText(text, docName, &line) && tree_.Compact()) return true;
  tree_.Clear();
  LogPrintf("Error loading '%s': line %d", WcsToMb(docName, kCpCyrillic).c_str(), line);
  return false;
}

std::u16string XmlDoc::CachePath() const { return ProgramPath(WithExtension(PathFile(fileName_), u".bxml")); }

bool XmlDoc::LoadCache(uint32_t stamp) {
  // Before the first start there is no cache, and that is no error to be logged.
  FileRecord cache;
  if (GetFileRecord(CachePath(), cache) && tree_.LoadBinary(CachePath()) && tree_.Stamp() == stamp) return true;
  tree_.Clear();
  return false;
}

void XmlDoc::Clear() {
  tree_.Clear();
  SetPos(XmlTree::kNone);
}

// --- Moving

void XmlDoc::SetPos(int32_t node) {
  cursor_.node = node;
  cursor_.path.clear();
  cursor_.last = cursor_.left = {};
}

bool XmlDoc::PopPos() {
  if (cursor_.positions.empty()) return false;
  SetPos(cursor_.positions.back());
  cursor_.positions.pop_back();
  return true;
}

bool XmlDoc::Find(std::u16string_view name, int32_t n) {
  // Panels lie in panels of the same name: a loop that leaves each element goes on among the children first.
  int32_t node = NextOf(cursor_.left, name, n);
  if (node == XmlTree::kNone && cursor_.last.Precedes(name, n)) {
    node = NextOf(cursor_.last, name, n);
    if (node == XmlTree::kNone) return false;
    cursor_.node = cursor_.last.node = node;
    cursor_.last.n = n;
    cursor_.left = {};
    return true;
  }
  const bool fromRoot = name.starts_with(u"\\\\");
  if (node == XmlTree::kNone) {
    node = fromRoot ? FindPath(tree_.Root(), name.substr(2), n) : FindPath(cursor_.node, name, n);
  }
  if (node == XmlTree::kNone) return false;
  if (fromRoot) {
    SetPos(node);
  } else {
    cursor_.node = node;
    cursor_.path.push_back(std::move(cursor_.last));
    cursor_.last = {std::u16string(name), n, node};
    cursor_.left = {};
  }
  return true;
}

int32_t XmlDoc::NextOf(const FindState& state, std::u16string_view name, int32_t n) const {
  int32_t node = state.Precedes(name, n) ? tree_.NextSibling(state.node) : XmlTree::kNone;
  while (node != XmlTree::kNone && WcsCmpEx(tree_.TagName(node), name) != 0) node = tree_.NextSibling(node);
  return node;
}

int32_t XmlDoc::FindPath(int32_t node, std::u16string_view path, int32_t n) const {
  for (size_t at = 0, end = 0; end != path.npos && node != XmlTree::kNone; at = end + 1) {
    end = path.find(u'\\', at);
    node = FindStep(node, path.substr(at, end - at), n);
  }
  return node;
}

int32_t XmlDoc::FindStep(int32_t parent, std::u16string_view step, int32_t n) const {
  const size_t colon = std::min(step.find(u':'), step.size());
  const size_t equals = std::min(step.find(u'=', colon), step.size());
  const std::u16string_view tag = step.substr(0, colon);
  const std::u16string_view attr = step.substr(colon, equals - colon);  // with its colon
  const std::u16string_view value = step.substr(equals);                // with its '='
  int32_t child = tree_.NthChild(parent, n, tag);
  if (child == XmlTree::kNone || attr.size() < 2 || value.size() < 2) return child;
  const auto matches = [&](int32_t element) {
    const int32_t node = tree_.FindAttr(element, attr.substr(1));
    return node != XmlTree::kNone && tree_.Value(node) == value.substr(1);
  };
  bool checkFirst = false;
  child = tree_.NthChild(parent, 0, tag);
  while (child != XmlTree::kNone && !matches(child))
    child = tree_.FindNextTagged(child, tree_.TagName(child), checkFirst);
  return child;
}

void XmlDoc::Leave() {
  cursor_.node = tree_.Parent(cursor_.node);
  cursor_.left = std::move(cursor_.last);
  cursor_.last = {};
  if (cursor_.path.empty()) return;
  cursor_.last = std::move(cursor_.path.back());
  cursor_.path.pop_back();
}

// --- Reading

std::u16string_view XmlDoc::GetAttr(std::u16string_view name, std::u16string_view fallback) const {
  if (!overrides_.empty()) {
    const auto own = overrides_.find(cursor_.node);
    const std::u16string* value = own != overrides_.end() ? own->second.Find(name) : nullptr;
    if (value) return *value;
  }
  const int32_t node = tree_.FindAttr(cursor_.node, name);
  return node != XmlTree::kNone ? tree_.Value(node) : fallback;
}

int32_t XmlDoc::GetAttrInt(std::u16string_view name, int32_t fallback) const {
  return ScanNumber(GetAttr(name), fallback);
}

AttrMap XmlDoc::Attributes() const {
  AttrMap map;
  for (int32_t node = cursor_.node; node != XmlTree::kNone; node = tree_.NextAttr(node)) {
    const std::u16string_view name = tree_.AttrName(node);
    if (name.data()) map.Set(name, tree_.Value(node));
  }
  const auto own = overrides_.find(cursor_.node);
  if (own != overrides_.end()) {
    for (const AttrMap::Entry& entry : own->second) map.Set(entry.first, entry.second);
  }
  return map;
}

void XmlDoc::SetAttr(std::u16string_view name, std::u16string_view value) {
  if (cursor_.node != XmlTree::kNone) overrides_[cursor_.node].Set(name, value);
}
