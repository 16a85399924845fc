// Named groups of named points, and the text file that holds a list of them:
//
//   1|router|65001                   the version, the tag, and the code page of the names
//   #name|1|1                        a group, and whether it has a start and a finish
//   name|45.12345678|15.12345678     each of its points, in degrees
//
// Groups are plain values.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"

struct BookmarkPoint {
  std::u16string name;
  GeoPoint position;

  bool operator==(const BookmarkPoint&) const = default;
};

// A route, or a list of places, which has neither start nor finish.
struct BookmarkGroup {
  std::u16string name;
  std::optional<BookmarkPoint> start = {};
  std::vector<BookmarkPoint> vias = {};
  std::optional<BookmarkPoint> finish = {};

  // An unset point removes the start, or the finish.
  void SetStart(GeoPoint position);
  void SetFinish(GeoPoint position);
  void AddVia(GeoPoint position);

  bool operator==(const BookmarkGroup&) const = default;
};

// Separators in names become blanks, and long names are cut.
std::string WriteBookmarks(std::span<const BookmarkGroup> groups);
// Returns how many lines made no sense and were passed over, or nothing when the text doesn't begin as such a file does.
// The groups come in reverse order.
std::optional<uint32_t> ReadBookmarks(std::string_view text, std::vector<BookmarkGroup>& groups);
