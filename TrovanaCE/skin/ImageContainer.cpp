#include "skin/ImageContainer.h"

#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "platform/Memory.h"
#include "skin/BlockStore.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kTransparentColor = 0xFF00FF;
constexpr uint64_t kLowMemoryBytes = 40'000'000;
constexpr std::u16string_view kGeneralFolder = u"general:";

void ToLower(std::u16string& text) {
  for (char16_t& c : text) c = WcharToLower(c);
}

std::u16string Lowered(std::u16string_view text) {
  std::u16string lowered(text);
  ToLower(lowered);
  return lowered;
}

void BuildImageKey(std::u16string& key, std::u16string_view name, const ImageVariant& variant) {
  name = GetSkinResources().Peek(name);
  key.clear();
  if (!variant.folder.empty() && name.find(u':') == name.npos) key.append(variant.folder).append(u":");
  key.append(name);
  if (variant.state) key.append(variant.pressed ? u"_down_" : u"_up_").append(*variant.state);
  ToLower(key);
  if (key.starts_with(kGeneralFolder)) key.erase(0, kGeneralFolder.size());
}

// An arena holds one picture of the screen's size.
uint32_t ArenaSize() {
  const GraphicsDevice screen = GetGraphicsDevice();
  return (static_cast<uint32_t>(screen.height) * static_cast<uint32_t>((screen.width + 1) & ~1) + 176) * 2;
}

// The bitmap uses the block in place, and keeps the arena alive for that.
ImageSlot BindBlock(std::shared_ptr<BlockStore> arena, std::span<uint8_t> block) {
  struct Bound {
    std::shared_ptr<BlockStore> arena;
    jBitmap bitmap;
  };
  const auto bound = std::make_shared<Bound>();
  bound->arena = std::move(arena);
  return bound->bitmap.Deserialize(block) ? ImageSlot(bound, &bound->bitmap) : nullptr;
}

}  // namespace

ImageContainer& GetImageContainer() {
  // It is never destroyed, because bitmaps and arenas are freed through jMem, which may be destroyed before any other
  // static object.
  static ImageContainer& container = *new ImageContainer;
  return container;
}

ImageContainer::ImageContainer() : lowMemory_(platform::GetMemoryStatus().availablePhysical < kLowMemoryBytes) {}

// ---- Lookups

ImageSlot ImageContainer::GetImage(std::u16string_view name, const ImageVariant& variant) {
  return Lookup(name, variant, {}, jBitmap::kAsStored);
}

ImageSlot ImageContainer::GetImageMasked(std::u16string_view name, std::u16string_view maskName,
                                         jBitmap::MaskFlip flip) {
  return Lookup(name, {}, maskName, flip);
}

ImageSlot ImageContainer::Lookup(std::u16string_view name, const ImageVariant& variant, std::u16string_view mask,
                                 jBitmap::MaskFlip flip) {
  BuildImageKey(key_, name, variant);
  const size_t imageLength = mask.empty() ? std::min(key_.find(u'|'), key_.size()) : key_.size();
  if (!mask.empty()) key_.append(u"|").append(mask);
  const size_t maskEnd = key_.size();
  if (maskEnd == imageLength && flip == jBitmap::kAsStored) return FindOrLoad(key_);

  // Others share the plain image, so each mask and flip gets a copy of its own: "image|mask|flip".
  key_.append({u'|', static_cast<char16_t>(u'0' + flip)});
  ToLower(key_);
  if (const auto known = images_.find(key_); known != images_.end()) return known->second;
  const std::u16string_view whole = key_, imageKey = whole.substr(0, imageLength);
  const std::u16string_view maskName = whole.substr(0, maskEnd).substr(std::min(imageLength + 1, maskEnd));
  ImageSlot image = FindOrLoad(imageKey);
  if (!image || image->IsEmpty()) return image;
  if (const ImageSlot shape = FindMask(imageKey, maskName, variant)) {
    image = std::make_shared<jBitmap>(*image);
    image->SetAlphaMask(*shape, flip);
  }
  return images_[key_] = image;
}

ImageSlot ImageContainer::FindOrLoad(std::u16string_view key) {
  if (const auto known = images_.find(key); known != images_.end()) return known->second;
  const auto indexed = packageIndex_.find(key);
  if (indexed == packageIndex_.end()) return nullptr;
  const IndexEntry& entry = indexed->second;
  ImageSlot image = FindStored(entry.image);
  if (!image) {
    jBitmap bitmap, mask;
    ReadBitmap(entry.image, bitmap);
    bitmap.SetColorKey(kTransparentColor);
    if (ReadBitmap(entry.mask, mask)) bitmap.SetAlphaMask(mask);
    image = StoreImage(std::move(bitmap), entry.image);
  }
  return images_[std::u16string(key)] = image;
}

