// The scrambling of the body of a jam packet, in place. Like that of the wire protocol it keeps casual readers out, and
// no more.
#pragma once

#include <cstdint>
#include <span>

void ScrambleJamBody(std::span<uint8_t> body);
void DescrambleJamBody(std::span<uint8_t> body);
