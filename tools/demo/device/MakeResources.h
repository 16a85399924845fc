// The demo device's Resources.rsr: how the map looks by day and by night, what its objects are, and how the program is
// tuned for it.
#pragma once

bool WriteResources();
