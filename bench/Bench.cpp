#include "Bench.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace {

std::vector<void (*)()>& Benches() {
  static std::vector<void (*)()> benches;
  return benches;
}

bool someAnswersDiffer = false;

struct Side {
  void Run() {
    times.push_back(TimeMs([this] { answer = work(); }));
  }
  double MedianMs() {
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
  }

  const BenchSide& work;
  uint64_t answer = work();  // This first run warms the side up.
  std::vector<double> times = {};
};

struct Outcome {
  double ratio;
  uint64_t ourAnswer, theirAnswer;
};

Outcome Measure(const char* name, const BenchSide& ourWork, const BenchSide& theirWork, int rounds) {
  Side ours{ourWork}, theirs{theirWork};
  for (int round = 0; round < rounds; ++round) {
    // The side that runs second may gain or lose by it, so the two take turns.
    if (round % 2) theirs.Run();
    ours.Run();
    if (round % 2 == 0) theirs.Run();
  }
  std::fprintf(stderr, "%s: ours %.2f ms, theirs %.2f ms\n", name, ours.MedianMs(), theirs.MedianMs());
  return {ours.MedianMs() / theirs.MedianMs(), ours.answer, theirs.answer};
}

}  // namespace

Bench::Bench(void (*run)()) { Benches().push_back(run); }

double TimeMs(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void Compare(const char* name, const BenchSide& ours, const BenchSide& theirs, int rounds, double tolerance) {
  const auto [ratio, our, their] = Measure(name, ours, theirs, rounds);
  if (std::max(our, their) - std::min(our, their) <= tolerance * their) {
    std::printf("%s ratio %.2f\n", name, ratio);
  } else {
    std::printf("%s FAILED: our answer is %llu, theirs %llu\n", name, static_cast<unsigned long long>(our),
                static_cast<unsigned long long>(their));
    someAnswersDiffer = true;
  }
}

void CompareWithYardstick(const char* name, const BenchSide& ours, const BenchSide& yardstick, int rounds) {
  std::printf("%s ratio %.2f\n", name, Measure(name, ours, yardstick, rounds).ratio);
}

void CompareWithFloor(const char* name, const BenchSide& ours, const BenchSide& floor, int rounds) {
  std::printf("%s floor %.2f\n", name, Measure(name, ours, floor, rounds).ratio);
}

int main() {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);  // The figures keep their place among the times.
  for (void (*run)() : Benches()) run();
  return someAnswersDiffer ? 1 : 0;
}
