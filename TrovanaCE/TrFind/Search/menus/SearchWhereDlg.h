// The two menus on which the user says where to look for places. Core thread only.
#pragma once

#include <optional>
#include <string>

class TrDialog;

enum class SearchWhere { kNearCar, kNearFinish, kInChart, kAlongRoute, kAlongRouteRight, kNearAddress };

// Offers what makes sense now: without a route nothing is along it. Nothing when the user goes back.
std::optional<SearchWhere> AskSearchWhere(TrDialog* owner);
// A choice that has been made, in words.
std::u16string GetSearchWhereText(SearchWhere where);

// The enabled charts by their countries, opened at this chart. Answers the chosen one, or -1.
int AskSearchChart(TrDialog* owner, int presentChart);
