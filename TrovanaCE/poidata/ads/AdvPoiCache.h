// The folder in which advertised places outlast a restart, so that their pictures are fetched only once: a file for each
// record and each picture, and the ids of the last list of places. Nothing is ever deleted, and what is damaged or
// incomplete counts as missing: the service then sends it again. Core thread only.
#pragma once

#include <optional>

#include "poidata/ads/AdvPoiRecord.h"

class AdvPoiCache {
public:
  // The folder is made when something is written.
  explicit AdvPoiCache(std::u16string_view folder);

  // Null unless the record is valid and has all its pictures with their masks.
  std::optional<AdvPoiRecord> Load(int32_t id) const;
  // Writes everything but the pictures. The record must be valid.
  [[nodiscard]] bool WriteInfoFile(int32_t id, const AdvPoiRecord& record) const;

  // Pictures are kept as the service sent them.
  std::u16string PicturePath(int32_t id, int scaleClass) const;
  std::u16string MaskPath(int32_t id, int scaleClass) const;
  std::u16string InfoPicturePath(int32_t id) const;
  [[nodiscard]] bool Write(std::u16string_view path, std::span<const uint8_t> bytes) const;

  // A truncated file gives the ids before the cut.
  std::vector<int32_t> LoadCodes() const;
  [[nodiscard]] bool SaveCodes(std::span<const int32_t> ids) const;

private:
  std::u16string InfoPath(int32_t id) const;

  const std::u16string folder_;
};
