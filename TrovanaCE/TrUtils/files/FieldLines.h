// Text files of one record a line, with '|' between the fields: saved routes and recent places. Texts are written as UTF-8,
// and a line that begins with '#' is no ordinary record. Any thread may call.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"

// Takes the first line off the text, and answers it without its line end.
std::string_view TakeLine(std::string_view& text);
// There is always one field more than there are separators.
std::vector<std::string_view> SplitFields(std::string_view line);
// Returns the finite number that the field holds. What is neither part of it nor blank is damage, and leaves none.
std::optional<double> NumberOf(std::string_view field);

// Line breaks and the given separators become blanks, and a long text is cut to 255 bytes between two characters.
std::string TextField(std::u16string_view text, std::u16string_view separators);
// The same for the first field of a line. A text that begins with '#' gets a blank before it, which reading takes off again.
std::string FirstField(std::u16string_view text, std::u16string_view separators);
std::u16string ReadFirstField(std::string_view field, uint32_t codePage);
// Formats the end of a line, "|latitude|longitude\n", in degrees with eight decimals.
std::string PositionFields(GeoPoint position);
