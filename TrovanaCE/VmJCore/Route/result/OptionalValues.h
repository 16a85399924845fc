// How saved routes hold values that may be missing: a missing one is stored as DBL_MAX and read back as kUnset.
#pragma once

#include <span>

#include "TrUtils/files/ByteStream.h"
#include "VmJCore/Route/RouteTypes.h"

constexpr double kUnset = -1e10;

// A valid cost or distance is at least 0 and below 1e20.
bool IsValidCost(double value);

// Each writer stores its value if that is valid for its kind, and a missing value otherwise.
void WriteCoordinate(ByteStream& stream, double value);
void WriteNonNegative(ByteStream& stream, double value);
void WriteCost(ByteStream& stream, double value);
// False for a missing value, and when the stream has failed.
bool ReadOptionalDouble(ByteStream& stream, double& value);

// True when the maps of a saved route are the installed ones: the same number, order and subversions.
bool MapIdentitiesMatch(std::span<const jMapIdentity> a, std::span<const jMapIdentity> b);
