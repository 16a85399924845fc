#include "app/AppRoute.h"

#include "app/Shared.h"

TrMarkersLayer* AppRoute::GetHistoryLayer() { return Work() ? Work()->GetHistoryLayer() : nullptr; }
