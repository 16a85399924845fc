// Writes the program's default settings, hot keys and quick menu, and the description of the device.
#pragma once

bool WriteDefaults();
