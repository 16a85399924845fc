// Asks a service for one block of data: the request goes out, and an answer code, a size and the data come back. Core
// thread only.
#pragma once

#include "netsvc/SrvProtRequest.h"

// Exactly one of the two is called, after the session has ended.
class DataRequestClient {
public:
  // The file name is empty unless the data were saved. The data are valid only during the call.
  virtual void OnData(std::u16string_view fileName, std::span<const uint8_t> data, const SrvProtRequest& request) = 0;
  virtual void OnError(ErrorClass error) = 0;

protected:
  ~DataRequestClient() = default;
};

class DataRequestSession final : public SrvProtRequestSession {
public:
  DataRequestSession(DataRequestClient& client, SrvProtRequest request, const ServiceInfo& service)
      : SrvProtRequestSession(service, std::move(request)), client_(client) {}

  // The data are also saved under this name before the client gets them.
  void SetFileName(std::u16string_view name) { fileName_ = name; }

private:
  void Step(int action) override;
  void OnLinkError(int action, LinkOperation operation, LinkError error) override;
  void OnFailed(ErrorClass error) override { client_.OnError(error); }
  void Deliver();

  DataRequestClient& client_;
  std::u16string fileName_;
};
