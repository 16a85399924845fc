#include <cstring>
#include <utility>

#include "ObjectClasses.h"
#include "images/Images.h"

namespace {

constexpr std::pair<const char*, int> kFolders[] = {{"poi_24/", 24}, {"poi_32/", 32}, {"poi_48/", 48}, {"poi_64/", 64}};

// By the number of the mask.
constexpr const char* kShapes[] = {"square", "disc", "triangle"};

// Categories that aren't here have drawings that need no plate.
constexpr struct {
  const char* category;
  uint32_t color;
} kPlates[] = {{"FOOD__", 0xD0702A}, {"CAR___", 0x2F6DBA}, {"TRAVEL", 0x1D8496}, {"SLEEP_", 0x7655B0},
               {"SHOPS_", 0xB04585}, {"HELP__", 0xCB3B34}, {"SIGHTS", 0x55853A}, {"OWN___", 0xD0941A},
               {"TRLMAN", 0x2F6DBA}, {"RADAR_", 0x2B3A4A}, {"DPOI__", 0xDB6A1E}, {"NOTES_", 0x3C7D8C},
               {"OFFERS", 0x8C4FA8}};

// A friend's colour shows their state. The first is for a friend with no recent report.
constexpr uint32_t kFriends[] = {0x8A939C, 0x3B9A5A, 0x2F6DBA, 0xD0941A};

uint32_t PlateColor(const ObjectCategory& category, const ObjectClass& c) {
  if (!std::strcmp(category.acronym, "MONOBJ")) return kFriends[c.code % 10];
  for (const auto& plate : kPlates) {
    if (!std::strcmp(category.acronym, plate.category)) return plate.color;
  }
  return 0xFFFFFF;
}

std::string Drawing(const ObjectCategory& category, const ObjectClass& c) {
  if (!std::strcmp(category.acronym, "MONOBJ")) return ReadDrawing(c.code < 10 ? "objects/man" : "objects/woman");
  if (!std::strcmp(category.acronym, "LIMITS")) {
    const std::string number = std::to_string(std::atoi(c.acronym + 3));
    const std::string digits = number.size() > 2 ? "000" : "00";  // the number that the drawing shows
    std::string sign = ReadDrawing("objects/SPD" + digits);
    sign.replace(sign.find(digits + "<"), digits.size(), number);
    return sign;
  }
  return ReadDrawing(std::string("objects/") + (std::strcmp(c.acronym, "DPOI_1") ? c.acronym : "RADAR1"));
}

}  // namespace

void AddObjectIcons(Pack& pack) {
  for (const auto& [folder, size] : kFolders) {
    for (size_t i = 0; i < std::size(kShapes); ++i) {
      SvgPicture mask(size, size);
      mask.Paint(ReadDrawing(std::string("plates/") + kShapes[i] + "_mask"));
      pack.push_back({folder + ("mask" + std::to_string(i + 1)) + ".bmp", mask.MaskBmp()});
    }
    for (const ObjectTopic& topic : kObjectTopics) {
      for (const ObjectCategory& category : topic.categories) {
        for (const ObjectClass& c : category.classes) {
          const uint32_t color = PlateColor(category, c);
          SvgPicture icon(size, size);
          icon.Paint(ReadDrawing(std::string("plates/") + kShapes[category.shape - '1']), color);
          icon.Paint(Drawing(category, c), color);
          pack.push_back({folder + IconFile(category, c), icon.ColorBmp()});
        }
      }
    }
  }
}
