#include "VmJCore/Route/result/OptionalValues.h"

#include <algorithm>
#include <cfloat>

#include "TrUtils/ValueChecks.h"

namespace {

void WriteIf(bool isValid, ByteStream& stream, double value) { stream.WriteValue(isValid ? value : DBL_MAX); }

}  // namespace

bool IsValidCost(double value) { return value >= 0 && value < 1e20; }

void WriteCoordinate(ByteStream& stream, double value) { WriteIf(IsValidCoordinate(value), stream, value); }
void WriteNonNegative(ByteStream& stream, double value) { WriteIf(IsValidNonNegative(value), stream, value); }
void WriteCost(ByteStream& stream, double value) { WriteIf(IsValidCost(value), stream, value); }

bool ReadOptionalDouble(ByteStream& stream, double& value) {
  const bool isThere = stream.ReadValue(value) && value != DBL_MAX;
  if (!isThere) value = kUnset;
  return isThere;
}

bool MapIdentitiesMatch(std::span<const jMapIdentity> a, std::span<const jMapIdentity> b) {
  return std::ranges::equal(a, b, [](const jMapIdentity& one, const jMapIdentity& other) {
    return one.Matches(other) && one.subversion == other.subversion;
  });
}
