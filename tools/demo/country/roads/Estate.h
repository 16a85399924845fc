// Adds a new estate at the capital's northern edge. The generated towns are tidy, so it has what they lack: footpaths,
// dead ends, gentle forks, quick exits, a turn close behind a roundabout, and a street for residents only.
#pragma once

#include "country/Country.h"

namespace demo {

// Its houses stand at their road, like all others that have no number yet. A capital of another size has no room for the
// estate, and nothing is built there.
void BuildEstate(Region& region);

}  // namespace demo
