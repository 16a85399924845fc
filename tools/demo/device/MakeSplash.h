// Writes the pictures that are shown while the program loads, into the folder "splash".
#pragma once

bool WriteSplash();
