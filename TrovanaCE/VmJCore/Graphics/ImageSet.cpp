#include "VmJCore/Graphics/ImageSet.h"

#include <algorithm>
#include <iterator>

#include "TrUtils/files/ChartSource.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "VmJCore/Graphics/jGraphics.h"

namespace {

constexpr std::string_view kCommonFolder = "Textures/";
constexpr double kNightMask = 0.3;

constexpr struct {
  double scaleBelow;
  const char* folder;
} kIconFolders[] = {{13, "poi_24/"}, {23, "poi_32/"}, {32, "poi_48/"}, {0, "poi_64/"}};

constexpr struct {
  int64_t pixelsUpTo;
  int level;
  const char* folder;
} kTextureFolders[] = {{108'100, 0, "day/"},
                       {296'100, 1, "day_1.5x/"},
                       {503'500, 2, "day_2x/"},
                       {1'800'000, 3, "day_3x/"},
                       {INT64_MAX, 3, "day_4x/"}};

// An image whose name has six characters and then a number shares the mask of that number. Returns the digits, or an
// empty text for any other name.
std::u16string_view MaskNumber(std::u16string_view name) {
  constexpr size_t kStart = 6, kMaxDigits = 9;
  if (name.size() <= kStart) return {};
  const std::u16string_view rest = name.substr(kStart);
  const std::u16string_view digits = rest.substr(0, rest.find_first_not_of(u"0123456789"));
  const bool isZero = digits.find_first_not_of(u'0') == digits.npos;
  return isZero || digits.size() > kMaxDigits ? std::u16string_view() : digits;
}

// A frame may show hundreds of icons, so their pixels are turned into the surface's once. Without memory they stay.
void ConvertToSurfacePixels(jBitmap& image) {
  const std::unique_ptr<jGraphics> surface = jGraphics::Create(nullptr, image.GetWidth(), image.GetHeight());
  if (!surface) return;
  DrawBitmap(*surface, 0, 0, image);
  jBitmap converted;
  if (converted.GrabFromContext(*surface, 0, 0, image.GetWidth(), image.GetHeight())) image = std::move(converted);
}

}  // namespace

ImageSlot ImageSet::Find(int32_t id) const {
  return id >= 0 && static_cast<size_t>(id) < images_.size() ? images_[id] : nullptr;
}

ImageSlot ImageSet::Load(std::u16string_view name, int32_t& id) {
  if (const StringDict::Entry* known = ids_.FindW(name)) {
    id = static_cast<int32_t>(known->value);
    return images_[id];
  }
  jBitmap image;
  if (!ReadBitmap(firstFolder_, name, image) && !ReadBitmap(secondFolder_, name, image)) return nullptr;
  ApplyMask(name, image);
  id = static_cast<int32_t>(images_.size());
  ids_.AddKeyW(name, static_cast<uint32_t>(id));
  return images_.emplace_back(std::make_shared<jBitmap>(std::move(image)));
}

bool ImageSet::ReadBitmap(std::string_view folder, std::u16string_view name, jBitmap& bitmap) {
  const std::string member = std::string(folder) + WcsToMb(name, kCpCyrillic);
  return archive_ && archive_->ReadMember({.name = member}, file_, ChartSource::kMaxResource) &&
         bitmap.LoadFromMemory(file_);
}

void ImageSet::ApplyMask(std::u16string_view name, jBitmap& image) {
  const std::u16string_view number = MaskNumber(name);
  if (number.empty()) return;
  auto mask = masks_.find(number);
  if (mask == masks_.end()) {
    mask = masks_.try_emplace(std::u16string(number)).first;
    ReadBitmap(firstFolder_, u"mask" + mask->first + u".bmp", mask->second);
    if (paletteMode_ > kDayPalette) mask->second.ScalePalette(kNightMask);
  }
  if (mask->second.IsEmpty()) return;
  ConvertToSurfacePixels(image);
  image.SetAlphaMask(mask->second);
}

void ImageSet::Clear() {
  images_.clear();
  masks_.clear();
  ids_.Free();
}

bool ImageSet::SetFolders(ChartSource* archive, int paletteMode, std::string_view first, std::string_view second) {
  if (archive == archive_ && paletteMode == paletteMode_ && StrICmp(first, firstFolder_) == 0) return false;
  Clear();
  archive_ = archive;
  paletteMode_ = paletteMode;
  firstFolder_ = first;
  secondFolder_ = second;
  return true;
}

bool ImageSet::ChooseIconFolder(ChartSource* archive, int paletteMode, double iconScale, int levelOffset) {
  constexpr int kLast = std::size(kIconFolders) - 1;
  int level = 0;
  while (level < kLast && !(iconScale < kIconFolders[level].scaleBelow)) ++level;
  level_ = std::clamp(level + levelOffset, 0, kLast);
  return SetFolders(archive, paletteMode, kIconFolders[level_].folder, kCommonFolder);
}

bool ImageSet::ChooseTextureFolder(ChartSource* archive, int paletteMode, int width, int height) {
  const auto* row = kTextureFolders;
  while (int64_t{width} * height > row->pixelsUpTo) ++row;
  level_ = row->level;
  return SetFolders(archive, paletteMode, row->folder, kCommonFolder);
}
