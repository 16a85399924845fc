// Counts what this test program takes from the heap.
#pragma once

#include <cstddef>

size_t AllocationCount();
