// Counts the blocks that this program takes from the heap, to show that something allocates nothing once it is warm.
#pragma once

#include <cstddef>

// The count is exact while only one thread at a time allocates.
size_t AllocationCount();
