// The tree in one block and in its cache file: a header, then the nine arrays as they lie in memory, without gaps,
// and a seal.
#include <algorithm>
#include <cstring>
#include <new>

#include "TrUtils/files/Seal.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/xml/XmlTree.h"

struct XmlTree::CacheHeader {
  struct Array {
    uint32_t offset = 0;  // in the file
    uint32_t count = 0;   // of elements
  };
  static constexpr int kArrays = 9;

  char magic[4] = {'M', 'X', 'r', 'T'};
  uint32_t version = 2;
  uint32_t headerSize = 104;
  uint32_t stamp = 0;
  uint32_t checksum = 0;
  int32_t lastTop = 0;
  uint32_t indexed = 0;
  uint32_t typed = 0;
  Array arrays[kArrays];
};

namespace {

constexpr uint64_t Words(uint64_t bytes) { return (bytes + 3) / 4; }

bool EndsInNul(const DynArray<char16_t>& pool) { return pool.Empty() || pool[pool.Count() - 1] == 0; }

}  // namespace

// Visits the tree's arrays in the order in which the file holds them.
template <class Tree, class Visit>
void XmlTree::ForEachArray(Tree& tree, Visit visit) {
  visit(tree.nodes_);
  visit(tree.docNames_);
  visit(tree.tagNames_.Entries());
  visit(tree.tagNames_.WideChars());
  visit(tree.attrNames_.Entries());
  visit(tree.attrNames_.WideChars());
  visit(tree.values_);
  visit(tree.index_);
  visit(tree.typedValues_);
}

bool XmlTree::Compact() {
  uint64_t words = 0;
  ForEachArray(*this, [&words](const auto& array) { words += Words(array.Span().size_bytes()); });
  std::unique_ptr<uint32_t[]> block(new (std::nothrow) uint32_t[words]);
  if (!block) return false;
  uint32_t* place = block.get();
  ForEachArray(*this, [&place]<class T>(DynArray<T>& array) {
    T* moved = reinterpret_cast<T*>(place);
    std::copy(array.begin(), array.end(), moved);
    array.AttachExternal(moved, array.Count());
    place += Words(array.Span().size_bytes());
  });
  block_ = std::move(block);
  return true;
}

bool XmlTree::SaveBinary(std::u16string_view path) const {
  CacheHeader header;
  static_assert(sizeof header == 104);
  header.stamp = stamp_;
  header.checksum = Checksum();
  header.lastTop = lastTop_;
  header.indexed = indexed_;
  header.typed = typed_;
  CacheHeader::Array* record = header.arrays;
  uint64_t position = sizeof header;
  ForEachArray(*this, [&](const auto& array) {
    *record++ = {static_cast<uint32_t>(position), array.Count()};
    position += array.Span().size_bytes();
  });
  if (path.empty() || position > 0xFFFFFFFF) return false;
  std::vector<uint8_t> file;
  file.reserve(position + kSealBytes);
  AppendBytes<CacheHeader>(file, {&header, 1});
  ForEachArray(*this, [&file]<class T>(const DynArray<T>& array) { AppendBytes<T>(file, array.Span()); });
  AppendSeal(file);
  return WriteWholeFile(path, file.data(), file.size());
}

bool XmlTree::LoadBinary(std::u16string_view path) {
  Clear();
  if (path.empty()) return false;
  if (ReadCache(path)) {
    fromCache_ = true;
    return true;
  }
  Clear();
  LogPrintf("'%s' is not restored", WcsToMb(path, kCpCyrillic).c_str());
  return false;
}

bool XmlTree::ReadCache(std::u16string_view path) {
  UtilFile file;
  CacheHeader header;
  const CacheHeader expected;
  if (!file.OpenRead(path) || !file.ReadExact(&header, sizeof header) ||
      std::memcmp(header.magic, expected.magic, sizeof header.magic) != 0 || header.version != expected.version) {
    return false;
  }
  stamp_ = header.stamp;
  lastTop_ = header.lastTop;
  indexed_ = header.indexed;
  typed_ = header.typed;

  // The arrays must fill the file without gaps. That is checked before any memory is reserved for them.
  uint64_t size = sizeof header;
  bool sound = true;
  const CacheHeader::Array* record = header.arrays;
  ForEachArray(*this, [&]<class T>(const DynArray<T>&) {
    sound = sound && record->offset == size;
    size += uint64_t{record++->count} * sizeof(T);
  });
  if (!sound || (size != file.Size() && size + kSealBytes != file.Size())) return false;
  block_.reset(new (std::nothrow) uint32_t[Words(file.Size())]);
  uint8_t* place = reinterpret_cast<uint8_t*>(block_.get());
  if (!block_ || !file.Seek(0) || !file.ReadExact(place, file.Size()) || IsSealBroken({place, file.Size()}))
    return false;

  place += sizeof header;
  record = header.arrays;
  ForEachArray(*this, [&]<class T>(DynArray<T>& array) {
    const uint32_t count = record++->count;
    if (reinterpret_cast<uintptr_t>(place) % alignof(T) == 0) {
      array.AttachExternal(reinterpret_cast<T*>(place), count);
    } else if (T* copy = array.Extend(count)) {  // the entries of a dictionary: a few hundred
      std::memcpy(copy, place, count * sizeof(T));
    }
    sound = sound && array.Count() == count;
    place += count * sizeof(T);
  });
  // Without a seal the tree's own checksum has to do. Everything else is checked where it is used.
  return sound && nodes_.Count() <= kMaxNodes && (!indexed_ || index_.Count() == nodes_.Count()) &&
         std::all_of(index_.begin(), index_.end(), [this](uint16_t node) { return node < nodes_.Count(); }) &&
         EndsInNul(docNames_) && EndsInNul(tagNames_.WideChars()) && EndsInNul(attrNames_.WideChars()) &&
         EndsInNul(values_) && (size != file.Size() || Checksum() == header.checksum);
}
