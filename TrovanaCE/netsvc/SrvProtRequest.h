// The request that opens an exchange with the catalog, download and traffic services, and its frame on the wire: the
// body's length in units of 16 bytes, a digest word, and the scrambled body. The body is a mask of the fields that are
// present, and those fields.
//
// Anybody can undo the scrambling: login and password are not hidden from whoever sees the traffic.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "netsvc/SrvProtSession.h"

class SrvProtRequest {
public:
  static constexpr uint32_t kNavigationService = 4096;

  // Names are cut to 39 characters and texts to 19.
  std::u16string login;
  std::u16string password;
  uint32_t service = 0;
  std::optional<std::string> text1;
  std::optional<std::vector<uint8_t>> blob1;
  std::optional<uint32_t> parameterA;
  std::optional<double> time;  // UTC, days since 1899-12-30
  std::optional<std::string> text2;
  std::optional<uint32_t> parameterB;
  std::optional<uint16_t> shortA;
  std::optional<uint16_t> shortB;
  std::optional<uint32_t> parameterC;
  std::optional<std::vector<uint8_t>> blob2;

  // The frame; empty when a blob has more than 254 bytes.
  std::vector<uint8_t> Encode() const;
};

// Returns a request that the application has filled with the user's login, the password and the time.
SrvProtRequest UsersRequest();

// A session that sends a request after its tag.
class SrvProtRequestSession : public SrvProtSession {
protected:
  static constexpr int kSendRequest = 2;

  SrvProtRequestSession(const ServiceInfo& service, SrvProtRequest request)
      : SrvProtSession(service), request_(std::move(request)) {}

  void SendRequest();

  SrvProtRequest request_;
};
