// Receivers number the speeds of their port from 1 to 9 in this order; 19200 was added last.
#pragma once

#include <iterator>

// Any other number is the speed itself.
constexpr int BaudOf(int speed) {
  constexpr int kBauds[] = {1200, 2400, 4800, 9600, 14400, 38400, 57600, 115200, 19200};
  return speed >= 1 && speed <= std::ssize(kBauds) ? kBauds[speed - 1] : speed;
}
