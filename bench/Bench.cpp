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

volatile uint64_t result;

double TimeMs(const std::function<uint64_t()>& run) {
  const auto start = std::chrono::steady_clock::now();
  result = run();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double Median(std::vector<double>& times) {
  std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
  return times[times.size() / 2];
}

}  // namespace

Bench::Bench(void (*run)()) { Benches().push_back(run); }

void Compare(const char* name, const std::function<uint64_t()>& ours, const std::function<uint64_t()>& theirs,
             int rounds) {
  TimeMs(ours);  // both warm
  TimeMs(theirs);
  std::vector<double> ourTimes, theirTimes;
  for (int round = 0; round < rounds; ++round) {
    // Whoever runs second may gain or lose by it, so they take turns.
    if (round % 2) theirTimes.push_back(TimeMs(theirs));
    ourTimes.push_back(TimeMs(ours));
    if (round % 2 == 0) theirTimes.push_back(TimeMs(theirs));
  }
  const double our = Median(ourTimes);
  const double their = Median(theirTimes);
  std::fprintf(stderr, "%s: ours %.2f ms, theirs %.2f ms\n", name, our, their);
  std::printf("%s ratio %.2f\n", name, our / their);
  std::fflush(stdout);
}

int main() {
  for (void (*run)() : Benches()) run();
}
