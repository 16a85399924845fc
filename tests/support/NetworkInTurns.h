// Real sockets whose results come in an order that doesn't depend on the machine: an operation waits until the story calls
// BeginNext, and the oldest link goes first. No server may stall, since that would hold up all links. Core thread only.
#pragma once

#include <map>

#include "netsvc/SrvProtLink.h"

class NetworkInTurns {
public:
  // The network must outlive its links.
  LinkFactory Factory();
  // Begins one of the operations that wait, unless another is under way.
  void BeginNext();

private:
  class Link;

  int linkCount_ = 0;
  std::map<int, std::function<void()>> waiting_;  // by the links' numbers
};
