// Writes Poi.bkm, the places that the demo device's user has saved.
#pragma once

#include <string_view>

#include "country/Country.h"

namespace demo {

// An existing file is kept, because it holds what the user has saved since. False when the file can't be written.
bool WriteOwnPlaces(const Country& country, std::u16string_view path);

}  // namespace demo
