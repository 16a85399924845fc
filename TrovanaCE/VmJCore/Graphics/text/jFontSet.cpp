#include "VmJCore/Graphics/text/jFontSet.h"

#include <algorithm>
#include <string>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/Seal.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/Strings.h"
#include "VmJCore/Graphics/text/FontImage.h"

std::u16string_view jFontFace::Name() const {
  return {record.name, std::find(record.name, record.name + kFontNameLength, u'\0')};
}

std::unique_ptr<jFontSet> jFontSet::Load(std::u16string_view path) {
  if (path.empty()) return nullptr;
  const bool absolute = path[0] == u'\\' || path[0] == u'/';
  const std::u16string fontPath = absolute ? std::u16string(path) : ProgramPath(path);
  const std::u16string cachePath = ProgramPath(u"trfmem.bin");

  platform::FileEntry entry;
  std::vector<uint8_t> font;
  if (!platform::FindEntry(fontPath, entry)) {
    LogText("Font file not found.");
    return nullptr;
  }
  const FontStamp stamp(entry);
  std::unique_ptr<jFontSet> set(new jFontSet);
  if (set->ReadCache(cachePath, stamp)) return set;

  if (!ReadWholeFile(fontPath, font)) {
    LogText("Font file not found.");
    return nullptr;
  }
  if (!set->ReadFont(font, stamp)) return nullptr;
  std::vector<uint8_t> cache = set->image_;
  AppendSeal(cache);
  (void)WriteWholeFile(cachePath, cache.data(), cache.size());  // A full or read-only device only costs the cache.
  return set;
}

std::unique_ptr<jFontSet> jFontSet::Read(std::span<const uint8_t> font) {
  std::unique_ptr<jFontSet> set(new jFontSet);
  return set->ReadFont(font, {}) ? std::move(set) : nullptr;
}

bool jFontSet::ReadCache(std::u16string_view path, const FontStamp& stamp) {
  return ReadWholeFile(path, image_) && !IsSealBroken(image_) && ReadFontImage(image_, stamp, faces_);
}

bool jFontSet::ReadFont(std::span<const uint8_t> font, const FontStamp& stamp) {
  const FontFault fault = BuildFontImage(font, stamp, image_);
  if (fault == FontFault::kNone && ReadFontImage(image_, stamp, faces_)) return true;
  LogText(fault == FontFault::kVersion ? "Invalid font file version." : "The font file is damaged.");
  return false;
}

int jFontSet::FindFace(std::u16string_view name) const {
  if (name.starts_with(u"S52-")) name.remove_suffix(1);
  name = name.substr(0, kFontNameLength);
  const auto found = std::find_if(faces_.begin(), faces_.end(), [name](const jFontFace& face) {
    return WcsICmp(face.Name().substr(0, name.size()), name) == 0;
  });
  return found == faces_.end() ? -1 : static_cast<int>(found - faces_.begin());
}
