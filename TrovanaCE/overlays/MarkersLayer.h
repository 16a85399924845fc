// A list of named places. The map view has one for what was marked since the start, and draws it. The work space has another
// for the places that were chosen lately, which outlives the program in a text file:
//
//   1|history|65001                         the version, the list's name, and the code page
//   title|detail|45.12345678|15.12345678    each place, in degrees
//
// Core thread only.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/files/UserFile.h"
#include "View/MapLayer.h"

struct MarkerItem {
  GeoPoint point;
  std::u16string title = {};  // It may be a key of the skin's texts.
  std::u16string detail = {};

  bool operator==(const MarkerItem&) const = default;
};

class TrMarkersLayer final : public TrMapLayer {
public:
  static constexpr size_t kMaxRecent = 128;

  explicit TrMarkersLayer(std::u16string_view name) : name_(name) {}

  std::span<const MarkerItem> Items() const { return items_; }
  void Clear() { items_.clear(); }
  // Both return false, and add nothing, when the point isn't set. Add appends the marker.
  bool Add(MarkerItem marker);
  // Inserts the marker first. It drops an older one with the same texts, and the oldest when there are too many.
  bool AddRecent(MarkerItem marker);

  // The file is the list's name with ".dat" in this folder, which ends with a backslash.
  void SetFolder(std::u16string_view folder) { path_ = std::u16string(folder) + name_ + u".dat"; }
  // A file that is missing or can't be opened is an empty list. False, with an empty list, for one that isn't of these.
  bool Load();
  [[nodiscard]] bool Save();

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  // Returns how many lines are damaged, or nothing for another kind of text.
  std::optional<uint32_t> Read(std::string_view text);

  const std::u16string name_;
  std::u16string path_;
  std::vector<MarkerItem> items_;
  UserFile file_;
};
