#pragma once

// The pictures that show while the program loads, in the folder "splash".
bool WriteSplash();
