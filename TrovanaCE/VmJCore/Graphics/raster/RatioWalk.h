// A straight line in integers: floor((i * rise + bias) / run) for i = first, first + 1 and so on, with divisions only at
// the start. Rise, run and i are below 2^32, the bias is not above rise + run.
#pragma once

#include <cstdint>

class RatioWalk {
public:
  RatioWalk(uint64_t rise, uint64_t run, uint64_t first, uint64_t bias) : run_(run) {
    const uint64_t total = first * rise + bias;
    value_ = static_cast<int64_t>(total / run);
    rest_ = static_cast<int64_t>(total % run);
    SetStep(rise);
  }
  // Changes the rise of each step, so that Next can advance by several units at once.
  void SetStep(uint64_t rise) {
    whole_ = static_cast<int64_t>(rise / run_);
    part_ = static_cast<int64_t>(rise % run_);
    partLessRun_ = part_ - static_cast<int64_t>(run_);
  }

  int64_t Value() const { return value_; }
  void Next() {
    // Both outcomes are computed, because the processor couldn't predict a branch here.
    const int64_t under = rest_ + part_, over = rest_ + partLessRun_;
    const bool carry = over >= 0;
    rest_ = carry ? over : under;
    value_ += whole_ + carry;
  }

private:
  uint64_t run_;
  int64_t value_;
  int64_t rest_;
  int64_t whole_;
  int64_t part_;
  int64_t partLessRun_;
};
