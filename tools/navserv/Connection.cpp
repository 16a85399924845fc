#include "navserv/Connection.h"

#include <sys/socket.h>

#include <cstring>
#include <thread>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/wire/Digest.h"

namespace navserv {
namespace {

constexpr size_t kLargestRead = 16 << 20;
constexpr uint16_t kAccepted = 1;

template <class Number>
std::span<const uint8_t> BytesOf(const Number& number) {
  return {reinterpret_cast<const uint8_t*>(&number), sizeof number};
}

std::u16string ReadName(ByteStream& body) {
  std::u16string name(body.Get<uint8_t>(), u'\0');
  body.Read(name.data(), name.size() * sizeof(char16_t));
  return name;
}

void Skip(ByteStream& body, uint32_t count) { body.Seek(body.Tell() + count); }

Request ParseRequest(const Bytes& bytes) {
  enum : uint32_t { kLogin = 1, kPassword = 2, kService = 4, kText1 = 8, kBlob1 = 0x10 };
  enum : uint32_t { kParameterA = 0x20, kTime = 0x40, kText2 = 0x80, kParameterB = 0x100 };
  MemoryReader body(bytes.data(), bytes.size());
  const auto mask = body.Get<uint32_t>();
  Request request;
  if (mask & kLogin) request.login = ReadName(body);
  if (mask & kPassword) request.password = ReadName(body);
  if (mask & kService) Skip(body, sizeof(uint32_t));
  if (mask & kText1) Skip(body, body.Get<uint8_t>());
  if (mask & kBlob1) Skip(body, body.Get<uint8_t>());
  if (mask & kParameterA) body.ReadValue(request.parameterA);
  if (mask & kTime) Skip(body, sizeof(double));
  if (mask & kText2) Skip(body, body.Get<uint8_t>());
  if (mask & kParameterB) body.ReadValue(request.parameterB);
  if (!body.Good()) throw Hangup();
  return request;
}

}  // namespace

Bytes Connection::Read(size_t count) {
  if (count > kLargestRead) throw Hangup();
  Bytes bytes(count);
  if (count > 0 && recv(socket_, bytes.data(), count, MSG_WAITALL) != static_cast<ssize_t>(count)) throw Hangup();
  exchange_.received.insert(exchange_.received.end(), bytes.begin(), bytes.end());
  return bytes;
}

uint32_t Connection::ReadWord() {
  uint32_t word = 0;
  std::memcpy(&word, Read(sizeof word).data(), sizeof word);
  return word;
}

Request Connection::ReadRequest() {
  constexpr size_t kBodyUnit = 16;
  const size_t size = Read(1)[0] * kBodyUnit;
  const uint32_t digest = ReadWord();
  Bytes body = Read(size);
  ScrambleBuffer(digest, body);
  // The protocol takes the length of what the digest covers from a single byte.
  if (DigestCrc32(std::span(body).first(static_cast<uint8_t>(size))) != digest) throw Hangup();
  return ParseRequest(body);
}

void Connection::Write(std::span<const uint8_t> bytes) {
  if (fault_.kind == Fault::kTrickle) {
    for (const uint8_t& byte : bytes) {
      Send({&byte, 1});
      std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
    return;
  }
  const bool ends = fault_.kind == Fault::kCut || fault_.kind == Fault::kStall;
  const size_t allowed = ends ? fault_.value - exchange_.sent.size() : bytes.size();
  Send(bytes.first(std::min(allowed, bytes.size())));
  if (allowed >= bytes.size()) return;
  if (fault_.kind == Fault::kStall) WaitForHangup();
  throw Hangup();
}

void Connection::Send(std::span<const uint8_t> bytes) {
  if (send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) != std::ssize(bytes)) throw Hangup();
  exchange_.sent.insert(exchange_.sent.end(), bytes.begin(), bytes.end());
}

void Connection::WaitForHangup() {
  ++stalled_;
  for (char ignored; recv(socket_, &ignored, 1, 0) > 0;) continue;
  --stalled_;
}

void Connection::WriteWord(uint32_t word) { Write(BytesOf(word)); }

void Connection::WriteBlock(std::span<const uint8_t> bytes) {
  WriteWord(static_cast<uint32_t>(bytes.size()));
  Write(bytes);
}

void Connection::Accept() {
  if (fault_.kind == Fault::kCode) Refuse(static_cast<uint16_t>(fault_.value));
  Write(BytesOf(kAccepted));
}

void Connection::Refuse(uint16_t code) {
  Write(BytesOf(code));
  throw Hangup();
}

}  // namespace navserv
