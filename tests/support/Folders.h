// Tells tests the source folder and the build folder on this machine.
#pragma once

#include <string>

std::string SourceFolder();
std::string BuildFolder();  // It holds TrovanaCE, and the demo device as test-device.
