// One client's connection, as a service sees it. Reads and writes block, and throw Hangup when the exchange can't go on,
// so a service is written as if nothing ever failed. One thread uses a connection.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace navserv {

using Bytes = std::vector<uint8_t>;

struct Hangup {};

// How a service is told to misbehave.
struct Fault {
  enum Kind {
    kNone,
    kRefuse,   // nobody listens
    kStall,    // after `value` bytes of the reply nothing more comes, and the connection stays
    kCut,      // after `value` bytes of the reply the connection is closed
    kTrickle,  // the reply comes byte by byte
    kCode,     // the answer code is `value`
  };
  Kind kind = kNone;
  uint32_t value = 0;
};

// All that went over a connection.
struct Exchange {
  Bytes received;
  Bytes sent;
};

// The fields of a request frame that services look at.
struct Request {
  std::u16string login;
  std::u16string password;
  uint32_t parameterA = 0;
  uint32_t parameterB = 0;
};

class Connection {
public:
  // The socket stays the caller's. The counter counts this connection while it stalls.
  Connection(int socket, Fault fault, std::atomic<int>& stalled) : socket_(socket), fault_(fault), stalled_(stalled) {}

  Bytes Read(size_t count);
  uint32_t ReadWord();
  // A word that tells a size, and so many bytes.
  Bytes ReadBlock() { return Read(ReadWord()); }
  // Hangs up on a frame whose digest is wrong.
  Request ReadRequest();

  void Write(std::span<const uint8_t> bytes);
  void WriteWord(uint32_t word);
  void WriteBlock(std::span<const uint8_t> bytes);
  // The answer code that lets the exchange go on, unless a fault gives another one.
  void Accept();
  [[noreturn]] void Refuse(uint16_t code);
  // For services that refuse in a way of their own: the code that a fault asks for, or 0.
  uint32_t FaultCode() const { return fault_.kind == Fault::kCode ? fault_.value : 0; }

  Exchange& GetExchange() { return exchange_; }

private:
  void Send(std::span<const uint8_t> bytes);
  void WaitForHangup();

  const int socket_;
  const Fault fault_;
  std::atomic<int>& stalled_;
  Exchange exchange_;
};

}  // namespace navserv
