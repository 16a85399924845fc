// Stores each chart's jams and road update in files, for the next start. The files are caches: one that doesn't match
// its chart is simply downloaded again. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

struct ChartRecord;

struct HeldJams {
  std::vector<uint8_t> bytes;  // They are unpacked.
  uint32_t variant = 0;
  uint8_t format = 0;
  double time = 0;       // UTC, days since 1899-12-30
  uint32_t version = 0;  // 0 means that there are no jams.
};

struct HeldUpdate {
  std::vector<uint8_t> bytes;
  double time = 0;
  uint32_t version = 0;
};

constexpr uint32_t kJamVariants = 2;
constexpr double kJamsFreshDays = 1.0 / 24;

// Empty unless the bytes unpack to exactly this size.
std::optional<std::vector<uint8_t>> UnpackJams(std::span<const uint8_t> packed, uint32_t size);

class JamCache {
public:
  // Without a folder nothing is read or written.
  void SetFolder(std::u16string_view folder);

  // A failure is logged; the next change of the data tries again.
  void SaveJams(const ChartRecord& chart, const HeldJams& jams) const;
  void SaveUpdate(const ChartRecord& chart, const HeldUpdate& update) const;

  // A file that is damaged, for another chart or not of the wanted age is deleted.
  enum Age { kFresh, kAnyAge };
  std::optional<HeldJams> LoadJams(const ChartRecord& chart, Age age) const;
  std::optional<HeldUpdate> LoadUpdate(const ChartRecord& chart) const;

private:
  std::u16string PathFor(const ChartRecord& chart, std::u16string_view extension) const;

  std::u16string folder_;
};
