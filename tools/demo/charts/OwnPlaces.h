// What the user of the demo device has marked on the map: Poi.bkm.
#pragma once

#include <string_view>

#include "country/Country.h"

namespace demo {

// False when the file can't be written.
bool WriteOwnPlaces(const Country& country, std::u16string_view path);

}  // namespace demo
