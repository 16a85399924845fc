// The values of a taxi order in the skin's words, and the reading of a time that the user has typed. Times are local,
// as days since 1899-12-30; 0 stands for "as soon as possible". Core thread only.
#pragma once

#include <optional>
#include <string>

#include "online/taxi/TaxiOrder.h"

struct TimeParts;

std::u16string FormatTaxiDistance(int32_t metres);
std::u16string FormatTaxiDuration(int32_t seconds);
std::u16string FormatTaxiPrice(TaxiPrice price);
// Returns the comment, followed by the words of the wishes.
std::u16string FormatTaxiComment(const TaxiOrder& order);

// Both give "25.12.2030 14:30". For 0 the first gives an empty text, and the second the skin's words.
std::u16string FormatOleDateTime(double time);
std::u16string FormatTaxiTime(double time);
// Takes a date and a time of day in either order, with '.', '-' or '/' in the date, or only a time of today. An empty text
// gives 0. Nothing is answered for any other text, for a day that doesn't exist and for a year that has passed.
std::optional<double> ParseTaxiTime(std::u16string_view text, const TimeParts& now);
