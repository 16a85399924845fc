#include "netsvc/traffic/JamCache.h"

#include <lzf.h>

#include <cstring>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/graph/jRouUpdate.h"
#include "mapdata/ChartTable.h"
#include "platform/Memory.h"

namespace {

constexpr std::u16string_view kJamsExtension = u".jam", kUpdateExtension = u".prod.upd";
constexpr size_t kLongestFolder = 260;
constexpr double kClockSlackDays = 1.0 / 144;  // The server's clock may be this far ahead.
// LZF data never unpack to more than this many times their size.
constexpr uint64_t kBestPackingRatio = 88;

// The packed bytes follow.
#pragma pack(push, 1)
struct JamFileHeader {
  char magic[8] = {'T', 'r', 'J', 'A', 'M', 'S', 0, 0};  // The magic includes the format's version.
  double time = 0;
  uint32_t mapId = 0;
  uint16_t mapVersion = 0;
  uint32_t stamp = 0;
  uint32_t version = 0;
  uint32_t variant = 0;
  uint8_t format = 0;
  uint32_t size = 0;
  uint32_t packedSize = 0;
};
#pragma pack(pop)
static_assert(sizeof(JamFileHeader) == 43);

bool IsFresh(double time) {
  const double now = OleNow();
  return now >= time - kClockSlackDays && now <= time + kJamsFreshDays;
}

std::optional<HeldJams> ParseJams(std::span<const uint8_t> file, const ChartRecord& chart, JamCache::Age age) {
  JamFileHeader header;
  if (file.size() < sizeof header || std::memcmp(file.data(), header.magic, sizeof header.magic) != 0) return {};
  std::memcpy(&header, file.data(), sizeof header);
  if ((age == JamCache::kFresh && !IsFresh(header.time)) || header.mapId != chart.mapId) return {};
  if (header.variant >= kJamVariants) {
    LogPrintf("VIn");
    return {};
  }
  if (header.mapVersion != static_cast<uint16_t>(chart.version)) return {};
  if (chart.roadElements != 0 && header.stamp != chart.roadElements) return {};
  if (header.packedSize > file.size() - sizeof header) return {};
  auto bytes = UnpackJams(file.subspan(sizeof header, header.packedSize), header.size);
  if (!bytes) return {};
  return HeldJams{std::move(*bytes), header.variant, header.format, header.time, header.version};
}

}  // namespace

std::optional<std::vector<uint8_t>> UnpackJams(std::span<const uint8_t> packed, uint32_t size) {
  if (size == 0 || size > packed.size() * kBestPackingRatio) return {};
  if (size > platform::GetMemoryStatus().availablePhysical) return {};
  std::vector<uint8_t> bytes(size);
  if (lzf_decompress(packed.data(), static_cast<unsigned>(packed.size()), bytes.data(), size) != size) return {};
  return bytes;
}

void JamCache::SetFolder(std::u16string_view folder) {
  if (folder.size() <= kLongestFolder) folder_ = folder.empty() ? u"" : WithSeparator(folder);
}

std::u16string JamCache::PathFor(const ChartRecord& chart, std::u16string_view extension) const {
  return (folder_ + std::u16string(PathName(chart.path))).append(extension);
}

void JamCache::SaveJams(const ChartRecord& chart, const HeldJams& jams) const {
  if (folder_.empty()) return;
  const auto size = static_cast<uint32_t>(jams.bytes.size());
  std::vector<uint8_t> packed(size + size / 16 + 64);  // Incompressible data grow a little.
  packed.resize(size ? lzf_compress(jams.bytes.data(), size, packed.data(), static_cast<unsigned>(packed.size())) : 0);
  const JamFileHeader header{.time = jams.time,
                             .mapId = chart.mapId,
                             .mapVersion = static_cast<uint16_t>(chart.version),
                             .stamp = chart.roadElements,
                             .version = jams.version,
                             .variant = jams.variant,
                             .format = jams.format,
                             .size = size,
                             .packedSize = static_cast<uint32_t>(packed.size())};
  UtilFile file;
  if (!file.OpenWrite(PathFor(chart, kJamsExtension))) return LogPrintf("JM:SJ:no.bs");
  file.Write(&header, size ? sizeof header : offsetof(JamFileHeader, packedSize));
  if (size) file.Write(packed.data(), packed.size());
  // The map must not stand still in a drive. What isn't whole doesn't unpack to its size.
  if (!file.CloseUnsynced()) LogPrintf("JM:SJ:bs.save");
}

void JamCache::SaveUpdate(const ChartRecord& chart, const HeldUpdate& update) const {
  if (folder_.empty()) return;
  std::vector<uint8_t> file = update.bytes;
  jRouUpdate::BindTo(file, static_cast<uint16_t>(chart.version));
  if (!WriteWholeFile(PathFor(chart, kUpdateExtension), file.data(), file.size()))
    LogPrintf("A road update could not be saved.");
}

std::optional<HeldJams> JamCache::LoadJams(const ChartRecord& chart, Age age) const {
  const std::u16string path = PathFor(chart, kJamsExtension);
  std::vector<uint8_t> file;
  if (folder_.empty() || !ReadWholeFile(path, file)) return {};
  std::optional<HeldJams> jams = ParseJams(file, chart, age);
  if (!jams) platform::DeleteFile(path);
  return jams;
}

std::optional<HeldUpdate> JamCache::LoadUpdate(const ChartRecord& chart) const {
  const std::u16string path = PathFor(chart, kUpdateExtension);
  std::vector<uint8_t> file;
  if (folder_.empty() || !ReadWholeFile(path, file)) return {};
  jRouUpdate::Header header;
  if (!jRouUpdate::ReadHeader(file, header) || header.map != static_cast<uint16_t>(chart.version)) {
    platform::DeleteFile(path);
    return {};
  }
  return HeldUpdate{std::move(file), header.time, header.number};
}
