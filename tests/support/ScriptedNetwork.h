// A network without sockets or threads, for tests of sessions. The server's side of every connection is a fixed
// sequence of bytes, and what the program sends is recorded.
#pragma once

#include "netsvc/SrvProtLink.h"

class ScriptedNetwork {
public:
  LinkFactory Factory();
  // Completes pending operations until none is left. A receive beyond the end of the reply fails.
  void Run();

  std::vector<uint8_t> reply;
  std::vector<uint8_t> sent;  // These bytes were sent over the last connection.

private:
  class Link;
  std::vector<Link*> waiting_;
};
