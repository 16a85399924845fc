// What the user interface was drawn for.
#pragma once

// Pixels of the screen's shorter side. Controls scale by the device's shorter side over this.
constexpr int UiReferenceSize = 240;
constexpr const char16_t* DefaultOwnerName = u"NONAME";
