// Where the online services are. The program knows no host of its own: it contacts only those that servers.ini in its
// folder names, a line for each role.
//
//   jams=traffic.example.org
//   catalog=192.0.2.7:2991, spare.example.org
//
// Addresses are tried in their order, and one without a port has the service's usual one. Any thread may ask.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct AddressRecord {
  std::string host;
  uint32_t port = 0;

  bool operator==(const AddressRecord&) const = default;
};

// Empty when the role has no line. The file is read each time, so a change needs no restart.
std::vector<AddressRecord> ServerAddresses(std::string_view role, uint32_t usualPort);
