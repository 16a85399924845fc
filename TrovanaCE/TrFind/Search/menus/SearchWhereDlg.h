// The two menus on which the user says where to look for places. Core thread only.
#pragma once

#include <optional>
#include <string>

class TrDialog;

enum class SearchWhere { kNearCar, kNearFinish, kInChart, kAlongRoute, kAlongRouteRight, kNearAddress };

// Offers only the choices that apply now, such as "along the route" only with a route. Returns nothing when the user
// goes back.
std::optional<SearchWhere> AskSearchWhere(TrDialog* owner);
// Returns the text that describes a choice.
std::u16string GetSearchWhereText(SearchWhere where);

// Lists the enabled charts by country, starting at this chart. Returns the chosen chart, or -1.
int AskSearchChart(TrDialog* owner, int presentChart);
