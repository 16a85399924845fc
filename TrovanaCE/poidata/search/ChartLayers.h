// Opens the towns, streets and places of the charts that a search's state names by their files.
// It works on the program's maps; without them everything answers that there is nothing. Core thread only.
#pragma once

#include <memory>
#include <string_view>

#include "core/PlaceRecords.h"
#include "mapdata/chart/ChartFormat.h"

class MapObjectSet;
class TrDictionary;
struct ChartRecord;

// Null when the file is none of the program's charts, or the chart is switched off or damaged.
const ChartRecord* FindUsableChart(std::u16string_view chartFile);
// Opens a set that the caller may change. A chart that the program doesn't know yet is added. Null when the chart can't
// be opened, or its table is missing or damaged.
std::shared_ptr<MapObjectSet> OpenChartLayer(std::u16string_view chartFile, ChartText table);
// The dictionary that knows the classes and attributes of a layer's objects, or null.
TrDictionary* GetSetDictionary(const MapObjectSet& set);

// --- Addresses

int CountChildCharts(std::u16string_view chartFile);
// Also true for a chart that belongs to no country.
bool IsCountryWithoutRegions(const AddressSearchState& address);
// The towns of the chosen region, or else of the whole country. Null when there are none.
std::shared_ptr<MapObjectSet> OpenTowns(const AddressSearchState& address);
// The streets of the chosen town, or of all towns while none is chosen. Null when there are none.
std::shared_ptr<MapObjectSet> OpenStreets(const AddressSearchState& address);
// Lets searches find only the streets of the town; an empty title stands for all towns. False when the set has no such town.
bool SetTownFilter(MapObjectSet& streets, std::u16string_view town, int32_t townFlags);

// --- Places

// The chart that a search for places looks into.
const std::u16string& GetSearchedChart(const PlaceInfo& search);
// Makes the map show the chosen place even where decluttering would drop it.
void MarkChosenPoi(const PlaceInfo& search);
void ClearChosenPoi(const PlaceInfo& search);
