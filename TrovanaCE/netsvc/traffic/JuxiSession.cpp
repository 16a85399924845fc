#include "netsvc/traffic/JuxiSession.h"

#include <cassert>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/Format.h"

namespace {

constexpr ServiceInfo kJamService{.role = "jams", .usualPort = 1963, .tag = "VM08", .logName = "JUXI"};
enum Action { kSendListSize = 3, kSendList, kReceiveAnswer, kReceiveChunkSize, kReceiveChunk };

constexpr uint32_t kEverything = 0xFFFFFFFF;
constexpr size_t kRoomPerChart = 32;  // The entries are shorter, and the list is padded to this size.
constexpr uint32_t kMinChunkSize = 24, kMaxChunkSize = 0xFFFFFF;

}  // namespace

JuxiSession::JuxiSession(JamDownloadSink& sink, SrvProtRequest request, std::vector<JuxiChartEntry> charts)
    : SrvProtRequestSession(kJamService, std::move(request)), sink_(sink), charts_(std::move(charts)) {
  assert(!charts_.empty());
  request_.parameterA = kEverything;
  request_.blob1.reset();
  request_.text2.reset();
}

void JuxiSession::Step(int action) {
  switch (action) {
    case kSendTag:
      return SendRequest();
    case kSendRequest:
      MakeChartList();
      return SendWord(kSendListSize, static_cast<uint32_t>(chartList_.size()));
    case kSendListSize:
      return Send(kSendList, chartList_);
    case kSendList:
      return Receive(kReceiveAnswer, sizeof(uint16_t));
    case kReceiveAnswer:
      if (ReceivedNumber() == kAnswerAccepted) return Receive(kReceiveChunkSize, sizeof(uint32_t));
      return Fail(u"invalid answer", action, AnswerToErrorClass(static_cast<uint16_t>(ReceivedNumber())));
    case kReceiveChunkSize:
      return OnChunkSize(ReceivedNumber());
    case kReceiveChunk:
      return OnChunk();
  }
}

void JuxiSession::MakeChartList() {
  Log(u"charts", std::ssize(charts_));
  MemoryByteStream list;
  list.WriteValue(static_cast<uint32_t>(charts_.size()));
  for (const JuxiChartEntry& chart : charts_) {
    list.WriteValue(chart.mapId);
    list.WriteValue(chart.version);
    list.WriteValue(chart.subversion);
    list.WriteValue(chart.stamp);
    list.WriteValue(uint32_t{0});
    list.WriteValue(chart.wanted);
    if (chart.wanted & JuxiChartEntry::kJams) list.WriteValue(chart.jamVersion);
    if (chart.wanted & JuxiChartEntry::kUpdates) list.WriteValue(chart.updateVersion);
    Log(FormatWide(u"%d,%d f%d", chart.mapId, chart.version, chart.wanted));
  }
  chartList_ = std::move(list.Bytes());
  chartList_.resize(sizeof(uint32_t) + kRoomPerChart * charts_.size());
}

void JuxiSession::OnChunkSize(uint32_t size) {
  if (size == 0) {
    Succeed();
    return sink_.OnUpdateEnd();
  }
  if (size < kMinChunkSize || size > kMaxChunkSize) return Fail(u"invalid size", size);
  Log(u"size", size);
  if (!CanHold(size)) return Fail(u"memory absent", size, ErrorClass::kMemory);
  Receive(kReceiveChunk, size);
}

void JuxiSession::OnChunk() {
  MemoryReader header(Received().data(), Received().size());
  JamChunk chunk;
  uint32_t index = 0;
  const auto read = [&](auto&... fields) { (header.ReadValue(fields), ...); };
  read(chunk.format, index, chunk.mapId, chunk.type, chunk.version, chunk.baseVersion, chunk.time, chunk.variant,
       chunk.unpackedSize);

  if (chunk.type > JamChunk::kExtras) return Fail(u"bad data type", chunk.type, ErrorClass::kInvalidData);
  if (index >= charts_.size()) return Fail(u"bad index", index, ErrorClass::kInvalidData);
  if (chunk.mapId != charts_[index].mapId) return Fail(u"bad uid", chunk.mapId, ErrorClass::kInvalidData);
  Log(u"type", chunk.type);
  Log(u"uid", chunk.mapId);
  if (!header.Good()) return Fail(u"invalid stream", header.Left(), ErrorClass::kInvalidData);

  chunk.chart = charts_[index].chart;
  chunk.payload = Received().subspan(header.Tell());
  sink_.OnChunk(chunk);
  Receive(kReceiveChunkSize, sizeof(uint32_t));
}

void JuxiSession::OnLinkError(int, LinkOperation, LinkError error) {
  Fail(u"event", static_cast<int>(error), ErrorClass::kNet);
}
