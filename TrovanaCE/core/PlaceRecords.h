// Places as the search pages, the map's menus and the saved last searches hand them to each other.
//
// Plain values. Points are in degrees; a zero point is one that nobody has filled in. The names of the fields in the two
// search states are those of their keys in settings.ini.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "TrUtils/MapTypes.h"

// The address of a point, from its largest part to its smallest.
struct PlaceAddress {
  std::u16string territory;
  std::u16string region;
  std::u16string town;
  std::u16string street;
  std::u16string house;

  bool operator==(const PlaceAddress&) const = default;
};

// A place that the user acts on, by routing to it, marking it or saving it.
struct PlaceRef {
  GeoPoint point = {0, 0};
  GeoPoint tapped = {0, 0};  // where the finger was, when the place comes from the map
  int32_t object = -1;       // in the object set that comes with the place; -1: no map object
  std::u16string name;
  std::u16string description;
  PlaceAddress address;
};

// The nearest address to a point.
struct PlaceInfoShort {
  GeoPoint point = {0, 0};
  GeoPoint nw = {0, 0};
  GeoPoint se = {0, 0};
  std::u16string country;
  std::u16string chartTitle;
  std::u16string town;
  std::u16string street;
  std::u16string house;
  int32_t chart = -1;
  int32_t object = -1;  // -1: nothing found
  uint32_t distanceM = 0;
};

// The last address search.
struct AddressSearchState {
  enum Step : int32_t { kNothing, kChart, kTown, kStreet, kBuilding, kCrossroad };

  GeoPoint point = {0, 0};
  GeoPoint nw = {0, 0};
  GeoPoint se = {0, 0};
  int32_t scale = -1;  // to show the place at; -1: none
  std::u16string CountryFileName;
  std::u16string CountryTitle;
  std::u16string ChartFileName;
  std::u16string ChartTitle;
  std::u16string RegTitle;
  std::u16string TownTitle;
  std::u16string StreetTitle;
  std::u16string StreetSubitemTitle;  // a building's number or a crossing street
  int32_t TownFlags = 0;
  int32_t StreetNdx = -1;
  int32_t res = kNothing;  // the step reached

  bool operator==(const AddressSearchState&) const = default;
};

// The last search for a POI, and the last one among the bookmarks.
struct PlaceInfo {
  enum Step : int32_t { kNothing, kArea, kChart, kNearPoint, kCategory, kPoi };

  GeoPoint point = {0, 0};  // the search's centre, then the chosen place
  GeoPoint nw = {0, 0};
  GeoPoint se = {0, 0};
  int32_t scale = -1;
  std::u16string CountryFileName;
  std::u16string CountryTitle;
  std::u16string ChartFileName;
  std::u16string ChartTitle;
  std::u16string RegTitle;
  std::u16string Where;  // the area, in words
  std::u16string CatName;
  std::u16string CatTitle;
  std::u16string PoiTitle;
  // Up to four lines about the chosen place: the text, and the text key of its image.
  std::u16string Attr1Val, Attr1Img;
  std::u16string Attr2Val, Attr2Img;
  std::u16string Attr3Val, Attr3Img;
  std::u16string Attr4Val, Attr4Img;
  int32_t resName = 66;  // the object layer searched: the maps' POIs; 74 to 76 are the user's
  int32_t nCat = -1;
  int32_t nPoiInd = -1;
  int32_t res = kNothing;  // the step reached
  int32_t iDist = -1;      // the search's radius in metres; -1: none
  bool bSearchByWhere = false;
  int32_t bSearchByRoute = 0;  // 1: along the route, 2: along its right side

  bool operator==(const PlaceInfo&) const = default;
};

// The input and the result of a search list.
struct PointInfoState {
  enum Kind : uint32_t {
    kPoint = 1,         // a point is given
    kObject = 2,        // it is the map object `index`
    kObjectList = 4,    // `objects` is given
    kCategoryArea = 8,  // an area, searched for the category `index`
    kWithUsage = 16,    // only objects that say what they are used for
  };

  uint32_t kind = 0;
  GeoPoint point = {0, 0};
  GeoPoint nw = {0, 0};
  GeoPoint se = {0, 0};
  std::u16string name;
  std::u16string title;
  std::u16string chartFile;
  std::u16string itemText;
  int32_t radiusM = 0;  // 0 or less: none
  int32_t index = -1;
  bool showAddress = false;  // a second line in the rows
  int32_t layer = 66;
  std::vector<uint32_t> objects;
  int32_t scale = -1;
};
