// Measures our speed as a ratio to that of something else, because a ratio hardly depends on the machine.
//
//   const Bench smallBlocks([] {
//     Compare("small_blocks", [] { return Ours(); }, [] { return Theirs(); });
//   });
//
// prints "small_blocks ratio 0.95": our time over theirs, below 1 is faster.
//
// Every comparison runs both sides in turn and takes the medians. Each side returns a number that depends on its work,
// so that the compiler can't leave any of it out. One run should take at least some milliseconds. Times go to stderr.
#pragma once

#include <cstdint>
#include <functional>

// Constructing one registers a benchmark, which the group's program then runs.
struct Bench {
  explicit Bench(void (*run)());
};

using BenchSide = std::function<uint64_t()>;
constexpr int kBenchRounds = 15;

// Compares with a rival that does the same job. When the answers differ by more than `tolerance`, a share of the
// rival's, no ratio is printed and the program ends with a failure.
void Compare(const char* name, const BenchSide& ours, const BenchSide& theirs, int rounds = kBenchRounds,
             double tolerance = 0);
// Compares with a different job that serves as a yardstick, such as one map frame.
void CompareWithYardstick(const char* name, const BenchSide& ours, const BenchSide& yardstick,
                          int rounds = kBenchRounds);
// Compares with the least that the job could cost, such as copying its bytes. Prints "NAME floor X".
void CompareWithFloor(const char* name, const BenchSide& ours, const BenchSide& floor, int rounds = kBenchRounds);

// Returns the time that one run takes.
double TimeMs(const std::function<void()>& work);
