// Names for the demo country, in the two languages of its people.
#pragma once

#include <string>

#include "country/Chance.h"

namespace demo {

std::u16string TownName(Chance& chance, bool isCyrillic, uint32_t number);

}
