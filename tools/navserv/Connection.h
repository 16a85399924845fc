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

// Tests use a fault to make a service misbehave.
struct Fault {
  enum Kind {
    kNone,
    kRefuse,   // Nobody listens on the port.
    kStall,    // The reply stops after `value` bytes, and the connection stays open.
    kCut,      // The connection is closed after `value` bytes of the reply.
    kTrickle,  // The reply is sent byte by byte.
    kCode,     // The answer code is `value`.
  };
  Kind kind = kNone;
  uint32_t value = 0;
};

// All the bytes that went over one connection.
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
  // Reads a 32-bit size and then that many bytes.
  Bytes ReadBlock() { return Read(ReadWord()); }
  // Hangs up on a frame whose digest is wrong.
  Request ReadRequest();

  void Write(std::span<const uint8_t> bytes);
  void WriteWord(uint32_t word);
  void WriteBlock(std::span<const uint8_t> bytes);
  // Sends the answer code that lets the exchange go on, unless a fault gives another one.
  void Accept();
  [[noreturn]] void Refuse(uint16_t code);
  // Returns the code that a fault asks for, or 0. It is for services that refuse in a format of their own.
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
