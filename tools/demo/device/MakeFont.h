// Writes system.trf, the font file with the faces that the program and its maps ask for.
#pragma once

// False when the file can't be written. Throws std::runtime_error when a font that it is made from is missing.
bool WriteFonts();
