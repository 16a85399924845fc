// Where the sources lie on this machine, and what was built from them.
#pragma once

#include <string>

std::string SourceFolder();
std::string BuildFolder();  // holds TrovanaCE, and the demo device as test-device
