// The cache of the skin's images. They are BMP entries of the language pack, decoded when first asked for.
//
// An image's key is "folder:name" in lower case, or the bare name in the folder "general". A name that begins with '@'
// is localised first; "name|other_mask" asks for the image under another alpha mask. Magenta is transparent, and so is
// what the image's own "_mask" entry hides.
//
// Decoded pixels lie in a few large arenas, which outlive an ordinary Flush. Whoever holds an ImageSlot keeps its pixels
// alive, whatever happens to the cache; nobody changes a bitmap that the cache handed out. A repeated look-up allocates
// nothing. Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "VmJCore/Graphics/ImageSet.h"

class BlockStore;

// Chooses among the images of one name.
struct ImageVariant {
  std::u16string_view folder = {};                // It counts only for a name without a folder of its own.
  std::optional<std::u16string_view> state = {};  // With a state the name becomes "name_up_state"...
  bool pressed = false;                           // ...or "name_down_state".
};

class ImageContainer {
public:
  ImageContainer();

  // ---- Lookups. They return null when the skin has no such image, and an empty bitmap when its entry can't be read.
  ImageSlot GetImage(std::u16string_view name, const ImageVariant& variant = {});
  // The mask lies in the image's folder. The flip applies to that mask, or without one to the image's own.
  ImageSlot GetImageMasked(std::u16string_view name, std::u16string_view maskName,
                           jBitmap::MaskFlip flip = jBitmap::kAsStored);
  // Takes the name of the pack's entry, such as "satellites/us.bmp". It never returns null: a missing entry gives an
  // empty bitmap.
  ImageSlot GetFileImage(std::u16string_view fileName);

  // ---- Images that the program makes. They last until the next Flush.
  void SetSlot(std::u16string_view key, ImageSlot image);  // Null makes the key absent.
  void SetImage(std::u16string_view key, jBitmap bitmap);
  void AddImageCopy(std::u16string_view key, const jBitmap& bitmap);  // An existing image is kept.
  void ReleaseImage(std::u16string_view name, const ImageVariant& variant = {});

  // ---- The index of the pack, filled when the skin is loaded. Entries are named as the archive spells them.
  void AddImageEntry(std::u16string_view key, std::string_view entry);
  void AddMaskEntry(std::u16string_view key, std::string_view entry);  // The key is that of the mask's image.

  // Forgets what was handed out. The decoded pixels go too when forced, when memory is short or the screen has grown.
  void Flush(bool force = false);
  // Forgets the index and the pixels as well.
  void Clear();

  // Returns how many entries were read from the pack so far.
  uint32_t GetReadCount() const { return readCount_; }
  // While this count and that of the skin's texts stay the same, every name gives the image that it gave before.
  uint32_t GetChangeCount() const { return changeCount_; }
  // While this count stays the same, the images that the program made are still there.
  uint32_t GetFlushCount() const { return flushCount_; }

private:
  struct IndexEntry {
    std::string image;
    std::string mask;
  };

  ImageSlot Lookup(std::u16string_view name, const ImageVariant& variant, std::u16string_view mask,
                   jBitmap::MaskFlip flip);
  ImageSlot FindOrLoad(std::u16string_view key);
  ImageSlot FindMask(std::u16string_view imageKey, std::u16string_view maskName, const ImageVariant& variant);
  bool ReadBitmap(std::string_view entry, jBitmap& bitmap);
  ImageSlot FindStored(std::string_view blockName);
  ImageSlot StoreImage(jBitmap bitmap, std::string_view blockName);
  void Forget(const std::u16string& key);

  std::map<std::u16string, IndexEntry, std::less<>> packageIndex_;
  std::map<std::u16string, ImageSlot, std::less<>> images_;
  std::vector<std::shared_ptr<BlockStore>> arenas_;
  bool lowMemory_;
  uint32_t readCount_ = 0;
  uint32_t changeCount_ = 0;
  uint32_t flushCount_ = 0;
  std::u16string key_;  // The key of the current lookup is a member so that its buffer is reused.
};

ImageContainer& GetImageContainer();
