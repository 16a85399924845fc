#include "poidata/ads/AdvPoiRecord.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "poidata/ads/AdvPoiFormat.h"

using namespace advpoi;

namespace {

const jBitmap* IfNamed(const jBitmap& picture) {
  return picture.IsEmpty() || picture.name.empty() ? nullptr : &picture;
}

}  // namespace

std::u16string_view AdvPoiDetails::GetText(uint16_t code) const {
  const auto found = std::ranges::find_if(
      attributes, [&](const Attribute& a) { return static_cast<uint16_t>(a.code) == code && a.kind == kText; });
  if (found == attributes.end() || found->value == 0 || found->value > texts.size()) return {};
  return texts[found->value - 1];
}

bool AdvPoiDetails::Parse(std::span<const uint8_t> block) {
  *this = {};
  MemoryReader reader(block.data(), block.size());
  const auto head = reader.Get<DetailsHead>();
  if (head.version != head.kVersion || head.bodySize != reader.Left()) return false;
  if (head.textCount && head.charSize != kCharSize) return false;

  AdvPoiDetails read;
  for (int i = 0; i < head.attributeCount; ++i) {
    Attribute& attribute = read.attributes.emplace_back();
    if (!reader.ReadValue(attribute)) return false;
    if (attribute.kind == kText && attribute.value > head.textCount) attribute.value = 0;
  }
  for (int i = 0; i < head.textCount; ++i) {
    uint32_t units = 0;
    if (!reader.ReadValue(units) || !ReadClosedText(reader, units, read.texts.emplace_back())) return false;
  }
  if (reader.Left()) return false;
  *this = std::move(read);
  return true;
}

std::vector<uint8_t> AdvPoiDetails::Serialize() const {
  MemoryByteStream body;
  for (const Attribute& attribute : attributes) body.WriteValue(attribute);
  for (const std::u16string& text : texts) {
    body.WriteValue(static_cast<uint32_t>(text.size() + 1));
    WriteClosedText(body, text);
  }
  MemoryByteStream block;
  block.WriteValue(DetailsHead{DetailsHead::kVersion, kCharSize, static_cast<uint16_t>(attributes.size()),
                               static_cast<uint16_t>(texts.size()), body.Size()});
  block.Write(body.Bytes().data(), body.Size());
  return std::move(block.Bytes());
}

bool AdvPoiRecord::IsShownAt(double time) const {
  constexpr double kRounding = 1e-5;  // A day count can fall a hair short of the whole minute that it stands for.
  const uint16_t minute = SaturateCast<uint16_t>((time - std::floor(time)) * 1440 + kRounding);
  return showFrom <= minute && minute <= showTo;
}

const jBitmap* AdvPoiRecord::GetPicture(int scaleClass) const {
  if (scaleClass >= 0 && scaleClass < kScaleClasses) return IfNamed(pictures[scaleClass]);
  const auto largest = std::find_if(pictures.rbegin(), pictures.rend(), IfNamed);
  return largest == pictures.rend() ? nullptr : &*largest;
}

const jBitmap* AdvPoiRecord::GetInfoPicture() const { return IfNamed(infoPicture); }
