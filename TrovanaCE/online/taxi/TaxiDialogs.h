// The list screens and the time input of a taxi order. Core thread only.
#pragma once

#include <optional>
#include <string>

#include "online/taxi/TaxiOrder.h"

class TrDialog;

// What goes into the order's message, beside what the order itself holds.
struct TaxiRequest {
  std::u16string comment;
  int32_t price = 0;
};

// The user checks the whole order. It takes what they changed, unless they went back. A request is answered only when they
// confirmed a complete order.
std::optional<TaxiRequest> ShowTaxiOrderView(TrDialog* parent, TaxiOrder& order);
void ShowTaxiDeletePoints(TrDialog* parent, TaxiOrder& order);
// Shows price, length and time. True when the user went on to the map.
bool ShowTaxiRouteDialog(TrDialog* parent, TaxiOrder& order);
// A text that is no time changes nothing.
void EditTaxiOrderTime(TrDialog* parent, TaxiOrder& order);
