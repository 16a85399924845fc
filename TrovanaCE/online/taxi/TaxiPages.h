// The ways to pick a point of a taxi order: the search pages, which here make no route, and the car's position. Each answers
// nothing when the user went back or found nothing. Core thread only.
#pragma once

#include <optional>

#include "online/taxi/TaxiOrder.h"

class TrDialog;

std::optional<TaxiPoint> PickTaxiAddress(TrDialog* parent);
std::optional<TaxiPoint> PickTaxiPoi(TrDialog* parent);
std::optional<TaxiPoint> PickTaxiCoordinates(TrDialog* parent);
std::optional<TaxiPoint> PickTaxiFromHistory(TrDialog* parent);
// Without a position it tells the user so.
std::optional<TaxiPoint> PickTaxiGpsPosition(TrDialog* parent);
