// Writes the packet in which a chart's jams travel.
#pragma once

#include "navserv/Connection.h"

namespace navserv {

struct Jam {
  int32_t way = 0;
  int32_t nextWay = 0;  // The jam applies only to traffic that goes on to this way. 0 means all traffic.
  uint32_t minutes = 0;
  uint32_t speedKmh = 0;  // 0 closes the road
};

// The packet is sorted, bit-packed and scrambled.
Bytes WriteJamPacket(std::vector<Jam> jams);

}  // namespace navserv
