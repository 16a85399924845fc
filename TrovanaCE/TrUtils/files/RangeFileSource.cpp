#include "TrUtils/files/RangeFileSource.h"

#include "TrUtils/files/PackedReader.h"

std::unique_ptr<jStream> RangeFileSource::OpenStream(const SourceMember& member) {
  auto range = std::make_unique<jWindowStream>(file_, member.offset, member.size);
  // A short range means that the file was truncated.
  if (!file_.IsOpen() || range->Size() != member.size) return nullptr;
  if (member.packed) return PackedReader::Open(std::move(range));
  return range;
}
