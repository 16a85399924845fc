// Draws the places, traffic signs and speed cameras of the charts and the user's own over the map: icons and names, the
// sectors in which signs and cameras apply, and a frame around the object that the driver is being warned of.
//
// Choosing what has room is the dear part, so the choice is kept and only moved with the map, until the camera has gone
// some way or the objects have changed. What found no room stays hidden while a flat map is dragged, so that nothing
// flickers. Core thread only, and once warmed up nothing allocates.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "View/MapLayer.h"
#include "View/places/DirectionSectors.h"
#include "View/places/OnlineCursor.h"
#include "geo/camera/DeclutterGrid.h"
#include "style/TrPresentation.h"

class TrDictionary;
class TrResCatalog;

class TrOnlinePoiLayer final : public TrMapLayer {
public:
  explicit TrOnlinePoiLayer(TrResCatalog& catalog) : catalog_(catalog) {}

  // The objects must outlive the layer or be taken back with null. Without them only the pending marker is drawn.
  void SetObjects(ObjectLayers* objects);
  // Chooses the places of this frame, and marks the room of their icons and names in the grid that it returns. The map
  // draws first, and so its names can keep off them.
  TrDeclutterGrid& FindRoom(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);
  // The layer has a grid of its own, so the names of the map never push a place away.
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) override;

  // ---- The object that is warned of. For each fix: CommitSelection, Highlight if there is one, SelectionChanged.
  void CommitSelection();  // The highlighted object becomes the previous one, and none is highlighted.
  void Highlight(const ObjectRef& object) { highlighted_ = object; }
  bool SelectionChanged() const { return highlighted_ != previous_; }

  // ---- Switches. They show in the next picture.
  enum Zones : int { kCameraZones = 1, kSignZones = 2 };
  int GetZones() const { return zones_; }
  void SetZones(int zones) { zones_ = zones; }
  // Given a driver's course, signs that face other directions are left out, except the highlighted one.
  void SetDriverCourse(std::optional<double> courseDeg);

  // A point that the user is placing.
  struct PendingMarker {
    GeoPoint at;
    std::optional<uint16_t> code = {};  // Its class, once it has one.
    ObjectLayer layer = ObjectLayer::kOwnPlaces;
    std::u16string text = {};
  };
  void SetPendingMarker(std::optional<PendingMarker> marker) { pending_ = std::move(marker); }

  // What the last picture showed, for those who check it.
  struct DrawnPlace {
    ObjectRef object;
    MapRect box;  // It lies around the icon and the name, in pixels of the screen.
  };
  const std::vector<DrawnPlace>& Drawn() const { return drawn_; }

private:
  struct Frame {
    MapOutputDevice& device;
    const TrDrawParams& params;
    const TrCamera& camera;
  };

  // What dictionary and presentation know of a class. Both stay as long as the catalogue, so it is looked up once.
  struct ClassEntry {
    uint16_t code;
    int32_t node;
    int32_t object;
  };
  struct Topic {
    TrDictionary* dictionary = nullptr;
    TrPresentation* presentation = nullptr;
    std::vector<ClassEntry> classes;  // They are sorted by code.
  };
  struct Look {
    TrPresentation::Variant* variant = nullptr;  // It is null for a class that isn't shown.
    uint32_t scaleMax = 0;
  };

  // An object in view, before it is known whether it has room.
  struct Item {
    ObjectRef ref;
    ShownObject* object;
    ScreenPoint at;
    Look look;
    bool isSelected;
  };
  // An object that has room. Its box and its names are placed as if its point were the screen's origin.
  struct Place {
    ObjectRef ref;
    MapPoint at;
    TrPresentation::Variant* variant;
    MapRect box = kNoBounds;
    MapRect icon = {};  // or of the symbol
    size_t firstName = 0;
    size_t endName = 0;
  };
  struct Name {
    TextStyle style;
    size_t begin;  // in the letters
    size_t size;
  };
  // A place in this frame.
  struct Spot {
    const Place* place;
    ScreenPoint at;
    double size;  // It is below 1 in the distance of a tilted view.
  };

  // Everything but the camera that the choice depends on.
  struct Conditions {
    MapRect viewRect;
    bool night = false;
    double unitPixels = 0;
    int iconLevel = 0;
    uint32_t changes = 0;  // of the objects and the dictionaries
    int zones = 0;
    std::optional<double> driverCourseDeg;
    std::optional<ObjectRef> highlighted;

    bool operator==(const Conditions&) const = default;
  };
  enum class Change { kNone, kDragged, kOther };

  Topic& TopicOf(ObjectLayer layer);
  Look LookOf(Topic& topic, uint16_t code, uint32_t scale);
  Conditions ConditionsOf(const Frame& frame);
  Change FindChange(const Frame& frame, const Conditions& conditions) const;

  void UpdateChoice(const Frame& frame);
  void Collect(const Frame& frame);
  void CollectCell(const Frame& frame, Topic& topic);
  void CollectObject(const Frame& frame, const MapObjectSet& set, const Look& look);
  void SortItems(bool tilted);
  void Choose(const Frame& frame);
  Place Measure(const Frame& frame, const Item& item);

  void DrawPlaces(const Frame& frame);
  void FindSpots(const Frame& frame);
  void DrawSymbols(const Frame& frame, const Spot& spot);
  void DrawNames(const Frame& frame, const Spot& spot);
  void DrawIcons(const Frame& frame, const Spot& spot);
  void DrawPendingMarker(const Frame& frame);

  TrResCatalog& catalog_;
  ObjectLayers* objects_ = nullptr;
  std::optional<TrViewAux> cursor_;
  std::array<Topic, 3> topics_;

  std::optional<ObjectRef> highlighted_;
  std::optional<ObjectRef> previous_;
  int zones_ = 0;
  std::optional<double> driverCourseDeg_;
  std::optional<PendingMarker> pending_;

  // The choice, and what it was made for.
  std::optional<Conditions> conditions_;
  CameraState chosenFor_;
  std::vector<Place> places_;
  std::optional<Place> framed_;
  std::vector<Name> names_;
  std::u16string letters_;
  DirectionSectors sectors_;
  std::vector<DrawnPlace> drawn_;

  TrDeclutterGrid room_{2};

  // These are kept for their memory only.
  TrDeclutterGrid grid_{2};
  std::vector<Item> items_;
  std::vector<MapRect> boxes_;
  std::vector<Spot> spots_;
};
