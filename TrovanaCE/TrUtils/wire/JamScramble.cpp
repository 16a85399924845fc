#include "TrUtils/wire/JamScramble.h"

#include <bit>

#include "TrUtils/wire/WireKeys.h"

namespace {

// How each byte is disguised depends on the body's length and on the scrambled bytes before it.
class Disguise {
public:
  explicit Disguise(size_t length) : counter_(static_cast<uint8_t>(length * kJamScrambleStep)) {
    for (int shift = 0; shift < 32; shift += 8) second_ += static_cast<uint8_t>(length >> shift);
  }

  uint8_t Scramble(uint8_t plain) {
    const uint8_t scrambled = std::rotl(static_cast<uint8_t>(plain + Subtrahend()), Rotation()) ^ Mask();
    Advance(scrambled);
    return scrambled;
  }
  uint8_t Descramble(uint8_t scrambled) {
    const uint8_t plain = std::rotr(static_cast<uint8_t>(scrambled ^ Mask()), Rotation()) - Subtrahend();
    Advance(scrambled);
    return plain;
  }

private:
  uint8_t Mask() const { return (counter_ + first_ + kJamScrambleAddends[0]) ^ accumulator_; }
  int Rotation() const { return ((counter_ ^ second_) + kJamScrambleAddends[1]) & 7; }
  uint8_t Subtrahend() const { return counter_ + second_ + kJamScrambleAddends[2]; }
  void Advance(uint8_t scrambled) {
    first_ += scrambled;
    second_ += first_;
    accumulator_ += counter_ + kJamScrambleAddends[3];
    counter_ -= kJamScrambleStep;
  }

  uint8_t counter_;
  uint8_t first_ = 0;
  uint8_t second_ = 0;
  uint8_t accumulator_ = 0;
};

// The last byte is treated first.
template <uint8_t (Disguise::*kTreat)(uint8_t)>
void TreatBody(std::span<uint8_t> body) {
  if (body.empty()) return;
  Disguise disguise(body.size());
  body.back() = (disguise.*kTreat)(body.back());
  for (uint8_t& byte : body.first(body.size() - 1)) byte = (disguise.*kTreat)(byte);
}

}  // namespace

void ScrambleJamBody(std::span<uint8_t> body) { TreatBody<&Disguise::Scramble>(body); }
void DescrambleJamBody(std::span<uint8_t> body) { TreatBody<&Disguise::Descramble>(body); }
