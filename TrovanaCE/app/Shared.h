// Short ways to the shared objects, for the groups of the application. Each answers null while its object doesn't exist.
#pragma once

#include "core/CoreContext.h"

inline TrNaviView* View() { return GetCoreContext().view; }
inline WorkSpace* Work() { return GetCoreContext().workSpace; }
