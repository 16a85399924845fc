// This program counts, too.
#include "VmJCore/Graphics/Allocations.cpp"
