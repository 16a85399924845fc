#include "netsvc/DataRequestSession.h"

#include "TrUtils/files/UtilFile.h"

namespace {

enum Action { kReceiveAnswer = 3, kReceiveSize, kReceiveData };

}  // namespace

void DataRequestSession::Step(int action) {
  switch (action) {
    case kSendTag:
      return SendRequest();
    case kSendRequest:
      return Receive(kReceiveAnswer, sizeof(uint16_t));
    case kReceiveAnswer:
      if (ReceivedNumber() == kAnswerAccepted) return Receive(kReceiveSize, sizeof(uint32_t));
      return Fail(u"invalid answer", action, AnswerToErrorClass(static_cast<uint16_t>(ReceivedNumber())));
    case kReceiveSize:
      if (ReceivedNumber() == 0 || !CanHold(ReceivedNumber())) return Fail(u"unable to alloc size", 2);
      return Receive(kReceiveData, ReceivedNumber());
    case kReceiveData:
      return Deliver();
  }
}

void DataRequestSession::Deliver() {
  if (!fileName_.empty()) {
    UtilFile file;
    if (!file.OpenWrite(fileName_)) return Fail(u"unable to open file " + fileName_, 3);
    if (!file.Write(Received().data(), Received().size()) || !file.Close()) {
      return Fail(u"unable to save file " + fileName_, 4);
    }
  }
  Succeed();
  client_.OnData(fileName_, Received(), request_);
}

void DataRequestSession::OnLinkError(int action, LinkOperation operation, LinkError error) {
  if (operation == LinkOperation::kSend) return Fail(u"on send", action);
  Fail(u"on receive", static_cast<int>(error));
}
