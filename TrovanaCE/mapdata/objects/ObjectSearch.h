// Finds objects of a set: by the words of their names, around a place, of the classes that the user wants.
//
//   ObjectSearch search(set);
//   search.SetSearchArea(place, 5);
//   for (const FoundObject& found : search.Begin(u"caf")) ...
//
// Each further letter is a new Begin. What is found comes as one page, the best first. The set must stay open and the
// same. Core thread only.
#pragma once

#include <bitset>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/objects/MapObjectSet.h"

class ParamXml;
class PoiTagIndex;
class TrDictionary;

struct FoundObject {
  ObjectHandle object = kNoObject;
  MapPoint at;
  uint16_t code = 0;         // of a layer's object: its class
  int category = -1;         // of a street: its town
  double distanceKm = -1;    // from the search's centre or along the route; -1 without either
  std::u16string_view text;  // its name, maybe behind the user's word for its class
  size_t prefixLength = 0;   // of that word and a blank
  size_t wordAt = 0;         // where the word begins by which it was found
};

struct ObjectDistance {
  ObjectHandle object = kNoObject;
  double distanceKm = 0;
};

class ObjectSearch {
public:
  explicit ObjectSearch(const MapObjectSet& set) : set_(set) {}

  const MapObjectSet& Set() const { return set_; }

  // --- What may be found. Each of these holds until it is changed; streets also go by the set's categories.

  // Limits results to the classes that the dictionary has enabled for searches. Null allows all classes.
  void SetTypeFilter(TrDictionary* dictionary) { dictionary_ = dictionary; }
  // Words for classes find all their objects: "cafe cen" the cafés on Central Square. They belong to the filter's
  // dictionary, and a search with them leaves all its classes switched on.
  void SetTypeNames(PoiTagIndex* names) { typeNames_ = names; }
  // Limits results to the radius, and sorts a layer's objects by distance. With a radius of 0 distances are only
  // reported. Returns false when the centre lies outside the layer's area; the new centre and radius apply all the
  // same.
  bool SetSearchArea(GeoPoint centre, double radiusKm);
  // Limits results to these objects of a layer, sorted by the given distances. Searches along a route use it.
  void SetDistances(std::vector<ObjectDistance> objects);
  // Removes the limit to an area or a route.
  void Reset();
  // Sorts a layer's objects by the value of an attribute when there is no distance to sort by.
  void SetSortAttribute(uint16_t attribute, bool ascending);
  // Reads from the catalogue which towns are listed first.
  void SetBigTowns(const ParamXml& catalog);

  // --- Searching

  size_t GetPageSize() const { return set_.IsLayer() ? 500 : 300; }
  // The results hold until the next search.
  std::span<const FoundObject> Begin(std::u16string_view text) { return Begin(text, GetPageSize()); }
  std::span<const FoundObject> Begin(std::u16string_view text, size_t pageSize);
  std::span<const FoundObject> Results() const { return results_; }
  // Whether there is more than the page shows.
  bool HasMore() const { return hasMore_; }
  // Returns the capital letters that can follow the text and still find something, or nothing when any letter may
  // follow.
  std::optional<std::u16string> GetNextLetters() const;

private:
  // What may become a result.
  struct Candidate {
    ObjectHandle object = kNoObject;
    uint32_t wordAt = 0;  // in its name
    uint16_t category = ObjectWord::kNoCategory;
    int16_t rank = 0;
    double order = 0;  // the least comes first; of what is near: the distance in km
  };

  template <class Visit>
  uint32_t TakeWords(WordRange words, size_t most, Visit visit);
  void Finish(size_t pageSize);
  void RemoveRepeated();
  void AppendResult(const Candidate& candidate);
  double DistanceKm(MapPoint at) const;
  bool Accepts(const ObjectWord& word) const;
  bool IsInArea(ObjectHandle object) const;
  bool IsAnyAccepted(WordRange words) const;
  std::optional<std::u16string> LettersOfIndex() const;
  std::optional<std::u16string> LettersOfResults() const;

  // Towns and streets
  void FindNamed(size_t pageSize);
  Candidate Rank(const ObjectWord& word, uint32_t place) const;

  // Layers (LayerSearch.cpp)
  bool IsNear() const { return radiusKm_ > 0 || along_; }
  bool UpdateClasses();
  void FindObjects(std::u16string_view capitals, size_t pageSize);
  void FindByTypeName(std::u16string_view text, size_t pageSize);
  void FindAround(std::u16string_view capitals, size_t pageSize);
  void FindInIndex(WordRange words, std::u16string_view capitals, size_t pageSize);
  void Consider(ObjectHandle object, const ObjectRecord& record, std::u16string_view capitals, double distanceKm);
  void SortByAttribute();

  const MapObjectSet& set_;
  TrDictionary* dictionary_ = nullptr;
  PoiTagIndex* typeNames_ = nullptr;
  std::optional<MapPoint> centre_;
  double cosLat_ = 1;
  double radiusKm_ = 0;
  std::optional<std::vector<ObjectDistance>> along_;  // sorted by object
  uint16_t sortAttribute_ = 0;                        // 0: none
  bool ascending_ = true;
  std::vector<std::u16string> bigTowns_;

  std::vector<uint32_t> majors_;  // the words of major objects, among these
  WordRange majorsAmong_;
  std::bitset<65536> classes_;  // those that are searched
  std::u16string capitals_;     // what was typed
  std::vector<Candidate> candidates_;
  std::vector<uint64_t> order_;  // of the candidates, by their object
  std::vector<FoundObject> results_;
  std::u16string texts_;  // of the results, each with a zero behind it
  bool hasMore_ = false;
};

// Calls visit(number) for the words until the candidates exceed the limit, and returns where it stopped. An object
// found by several words counts once. Removing the duplicates is slow, so it is done only when there may be enough
// candidates.
template <class Visit>
uint32_t ObjectSearch::TakeWords(WordRange words, size_t most, Visit visit) {
  uint32_t i = words.begin;
  for (size_t enough = most; i < words.end; ++i) {
    if (candidates_.size() > enough) {
      RemoveRepeated();
      if (candidates_.size() > most) break;
      enough = 2 * most;
    }
    visit(i);
  }
  return i;
}
