// What the numbers of road kinds and categories mean to routes and to guidance.
#pragma once

#include <cstdint>

bool IsQuayKind(uint32_t kind);
// Kinds that are announced alike become one.
uint32_t NormaliseRoadKind(uint32_t kind);

// Roads with separate carriageways.
bool IsCategoryGroupA(uint32_t category);
// Greater for more important roads.
uint32_t CategoryRank(uint32_t category);
// km/h, where nothing better is known.
uint32_t DefaultSpeedOfCategory(uint32_t category);

// A road that matters at a junction by its category or by what it is.
bool IsListedRoad(uint32_t kind, uint32_t category);
// One that doesn't, such as a street among houses or in a yard.
bool IsUnlistedRoad(uint32_t kind, uint32_t category);
