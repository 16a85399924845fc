// Downloads the traffic and the road updates of a list of charts. The server answers with any number of chunks, each of
// which is checked and handed on as it arrives. Core thread only.
#pragma once

#include "netsvc/SrvProtRequest.h"

struct JuxiChartEntry {
  enum Wanted : uint32_t { kJams = 1, kUpdates = 2, kExtras = 4 };

  int chart = -1;  // This is the chart's index, which is not sent.
  uint32_t mapId = 0;
  uint16_t version = 0;
  uint16_t subversion = 0;
  uint32_t stamp = 0;
  uint32_t wanted = 0;
  uint32_t jamVersion = 0;  // This is the version that the program already holds, or 0.
  uint32_t updateVersion = 0;
};

struct JamChunk {
  enum Type : uint32_t { kJams, kUpdate, kExtras };

  int chart = -1;
  uint32_t mapId = 0;
  uint8_t format = 0;
  Type type = kJams;
  uint32_t version = 0;
  uint32_t baseVersion = 0;  // A difference applies to this version. Whole data have 0 or their own version.
  double time = 0;           // UTC, days since 1899-12-30
  uint32_t variant = 0;
  uint32_t unpackedSize = 0;         // 0 when the payload is not packed
  std::span<const uint8_t> payload;  // It is valid only during the call.
};

class JamDownloadSink {
public:
  virtual void OnChunk(const JamChunk& chunk) = 0;
  // Exactly one of these two is called, after the session has ended.
  virtual void OnUpdateEnd() = 0;
  virtual void OnUpdateError(ErrorClass error) = 0;

protected:
  ~JamDownloadSink() = default;
};

class JuxiSession final : public SrvProtRequestSession {
public:
  // There is at least one chart.
  JuxiSession(JamDownloadSink& sink, SrvProtRequest request, std::vector<JuxiChartEntry> charts);

private:
  void Step(int action) override;
  void OnLinkError(int action, LinkOperation operation, LinkError error) override;
  void OnFailed(ErrorClass error) override { sink_.OnUpdateError(error); }
  void MakeChartList();
  void OnChunkSize(uint32_t size);
  void OnChunk();

  JamDownloadSink& sink_;
  const std::vector<JuxiChartEntry> charts_;
  std::vector<uint8_t> chartList_;
};
