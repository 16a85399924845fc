// Writes Resources.rsr, the archive with the map's day and night styles, the dictionaries of its objects, and the
// view's parameters.
#pragma once

bool WriteResources();