// An empty name asks for the image's own mask. Returns null when there is no readable mask.
ImageSlot ImageContainer::FindMask(std::u16string_view imageKey, std::u16string_view maskName,
                                   const ImageVariant& variant) {
  std::u16string baseKey(imageKey);
  if (!maskName.empty()) {
    std::u16string baseName(imageKey.substr(0, imageKey.find(u':') + 1));
    baseName += maskName.substr(0, maskName.rfind(u"_mask"));
    BuildImageKey(baseKey, baseName, variant);
  }
  const auto indexed = packageIndex_.find(baseKey);
  if (indexed == packageIndex_.end()) return nullptr;
  // An image without a mask entry can itself be named as a mask.
  const IndexEntry& entry = indexed->second;
  const std::string& source = entry.mask.empty() && !maskName.empty() ? entry.image : entry.mask;
  const std::string blockName = "mask|" + source;
  if (ImageSlot stored = FindStored(blockName)) return stored;
  jBitmap mask;
  return ReadBitmap(source, mask) ? StoreImage(std::move(mask), blockName) : nullptr;
}

ImageSlot ImageContainer::GetFileImage(std::u16string_view fileName) {
  if (const auto known = images_.find(fileName); known != images_.end()) return known->second;
  std::string entry = WcsToMb(WStringAfterLast(fileName, u'\\'), kCpSystem);
  const auto image = std::make_shared<jBitmap>();
  ReadBitmap(entry, *image);
  entry.insert(std::min(entry.rfind('.'), entry.size()), "_mask");
  if (jBitmap mask; ReadBitmap(entry, mask)) {
    image->SetAlphaMask(mask);
  } else {
    image->SetColorKey(kTransparentColor);
  }
  return images_[std::u16string(fileName)] = image;
}

bool ImageContainer::ReadBitmap(std::string_view entry, jBitmap& bitmap) {
  const WorkSpace* workSpace = GetCoreContext().workSpace;
  ZipArchive* pack = workSpace ? workSpace->GetLangPackArchive() : nullptr;
  std::vector<uint8_t> bytes;
  if (!pack || entry.empty() || !pack->ReadMember({entry}, bytes, ChartSource::kMaxResource)) return false;
  ++readCount_;
  return bitmap.LoadFromMemory(bytes);
}

// ---- The arenas. Their blocks are named after the pack's entries.

ImageSlot ImageContainer::FindStored(std::string_view blockName) {
  for (const std::shared_ptr<BlockStore>& arena : arenas_) {
    if (const std::span<uint8_t> block = arena->Find(blockName); block.data()) return BindBlock(arena, block);
  }
  return nullptr;
}

// A bitmap that is empty, or for which there is no room, stays on the heap.
ImageSlot ImageContainer::StoreImage(jBitmap bitmap, std::string_view blockName) {
  const auto storeIn = [&](const std::shared_ptr<BlockStore>& arena) {
    const std::span<uint8_t> block = arena->Alloc(blockName, static_cast<uint32_t>(bitmap.GetBlockSize()));
    return bitmap.Serialize(block) ? BindBlock(arena, block) : nullptr;
  };
  if (!bitmap.IsEmpty()) {
    for (const std::shared_ptr<BlockStore>& arena : arenas_) {
      if (ImageSlot stored = storeIn(arena)) return stored;
    }
    arenas_.push_back(std::make_shared<BlockStore>(ArenaSize(), BlockStore::WhenFull::kRefuse));
    if (ImageSlot stored = storeIn(arenas_.back())) return stored;
    arenas_.pop_back();
  }
  return std::make_shared<jBitmap>(std::move(bitmap));
}

// ---- Images that the program makes

// Drops the image and its masked copies.
void ImageContainer::Forget(const std::u16string& key) {
  ++changeCount_;
  images_.erase(key);
  const std::u16string copies = key + u'|';
  auto copy = images_.lower_bound(copies);
  while (copy != images_.end() && copy->first.starts_with(copies)) copy = images_.erase(copy);
}

void ImageContainer::SetSlot(std::u16string_view key, ImageSlot image) {
  const std::u16string lowered = Lowered(key);
  Forget(lowered);
  if (image) images_[lowered] = std::move(image);
}

void ImageContainer::SetImage(std::u16string_view key, jBitmap bitmap) {
  SetSlot(key, std::make_shared<jBitmap>(std::move(bitmap)));
}

void ImageContainer::AddImageCopy(std::u16string_view key, const jBitmap& bitmap) {
  if (!images_.contains(Lowered(key))) SetImage(key, bitmap);
}

void ImageContainer::ReleaseImage(std::u16string_view name, const ImageVariant& variant) {
  BuildImageKey(key_, name, variant);
  Forget(key_);
}

// ---- The index

void ImageContainer::AddImageEntry(std::u16string_view key, std::string_view entry) {
  packageIndex_[Lowered(key)].image = entry;
  ++changeCount_;
}

void ImageContainer::AddMaskEntry(std::u16string_view key, std::string_view entry) {
  packageIndex_[Lowered(key)].mask = entry;
}

void ImageContainer::Flush(bool force) {
  ++changeCount_;
  ++flushCount_;
  images_.clear();
  if (force || lowMemory_ || (!arenas_.empty() && arenas_.back()->GetChunkSize() < ArenaSize())) arenas_.clear();
}

void ImageContainer::Clear() {
  packageIndex_.clear();
  Flush(true);
}
