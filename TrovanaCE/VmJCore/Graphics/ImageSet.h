// The named images that the map is drawn with: one set for the icons, another for the textures.
//
// They come from the language pack as they are asked for and stay decoded, each under a small number, which the map's
// styles remember. A set reads from a folder that suits the screen and from a common one. When the folder changes, or
// day and night, the set is emptied: all its numbers are void, and who keeps some asks again by name.
//
// Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/StringDict.h"
#include "VmJCore/Graphics/jBitmap.h"

class ChartSource;

// A cached bitmap. Its users share the ownership, so it survives when the cache is emptied.
using ImageSlot = std::shared_ptr<jBitmap>;

// The palette modes, numbered as in the map's draw parameters.
constexpr int kDayPalette = 1;
constexpr int kNightPalette = 2;

class ImageSet {
public:
  // Null for a number that isn't, or is no longer, in the set.
  ImageSlot Find(int32_t id) const;
  // Null when there is no such image, or none that can be read; the id stays as it was.
  ImageSlot Load(std::u16string_view name, int32_t& id);
  void Clear();

  // Where images come from. Each tells whether the set was emptied for that. The archive must outlive the set or its
  // next folder.
  // The scale is that of the screen's pixels; the level that follows from it may be shifted.
  bool ChooseIconFolder(ChartSource* archive, int paletteMode, double iconScale, int levelOffset);
  bool ChooseTextureFolder(ChartSource* archive, int paletteMode, int width, int height);
  bool SetFolders(ChartSource* archive, int paletteMode, std::string_view first, std::string_view second);

  int GetLevel() const { return level_; }  // of sizes, 0 to 3; -1 until a folder was chosen

private:
  bool ReadBitmap(std::string_view folder, std::u16string_view name, jBitmap& bitmap);
  void ApplyMask(std::u16string_view name, jBitmap& image);

  int paletteMode_ = 0;
  int level_ = -1;
  ChartSource* archive_ = nullptr;
  std::string firstFolder_;
  std::string secondFolder_;
  StringDict ids_;  // by name
  std::vector<ImageSlot> images_;
  std::map<std::u16string, jBitmap, std::less<>> masks_;  // by their digits; empty where there is none
  std::vector<uint8_t> file_;
};
