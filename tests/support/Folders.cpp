#include "support/Folders.h"

std::string SourceFolder() { return TR_SOURCE_DIR; }
std::string BuildFolder() { return TR_BUILD_DIR; }
