#include "netsvc/update/RscUploader.h"

#include <utility>

#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"

namespace {

constexpr ServiceInfo kItems{.role = "items", .usualPort = 1992, .tag = "RSU2", .logName = "RscUploader"};
enum Action { kReceiveAnswer = 3, kSendRange, kReceiveFileSize, kReceiveBlockSize, kReceiveBlock };

constexpr uint32_t kMaxBlockSize = 0xFFFFFF;
constexpr size_t kShortestName = 5;

// The name comes from the server, and must not lead out of the folder.
bool IsPlainName(std::u16string_view name) {
  const auto isForbidden = [](char16_t c) { return c < u' ' || c == u'/' || c == u'\\' || c == u':'; };
  return name.size() >= kShortestName && name.find(u"..") == name.npos && std::ranges::none_of(name, isForbidden);
}

}  // namespace

std::u16string RscUploader::TemporaryName(const CatalogItem& item) {
  return item.fileName + FormatWide(u".%d.%d.%d.upl", item.number, item.version, item.subversion);
}

RscUploader::RscUploader(DownloadListener& listener, SrvProtRequest request, CatalogItem item,
                         std::u16string_view folder)
    : SrvProtRequestSession(kItems, std::move(request)),
      listener_(listener),
      item_(std::move(item)),
      folder_(WithSeparator(folder)) {
  request_.parameterA = item_.resourceId;
  request_.parameterB = item_.kind;
}

bool RscUploader::CanStart() {
  Log(item_.fileName, item_.fileSize);
  if (item_.number == 0 || item_.version == 0 || item_.fileSize == 0 || !IsPlainName(item_.fileName)) {
    Fail(FormatWide(u"invalid catalog data (%d,%d,%d)", item_.fileName.size(), item_.number, item_.version), 1);
    return false;
  }
  temporaryPath_ = folder_ + TemporaryName(item_);
  if (FileRecord earlier; GetFileRecord(temporaryPath_, earlier)) {
    if (earlier.size == item_.fileSize) {
      Complete();
      return false;
    }
    if (earlier.size < item_.fileSize) {
      received_ = static_cast<uint32_t>(earlier.size);
      if (received_ % kBlockSize != 0) received_ -= received_ % kSyncedSize;
    }
  }
  if (OpenFile()) return true;
  Fail(u"unable open file for writing", 1);
  return false;
}

bool RscUploader::OpenFile() {
  if (received_ != 0) return file_.OpenUpdate(temporaryPath_) && file_.Seek(received_);
  platform::DeleteFile(temporaryPath_);
  return file_.OpenAppend(temporaryPath_);
}

void RscUploader::Step(int action) {
  switch (action) {
    case kSendTag:
      return SendRequest();
    case kSendRequest:
      return Receive(kReceiveAnswer, sizeof(uint16_t));
    case kReceiveAnswer:
      if (ReceivedNumber() != kAnswerAccepted) return Fail(u"invalid answer", ReceivedNumber());
      return SendRange();
    case kSendRange:
      return Receive(kReceiveFileSize, sizeof(uint32_t));
    case kReceiveFileSize:
      if (ReceivedNumber() != item_.fileSize) return Fail(u"wrong file size", ReceivedNumber());
      return Receive(kReceiveBlockSize, sizeof(uint32_t));
    case kReceiveBlockSize:
      if (ReceivedNumber() == 0 || ReceivedNumber() > kMaxBlockSize) return Fail(u"wrong block size", ReceivedNumber());
      return Receive(kReceiveBlock, ReceivedNumber());
    case kReceiveBlock:
      return WriteBlock();
  }
}

void RscUploader::SendRange() {
  const uint32_t range[] = {kBlockSize, received_};
  Send(kSendRange, {reinterpret_cast<const uint8_t*>(range), sizeof range});
}

void RscUploader::WriteBlock() {
  // What a server sends beyond the announced size is no part of the file.
  const auto size = std::min(static_cast<uint32_t>(Received().size()), item_.fileSize - received_);
  if (!WriteLastByte() || !file_.Write(Received().data(), size - 1) || !file_.Flush()) {
    return Fail(u"writing to file", 5);
  }
  lastByte_ = Received()[size - 1];
  const uint32_t before = std::exchange(received_, received_ + size);
  if (before / kSyncedSize != received_ / kSyncedSize && !SyncFile()) return Fail(u"writing to file", 5);
  listener_.OnProgress(item_, received_);
  if (IsOver()) return;
  if (received_ < item_.fileSize) return Receive(kReceiveBlockSize, sizeof(uint32_t));
  if (!CloseFile()) return Fail(u"writing to file", 5);
  Complete();
}

bool RscUploader::WriteLastByte() {
  const std::optional<uint8_t> byte = std::exchange(lastByte_, std::nullopt);
  return !byte || file_.Write(&*byte, 1);
}

// After a failure the last byte stays away for good, and tells the next attempt that the end may have holes.
bool RscUploader::SyncFile() {
  const std::optional<uint8_t> byte = std::exchange(lastByte_, std::nullopt);
  if (!platform::SyncFile(file_.Stream())) return false;
  lastByte_ = byte;
  return WriteLastByte() && platform::SyncFile(file_.Stream());
}

bool RscUploader::CloseFile() {
  const bool isSynced = file_.IsOpen() && SyncFile();
  return file_.Close() && isSynced;
}

void RscUploader::Complete() {
  Succeed();
  listener_.OnDownloaded(item_, temporaryPath_);
}

void RscUploader::OnLinkError(int, LinkOperation, LinkError error) {
  Fail(u"error on message", static_cast<int>(error));
}

void RscUploader::OnFailed(ErrorClass error) {
  (void)CloseFile();  // The download has failed anyway, and resuming checks the size of the file.
  listener_.OnDownloadFailed(item_, error);
}
