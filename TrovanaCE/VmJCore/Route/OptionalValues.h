// How saved routes hold values that may be missing: a missing one is stored as DBL_MAX and read back as kUnset.
#pragma once

#include <span>

#include "TrUtils/ByteStream.h"
#include "VmJCore/Route/RouteTypes.h"

constexpr double kUnset = -1e10;

// At least 0 and below 1e20; no cost or distance is larger.
bool IsValidCost(double value);

// Each stores only what is valid of its kind.
void WriteCoordinate(ByteStream& stream, double value);
void WriteNonNegative(ByteStream& stream, double value);
void WriteCost(ByteStream& stream, double value);
// False for a missing value, and when the stream has failed.
bool ReadOptionalDouble(ByteStream& stream, double& value);

// The maps of a saved route against those of today: as many, in the same order, with equal subversions too.
bool MapIdentitiesMatch(std::span<const jMapIdentity> a, std::span<const jMapIdentity> b);
