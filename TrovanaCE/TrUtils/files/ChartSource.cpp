#include "TrUtils/files/ChartSource.h"

bool ChartSource::ReadMember(const SourceMember& member, std::vector<uint8_t>& bytes, uint32_t maxSize) {
  bytes.clear();
  const std::unique_ptr<jStream> stream = OpenStream(member);
  return stream && stream->Size() <= maxSize && stream->ReadBytes(bytes, stream->Size());
}

std::unique_ptr<jStream> ChartSource::LoadStream(const SourceMember& member) {
  std::vector<uint8_t> bytes;
  if (!ReadMember(member, bytes)) return nullptr;
  return std::make_unique<jMemStream>(std::move(bytes));
}

bool ChartSource::ExtractMember(const SourceMember& member, UtilFile& file) {
  constexpr uint32_t kPiece = 1024 * 1024;
  const std::unique_ptr<jStream> stream = OpenStream(member);
  if (!stream) return false;
  for (uint32_t left = stream->Size(); left > 0;) {
    const std::span<const uint8_t> piece = stream->ReadTemp(std::min(left, kPiece));
    if (piece.empty() || !file.Write(piece.data(), piece.size())) return false;
    left -= static_cast<uint32_t>(piece.size());
  }
  return true;
}
