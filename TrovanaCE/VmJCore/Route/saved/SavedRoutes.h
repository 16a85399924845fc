// The user's routes, as lists of points. One of them, "[CURRENT]", is what the route manager routes through. They
// outlive the program in routes.dat. As a layer of the map, the store draws the points of the current route.
//
// Positions are degrees, and an unset point is none. Changes reach the file with Save and the route with MakeRoute. Core
// thread only.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/files/UserFile.h"
#include "View/MapLayer.h"
#include "VmJCore/Route/saved/jBookmarks.h"

// Which point of the current route lies under a finger.
struct RoutePointHit {
  enum Kind { kNone, kStart, kFinish, kVia };

  Kind kind = kNone;
  size_t via = 0;
};

class SavedRoutes final : public TrMapLayer {
public:
  static constexpr std::u16string_view kCurrentName = u"[CURRENT]";
  static constexpr size_t kMaxVias = 19;

  // The camera tells what a finger points at, and outlives the store. Without one nothing is ever hit.
  explicit SavedRoutes(const TrCamera* camera = nullptr) : camera_(camera) {}

  // ---- The file. The folder ends with a backslash; without one there is no file, and nothing to save.
  void SetFolder(std::u16string_view folder) { folder_ = folder; }
  // False, with the routes as they were, for a missing file and for one that can't be read.
  bool Load();
  [[nodiscard]] bool Save();

  // ---- The current route
  GeoPoint GetStart() const;
  GeoPoint GetFinish() const;
  size_t CountVias() const { return Current().vias.size(); }
  GeoPoint GetVia(size_t index) const;
  bool HasPoints() const { return GetStart().IsSet() || GetFinish().IsSet() || CountVias() != 0; }

  // The letters on the map that mark both ends.
  void SetMarks(std::u16string_view start, std::u16string_view finish) {
    startMark_ = start;
    finishMark_ = finish;
  }
  void SetStart(GeoPoint position) { EditCurrent().SetStart(position); }
  void SetFinish(GeoPoint position) { EditCurrent().SetFinish(position); }
  // Behind the others. False when there is no room for more.
  bool AddVia(GeoPoint position);
  bool RemoveVia(size_t index);
  void ClearVias() { EditCurrent().vias.clear(); }
  void ClearCurrent() { SetCurrent({}); }

  // The nearest point within 7 mm, or within 15 pixels without a device.
  RoutePointHit HitTest(ScreenPoint point, const MapOutputDevice* device) const;
  // False unless the point that is hit is a via point.
  bool RemoveViaAt(ScreenPoint point, const MapOutputDevice* device);

  // ---- All routes; a new one comes first. The current one is among them once it has been edited.
  std::span<const BookmarkGroup> Groups() const { return groups_; }
  // The first of that name; null when there is none.
  const BookmarkGroup* FindGroup(std::u16string_view name) const;
  // Keeps a copy of the current route. Without a name, date and time name it.
  void SaveRouteAs(std::u16string_view name);
  // The current route gets the group's points.
  void SetCurrent(BookmarkGroup group);
  // Takes one of Groups().
  void DeleteGroup(const BookmarkGroup& group) { groups_.erase(groups_.begin() + (&group - groups_.data())); }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  const BookmarkGroup& Current() const;
  BookmarkGroup& EditCurrent();

  const TrCamera* const camera_;
  std::u16string folder_;
  std::vector<BookmarkGroup> groups_;
  UserFile file_;
  std::u16string startMark_ = u"S";
  std::u16string finishMark_ = u"F";
};
