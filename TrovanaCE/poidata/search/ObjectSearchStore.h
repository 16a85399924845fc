// The search behind a list of towns, streets or places: in one object set, or in those of several charts.
//
//   ObjectSearchStore store;
//   store.SetObjectSet(set, chart);
//   store.SetSearchArea(centre, 5);
//   for (const SearchHit& hit : store.Begin(u"caf")) ...
//
// Give it its sets first: the other settings belong to them. Core thread only.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "VmJCore/Route/result/RouteObjectSearch.h"
#include "mapdata/objects/ObjectSearch.h"

// An object set, and the chart that it belongs to.
struct ChartObjects {
  std::shared_ptr<const MapObjectSet> set;
  int chart = -1;  // It is -1 for the user's own layers.
};

struct SearchHit {
  std::shared_ptr<const MapObjectSet> set;
  int chart = -1;  // It is -1 for the user's own layers.
  ObjectHandle object = kNoObject;
  uint16_t code = 0;  // This is a place's class.
  GeoPoint point;
  int category = -1;       // This is a town's region or a street's town.
  double distanceKm = -1;  // It is negative when unknown.
  std::u16string name;
  int matchAt = -1;  // The word that was found begins here in the name. It is -1 when the text matched the class.
};

class ObjectSearchStore {
public:
  // Null leaves nothing to search.
  void SetObjectSet(std::shared_ptr<const MapObjectSet> set, int chart = -1);
  // A place that several of the charts have is found once.
  void SetObjectSets(std::span<const ChartObjects> charts);
  // Only these objects are found, in their order along the route.
  void SetRouteObjects(std::vector<RouteObjects> charts);
  // Returns the first set, or null when there is none.
  const MapObjectSet* GetObjectSet() const { return sources_.empty() ? nullptr : sources_[0].set.get(); }
  // The classes that the sets have objects of, sorted.
  std::vector<uint16_t> GetTypeCodes() const;

  // These pass the settings of the same names on to ObjectSearch.
  void SetDictionary(TrDictionary* dictionary, PoiTagIndex* typeNames = nullptr);
  void SetSearchArea(GeoPoint centre, double radiusKm);
  void SetSortAttribute(uint16_t attribute, bool ascending);
  void SetBigTowns(const ParamXml& catalog);

  // Accents, ß and the apostrophe of "King's" needn't be typed: "kings" and "strasse" will do. When no town or street has
  // the text as it stands, its words may begin any words of the name: "N 2nd St" finds North 2nd Street. The hits hold
  // until the next search. Finding the next letters takes some more time.
  std::span<const SearchHit> Begin(std::u16string_view text, bool findNextLetters = false);
  std::span<const SearchHit> Hits() const { return hits_; }
  // The most hits that a search gives; -1 without a set.
  int GetResultLimit() const;
  bool HasMore() const { return hasMore_; }
  // The small letters that can follow the text. Nothing when any may, or when they weren't asked for.
  const std::optional<std::u16string>& GetNextLetters() const { return nextLetters_; }

private:
  struct Source {
    std::shared_ptr<const MapObjectSet> set;
    int chart;
    ObjectSearch search;
  };

  void FindAsTyped(std::u16string_view text, bool findNextLetters);
  void FindByItsWords(std::u16string_view text);
  int SearchSpellings(std::u16string_view text, size_t nameAt);
  size_t CountKnownLetters(std::u16string_view spelling) const;
  bool Search(Source& source, std::u16string_view typed, const std::u16string& spelling);
  void RemoveTwins();
  void PutNearerNamesakesFirst();
  void Merge(bool isWholeList);

  std::vector<Source> sources_;
  PoiTagIndex* typeNames_ = nullptr;
  bool isByDistance_ = false;
  std::vector<SearchHit> hits_;
  bool hasMore_ = false;
  std::optional<std::u16string> nextLetters_;
};
