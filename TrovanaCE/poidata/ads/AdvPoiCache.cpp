#include "poidata/ads/AdvPoiCache.h"

#include <cassert>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Format.h"
#include "poidata/ads/AdvPoiFormat.h"

using namespace advpoi;

namespace {

constexpr const char16_t* kCodesFile = u"lastcodes.inf";
// Pictures are named after their magnification: 1, 1.5, 2 and 3.
constexpr int kSizeNames[AdvPoiRecord::kScaleClasses] = {1, 15, 2, 3};
constexpr size_t kLongestText = 0xFFFE;  // The head counts the units in 16 bits, with the closing zero.

bool ParseInfo(std::span<const uint8_t> file, int32_t id, AdvPoiRecord& record) {
  MemoryReader reader(file.data(), file.size());
  const auto head = reader.Get<InfoHead>();
  if (head.version != head.kVersion || head.id != id || head.charSize != kCharSize) return false;
  if (!head.labelUnits || !ReadClosedText(reader, head.labelUnits, record.label)) return false;
  if (!head.textUnits || !ReadClosedText(reader, head.textUnits, record.text)) return false;
  record.code = head.code;
  record.showFrom = head.showFrom;
  record.showTo = head.showTo;
  record.byteValue = head.byteValue;
  if (head.detailsSize > reader.Left()) return false;
  return head.detailsSize == 0 || record.details.Parse(file.subspan(reader.Tell(), head.detailsSize));
}

}  // namespace

AdvPoiCache::AdvPoiCache(std::u16string_view folder) : folder_(WithSeparator(folder)) {}

std::optional<AdvPoiRecord> AdvPoiCache::Load(int32_t id) const {
  std::vector<uint8_t> file;
  AdvPoiRecord record;
  if (!ReadWholeFile(InfoPath(id), file) || !ParseInfo(file, id, record) || !record.IsValid()) return std::nullopt;
  for (int scaleClass = 0; scaleClass < record.kScaleClasses; ++scaleClass) {
    jBitmap& picture = record.pictures[scaleClass];
    jBitmap mask;
    if (!picture.LoadFromFile(PicturePath(id, scaleClass)) || !mask.LoadFromFile(MaskPath(id, scaleClass))) {
      return std::nullopt;
    }
    picture.SetAlphaMask(mask);
  }
  record.infoPicture.LoadFromFile(InfoPicturePath(id));
  return record;
}

bool AdvPoiCache::WriteInfoFile(int32_t id, const AdvPoiRecord& record) const {
  assert(record.IsValid());
  const auto label = std::u16string_view(record.label).substr(0, kLongestText);
  const auto text = std::u16string_view(record.text).substr(0, kLongestText);
  const std::vector<uint8_t> details = record.details.Serialize();
  MemoryByteStream file;
  file.WriteValue(InfoHead{InfoHead::kVersion, id, record.code, record.showFrom, record.showTo, record.byteValue,
                           kCharSize, static_cast<uint16_t>(label.size() + 1), static_cast<uint16_t>(text.size() + 1),
                           static_cast<uint16_t>(record.details.attributes.size()),
                           static_cast<uint32_t>(details.size())});
  WriteClosedText(file, label);
  WriteClosedText(file, text);
  file.Write(details.data(), details.size());
  return Write(InfoPath(id), file.Bytes());
}

std::u16string AdvPoiCache::InfoPath(int32_t id) const { return folder_ + FormatWide(u"%d.inf", id); }

std::u16string AdvPoiCache::PicturePath(int32_t id, int scaleClass) const {
  return folder_ + FormatWide(u"%d_%d.bmp", id, kSizeNames[scaleClass]);
}

std::u16string AdvPoiCache::MaskPath(int32_t id, int scaleClass) const {
  return folder_ + FormatWide(u"%d_mask_%d.bmp", id, kSizeNames[scaleClass]);
}

std::u16string AdvPoiCache::InfoPicturePath(int32_t id) const { return folder_ + FormatWide(u"%d_info.bmp", id); }

bool AdvPoiCache::Write(std::u16string_view path, std::span<const uint8_t> bytes) const {
  MakeDirTree(folder_);
  return WriteWholeFile(path, bytes.data(), bytes.size());
}

std::vector<int32_t> AdvPoiCache::LoadCodes() const {
  std::vector<uint8_t> file;
  if (!ReadWholeFile(folder_ + kCodesFile, file)) return {};
  MemoryReader reader(file.data(), file.size());
  const auto count = reader.Get<uint32_t>();
  std::vector<int32_t> ids;
  for (int32_t id = 0; ids.size() < count && reader.ReadValue(id);) ids.push_back(id);
  return ids;
}

bool AdvPoiCache::SaveCodes(std::span<const int32_t> ids) const {
  MemoryByteStream file;
  file.WriteValue(static_cast<uint32_t>(ids.size()));
  for (const int32_t id : ids) file.WriteValue(id);
  return Write(folder_ + kCodesFile, file.Bytes());
}
