// jMem against the C library's allocator: five million blocks of mixed small sizes, with few and with many of them in use.
#include <cstdlib>
#include <thread>
#include <vector>

#include "Bench.h"
#include "VmJCore/jMem.h"

namespace {

template <class Alloc, class Free>
uint64_t Churn(uint32_t inUse, Alloc alloc, Free free) {
  std::vector<uint8_t*> blocks(inUse);
  uint32_t random = 1;
  uint64_t sum = 0;
  for (int i = 0; i < 5'000'000; ++i) {
    random = random * 1664525 + 1013904223;
    uint8_t*& block = blocks[(random >> 8) % inUse];
    if (block) {
      sum += *block;
      free(block);
    }
    random = random * 1664525 + 1013904223;
    block = static_cast<uint8_t*>(alloc(2 + (random >> 8) % 188));
    *block = static_cast<uint8_t>(i);
  }
  for (uint8_t* block : blocks) free(block);
  return sum;
}

const Bench allocator([] {
  // The C library does without locks while there is only one thread, and the program never has only one.
  std::jthread other([](std::stop_token stop) {
    while (!stop.stop_requested()) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  });
  for (const auto& [name, inUse] : {std::pair{"alloc_few_in_use", 1'000}, {"alloc_many_in_use", 300'000}}) {
    Compare(
        name, [inUse = inUse] { return Churn(inUse, jMemNew, jMemDelete); },
        [inUse = inUse] { return Churn(inUse, std::malloc, std::free); }, 9);
  }
});

}  // namespace
