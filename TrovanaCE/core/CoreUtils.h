// Small services that the core's users ask for often. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Saved settings and the update service compare the version as text.
constexpr std::u16string_view kProgramVersion = u"7.3.0";

// The screen as views and dialogs measure it. Its origin is (0, 0).
struct GraphicsDevice {
  int32_t width = 0;
  int32_t height = 0;
  double pixelsPerMm = 0;
};
GraphicsDevice GetGraphicsDevice();
// Converts a length from the units that dialogs are designed in to pixels of this screen.
int32_t ScaleToScreen(int32_t length);

// Ends the program after the event that is being handled.
void RequestExit();

// A moment in UTC, as days since 1899-12-30, as local time: "09.12.2025 12:00:00" or "12:00".
std::u16string FormatDateTime(double date, bool timeOnly);
