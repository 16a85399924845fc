#include "mapdata/objects/TablePages.h"

#include <algorithm>

#include "TrUtils/files/jStream.h"

bool TablePages::Attach(jStream& stream, uint32_t offset, uint64_t size) {
  *this = {};
  if (size != 0 && offset + size > stream.Size()) return false;
  stream_ = &stream;
  offset_ = offset;
  size_ = static_cast<uint32_t>(size);
  pages_.resize((size_ + kPageSize - 1) / kPageSize);
  return true;
}

std::span<const uint8_t> TablePages::Read(uint32_t place, size_t size) const {
  if (place >= size_) return {};
  size = std::min<size_t>(size, size_ - place);
  Page& page = pages_[place / kPageSize];
  const size_t within = place % kPageSize;
  if (!page.bytes) {
    const size_t start = place - within;
    const size_t length = std::min(kPageSize + kJoined, size_ - start);
    auto bytes = std::make_unique_for_overwrite<uint8_t[]>(length);
    if (!stream_->Seek(static_cast<uint32_t>(offset_ + start)) || !stream_->ReadExact(bytes.get(), length)) return {};
    page = {std::move(bytes), length};
    ++loaded_;
  }
  if (within + size <= page.size) return {page.bytes.get() + within, page.size - within};
  if (!stream_->Seek(offset_ + place) || !stream_->ReadBytes(joined_, size)) return {};
  return joined_;
}

void TablePages::Trim() const {
  for (; loaded_ > kMaxPages; next_ = (next_ + 1) % pages_.size()) {
    if (pages_[next_].bytes) --loaded_;
    pages_[next_] = {};
  }
}
