// Our speed against that of a well-known library, as a ratio: machines differ, the ratio hardly does.
//
//   const Bench smallBlocks([] {
//     Compare("small_blocks", [] { return Ours(); }, [] { return Theirs(); });
//   });
//
// prints "small_blocks ratio 0.95": our time over theirs, below 1 is faster.
#pragma once

#include <cstdint>
#include <functional>

// A benchmark that the group's program runs.
struct Bench {
  explicit Bench(void (*run)());
};

// Runs both in turn and takes the medians. Each answers a number that depends on its work, so that none of it can be
// left out; one run should take some milliseconds at least. Times go to the error output.
void Compare(const char* name, const std::function<uint64_t()>& ours, const std::function<uint64_t()>& theirs,
             int rounds = 15);
