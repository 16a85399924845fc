// Our speed against that of something else, as a ratio: machines differ, the ratio hardly does.
//
//   const Bench smallBlocks([] {
//     Compare("small_blocks", [] { return Ours(); }, [] { return Theirs(); });
//   });
//
// prints "small_blocks ratio 0.95": our time over theirs, below 1 is faster.
//
// Every comparison runs both sides in turn and takes the medians. Each side answers a number that depends on its work, so
// that none of it can be left out; one run should take some milliseconds at least. Times go to the error output.
#pragma once

#include <cstdint>
#include <functional>

// A benchmark that the group's program runs.
struct Bench {
  explicit Bench(void (*run)());
};

using BenchSide = std::function<uint64_t()>;
constexpr int kBenchRounds = 15;

// Against a rival that does the same job. When the answers differ by more than `tolerance`, a share of the rival's, no
// ratio is printed and the program ends with a failure.
void Compare(const char* name, const BenchSide& ours, const BenchSide& theirs, int rounds = kBenchRounds,
             double tolerance = 0);
// Against another job, which the benchmark names as its yardstick: a map frame, for one.
void CompareWithYardstick(const char* name, const BenchSide& ours, const BenchSide& yardstick,
                          int rounds = kBenchRounds);
// Against the least that the job could cost, such as copying its bytes. Prints "NAME floor X".
void CompareWithFloor(const char* name, const BenchSide& ours, const BenchSide& floor, int rounds = kBenchRounds);

// The time of one run.
double TimeMs(const std::function<void()>& work);
