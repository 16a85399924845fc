// The named images that the map is drawn with: one set for the icons, another for the textures.
//
// Images are read from the language pack on demand and stay decoded, each under a small id, which the map's styles
// remember. A set reads from a folder that suits the screen and from a common one. A change of folder or between day
// and night empties the set: all ids become invalid, and their holders look the images up by name again.
//
// Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/text/StringDict.h"
#include "VmJCore/Graphics/jBitmap.h"

class ChartSource;

// A cached bitmap. Its users share the ownership, so it survives when the cache is emptied.
using ImageSlot = std::shared_ptr<jBitmap>;

// The palette modes, numbered as in the map's draw parameters.
constexpr int kDayPalette = 1;
constexpr int kNightPalette = 2;

class ImageSet {
public:
  // Returns null for an id that isn't, or is no longer, in the set.
  ImageSlot Find(int32_t id) const;
  // Returns null, and leaves the id unchanged, when the image is missing or unreadable.
  ImageSlot Load(std::u16string_view name, int32_t& id);
  void Clear();

  // These choose the folder that images come from, and return true when that emptied the set. The archive must stay
  // open until the next choice. The size level follows from the scale of the screen's pixels, shifted by `levelOffset`.
  bool ChooseIconFolder(ChartSource* archive, int paletteMode, double iconScale, int levelOffset);
  bool ChooseTextureFolder(ChartSource* archive, int paletteMode, int width, int height);
  bool SetFolders(ChartSource* archive, int paletteMode, std::string_view first, std::string_view second);

  int GetLevel() const { return level_; }  // The size level is 0 to 3, or -1 until a folder was chosen.

private:
  bool ReadBitmap(std::string_view folder, std::u16string_view name, jBitmap& bitmap);
  void ApplyMask(std::u16string_view name, jBitmap& image);

  int paletteMode_ = 0;
  int level_ = -1;
  ChartSource* archive_ = nullptr;
  std::string firstFolder_;
  std::string secondFolder_;
  StringDict ids_;  // Maps an image's name to its id.
  std::vector<ImageSlot> images_;
  // The key is the mask's number. A mask that is missing is kept as an empty bitmap.
  std::map<std::u16string, jBitmap, std::less<>> masks_;
  std::vector<uint8_t> file_;
};
