// A network without sockets or threads, for sessions: the server's side of every connection is a fixed row of bytes, and
// what the program sends is kept.
#pragma once

#include "netsvc/SrvProtLink.h"

class ScriptedNetwork {
public:
  LinkFactory Factory();
  // Hands out the results of operations until none is left. A receive beyond the reply fails.
  void Run();

  std::vector<uint8_t> reply;
  std::vector<uint8_t> sent;  // over the last connection

private:
  class Link;
  std::vector<Link*> waiting_;
};
