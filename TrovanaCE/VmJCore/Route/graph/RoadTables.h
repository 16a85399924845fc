// What the numbers of road kinds and categories mean to routes and to guidance.
#pragma once

#include <cstdint>

bool IsQuayKind(uint32_t kind);
// Maps road kinds that are announced alike to one kind.
uint32_t NormaliseRoadKind(uint32_t kind);

// True for roads with separate carriageways.
bool IsCategoryGroupA(uint32_t category);
// Returns a rank that is greater for more important roads.
uint32_t CategoryRank(uint32_t category);
// Returns the speed in km/h that is assumed where the chart gives none.
uint32_t DefaultSpeedOfCategory(uint32_t category);

// True for a road that matters to guidance at a junction, because of its category or its kind.
bool IsListedRoad(uint32_t kind, uint32_t category);
// True for a minor road that doesn't matter at a junction, such as a residential street or a way in a yard.
bool IsUnlistedRoad(uint32_t kind, uint32_t category);
